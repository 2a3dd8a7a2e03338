import { agent, findRole } from '../../../ui/agent'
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

/** One visit to the nursery. What ends after it shows nothing any more. */
export interface NurseryVisit {
  readonly space: RoomSpace
  readonly baby: Baby
  /** The newest first. */
  readonly events: BabyEvent[]
  readonly album: BabyEvent[]
  readonly nursery: NurseryState
  readonly coParent: string
  readonly answer: Answer | undefined
  /** The baby answers, and is itself again a little later. */
  care(action: CareAction, toy?: Toy): Promise<void>
  /** What the work has changed shows, and `then` what is to be seen next. */
  change(work: () => Promise<unknown>, then?: () => void): Promise<void>
}

const ANSWER_MS = 5000
const NAP_MS = 15_000

const poseFor = (action: CareAction, toy?: Toy): Pose => {
  if (action === 'sleep') return 2
  return action === 'hug' || toy === 'bear' ? 1 : 0
}

/** Nothing while the home has no baby. */
export const visitNursery = async (space: RoomSpace, isCurrent: () => boolean): Promise<NurseryVisit | undefined> => {
  const look = async () => {
    const { baby, events, album } = await agent().getBabyOverview()
    return baby && { baby, events, album, nursery: agent().getNursery!(baby.id) }
  }
  const first = await look()
  if (!first) return undefined
  let home = first
  let answer: Answer | undefined
  let calm: ReturnType<typeof setTimeout> | undefined

  const show = (next: Answer | undefined) => {
    clearTimeout(calm)
    answer = next
    space.draw()
  }
  space.host.addEventListener('spaceclose', () => clearTimeout(calm), { once: true })

  const change: NurseryVisit['change'] = (work, then) =>
    space.whileBusy(async () => {
      await work()
      if (!isCurrent()) return
      home = (await look()) ?? home
      if (isCurrent()) then?.()
    })

  return {
    space,
    get baby() {
      return home.baby
    },
    get events() {
      return home.events
    },
    get album() {
      return home.album
    },
    get nursery() {
      return home.nursery
    },
    get coParent() {
      return findRole(home.baby.coParentCharacterId)?.character.name.trim() || '共同养育者'
    },
    get answer() {
      return answer
    },
    care: (action, toy) =>
      change(
        async () => {
          const { id: babyId } = home.baby
          if (toy) await agent().saveNursery!(babyId, { toy })
          await agent().careForBaby({ babyId, action })
        },
        () => {
          const played = action === 'play' ? home.nursery.toy : undefined
          show({ pose: poseFor(action, played), words: CARE_ANSWERS[action], toy: played })
          calm = setTimeout(() => show(undefined), action === 'sleep' ? NAP_MS : ANSWER_MS)
        },
      ),
    change,
  }
}
