import { agent, findRole } from '#src/ui/agent'
import type { CareAction } from '../../nursery/event-rules'
import type { Baby, BabyEvent, NurseryState } from '../../types'
import type { Pose } from '../baby/sprites'
import type { RoomSpace } from '../space/room-space'
import { CARE_ANSWERS } from './nursery-words'
import type { Toy } from './toys'

/** How the baby takes the care it was just given. */
interface Answer {
  pose: Pose
  words: string
  toy?: Toy
}

/** The baby as it was last looked at. */
interface Home {
  baby: Baby
  /** The newest first. */
  events: BabyEvent[]
  album: BabyEvent[]
  nursery: NurseryState
  coParent: string
}

/** One visit to the nursery. What ends after it shows nothing any more. */
export interface NurseryVisit extends Home {
  readonly space: RoomSpace
  answer?: Answer
  /** The baby answers, and is itself again a little later. `then` runs with the answer. */
  care(action: CareAction, toy?: Toy, then?: () => void): Promise<void>
  /** What the work has changed shows, and `then` what is to be seen next. */
  change(work: () => Promise<unknown>, then?: () => void): Promise<void>
}

const ANSWER_MS = 5000
const NAP_MS = 15_000

const poseFor = (action: CareAction, toy?: Toy): Pose => {
  if (action === 'sleep') return 2
  return action === 'hug' || toy === 'bear' ? 1 : 0
}

const lookAtHome = async (): Promise<Home | undefined> => {
  const { baby, ...overview } = await agent().getBabyOverview()
  if (!baby) return undefined
  const coParent = findRole(baby.coParentCharacterId)?.character.name.trim() || '共同养育者'
  return { ...overview, baby, nursery: agent().getNursery!(baby.id), coParent }
}

/** Nothing while the home has no baby. */
export const visitNursery = async (space: RoomSpace, isCurrent: () => boolean): Promise<NurseryVisit | undefined> => {
  const home = await lookAtHome()
  if (!home) return undefined
  let calm: ReturnType<typeof setTimeout> | undefined

  const show = (answer: Answer | undefined) => {
    clearTimeout(calm)
    visit.answer = answer
    space.draw()
  }

  const visit: NurseryVisit = {
    ...home,
    space,
    change: (work, then) =>
      space.whileBusy(async () => {
        await work()
        if (!isCurrent()) return
        Object.assign(visit, await lookAtHome())
        if (isCurrent()) then?.()
      }),
    care: (action, toy, then) =>
      visit.change(
        async () => {
          if (toy) await agent().saveNursery!(visit.baby.id, { toy })
          await agent().careForBaby({ babyId: visit.baby.id, action })
        },
        () => {
          const played = action === 'play' ? visit.nursery.toy : undefined
          show({ pose: poseFor(action, played), words: CARE_ANSWERS[action], toy: played })
          then?.()
          calm = setTimeout(() => show(undefined), action === 'sleep' ? NAP_MS : ANSWER_MS)
        },
      ),
  }

  /** The app may have lain in the background for hours. */
  const lookAgain = () => {
    if (!document.hidden && isCurrent()) void visit.change(async () => {})
  }
  const leave = () => {
    clearTimeout(calm)
    document.removeEventListener('visibilitychange', lookAgain)
  }
  document.addEventListener('visibilitychange', lookAgain)
  space.host.addEventListener('spaceclose', leave, { once: true })
  return visit
}
