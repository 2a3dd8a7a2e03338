/*
 * Keeps a room for each role and a nursery for each baby in `iosSpaces` of the database. Reads lay
 * the stored fields over defaults, so a room or nursery that was never saved still reads as
 * complete. Every save goes through one queue, where the new value is worked out from the state
 * that earlier saves left, stored, written out, and taken back if the writing fails. Removing a
 * role's room is the exception: it happens at once and is not written out here.
 */
import { deepClone } from '#src/runtime/basics/clone-rules'
import { saveOrUndo } from '#src/runtime/basics/save-or-undo'
import { oneOf, shortText } from '#src/runtime/basics/value-rules'
import { createQueue } from '#src/runtime/queue'
import type { Runtime } from '#src/runtime/runtime'
import { BABY_STAGES } from '../baby-rules'
import type { Baby, GrowthPolicy, LifeRoom, NurseryState } from '../types'
import {
  checkedRoomPatch,
  defaultNursery,
  defaultRoom,
  newSpaces,
  nurseryGrowthAge,
  OUTFITS,
  TOYS,
} from './spaces-rules'

/** The rooms of the roles and the nurseries of the babies, on the phones. Changes run one after another. */
export interface Spaces {
  getLifeRoom(roleId: string): LifeRoom
  /** Fields that are not in the patch stay. */
  saveLifeRoom(roleId: string, patch: Partial<LifeRoom>): Promise<LifeRoom>
  getNursery(babyId: string): NurseryState
  saveNursery(babyId: string, patch: Partial<Pick<NurseryState, 'outfit' | 'toy' | 'hold'>>): Promise<NurseryState>
  /** The user confirms that the baby leaves the stage it was shown in. */
  advanceNurseryStage(babyId: string, expectedStage: Baby['stage']): Promise<NurseryState>
  /** Keeps something that happened to the baby, with a note; a second time replaces the first. */
  saveBabyKeepsake(babyId: string, eventId: string, note: string): Promise<NurseryState>
  /** How far the baby may have grown. On the web, where there is no nursery to confirm it, nothing. */
  growthPolicy(baby: Baby): GrowthPolicy | undefined
  /** The room goes with its role; the data is saved afterwards. */
  forgetRole(roleId: string): void
}

const KEEPSAKES_MAX = 200

export const createSpaces = (rt: Runtime): Spaces => {
  const inTurn = createQueue()
  // Only changes come through here, as it creates the store when there is none. Reads use
  // `iosSpaces?.` and leave the database as it is.
  const spaces = () => {
    const db = rt.records.db()
    db.iosSpaces ??= newSpaces()
    return db.iosSpaces
  }

  const getLifeRoom = (roleId: string): LifeRoom => {
    const place = rt.records.settings().profiles.findIndex(({ id }) => id === roleId)
    if (place < 0) throw new Error('角色不存在')
    // The default style follows the role's place in the roster until something is saved. A save
    // stores the whole merged room, and from then on its style stays even if the place changes.
    return { ...defaultRoom(place), ...rt.records.db().iosSpaces?.rooms[roleId] }
  }

  const findBaby = (babyId: string): Baby => {
    const baby = rt.records.db().babySystem.babies.find(({ id }) => id === babyId)
    if (!baby) throw new Error('宝宝不存在')
    return baby
  }
  // The copy is deep because keepsakes and transitions are lists: a caller may alter what it gets
  // without touching the stored nursery.
  const nurseryOf = (baby: Baby): NurseryState =>
    deepClone({ ...defaultNursery(baby), ...rt.records.db().iosSpaces?.babies[baby.id] })
  const getNursery = (babyId: string) => nurseryOf(findBaby(babyId))

  /** `next` is worked out when the changes before it are settled. */
  const change = <Stored>(stored: () => Record<string, Stored>, id: string, next: () => Stored): Promise<void> =>
    inTurn('spaces', async () => {
      // Must come before the store is touched: a check that throws in `next` rejects the change
      // with nothing to undo.
      const changed = next()
      const before = stored()[id]
      stored()[id] = changed
      await saveOrUndo(rt.records.persistDb(), () => {
        // An entry that did not exist before is removed again, so that the defaults apply as they
        // did.
        if (before) stored()[id] = before
        else delete stored()[id]
      })
    })

  // `edit` returns only the fields that change, and they are laid over the nursery as it stands
  // when its turn comes. The baby is looked up then too, so one that is gone by that time rejects
  // the change.
  const changeNursery = async (babyId: string, edit: (nursery: NurseryState, baby: Baby) => Partial<NurseryState>) => {
    const next = () => {
      const nursery = getNursery(babyId)
      return { ...nursery, ...edit(nursery, findBaby(babyId)) }
    }
    await change(() => spaces().babies, babyId, next)
    return getNursery(babyId)
  }

  return {
    getLifeRoom,
    async saveLifeRoom(roleId, patch) {
      // A bad patch is turned down before it joins the queue. The merge with the stored room waits
      // for its turn, so two saves of different fields both last.
      const checked = checkedRoomPatch(patch)
      await change(
        () => spaces().rooms,
        roleId,
        () => ({ ...getLifeRoom(roleId), ...checked }),
      )
      return getLifeRoom(roleId)
    },

    getNursery,
    saveNursery: (babyId, patch) =>
      changeNursery(babyId, (nursery, baby) => {
        const changed: Partial<NurseryState> = {}
        if ('outfit' in patch) {
          changed.outfit = oneOf(patch.outfit, OUTFITS)
          if (!changed.outfit) throw new Error('衣服不存在')
        }
        if ('toy' in patch) {
          changed.toy = oneOf(patch.toy, TOYS)
          if (!changed.toy) throw new Error('玩具不存在')
        }
        if ('hold' in patch) {
          // Worked out from the nursery before this patch. Holding a baby that is already held
          // therefore keeps the first age: held at 200 days and held again 30 days later, it stays
          // at 200.
          changed.heldDays = nurseryGrowthAge(baby, nursery, rt.phone.clock.now())
          changed.hold = patch.hold === true
        }
        return changed
      }),
    advanceNurseryStage: (babyId, expectedStage) =>
      changeNursery(babyId, ({ stage, transitions }) => {
        // Guards against a confirmation given for a stage that has since passed, such as a second
        // tap that was queued behind the first.
        if (stage !== expectedStage) throw new Error('成长阶段已变化，请重新查看')
        const next = BABY_STAGES[BABY_STAGES.indexOf(stage) + 1]
        if (!next) throw new Error('已经是最后一个成长阶段')
        const transition = { stage: next, at: rt.phone.clock.now() }
        // `heldDays` may stay behind in the record, but it has no effect once `hold` is false.
        return { stage: next, hold: false, transitions: [...transitions, transition] }
      }),
    saveBabyKeepsake: (babyId, eventId, note) =>
      changeNursery(babyId, ({ keepsakes }) => {
        const event = rt.records.db().babySystem.events.find((one) => one.id === eventId && one.babyId === babyId)
        if (!event) throw new Error('只能收藏实际发生的宝宝记录')
        const { type, actorType, actorId, payload, occurredAt: at } = event
        const keepsake = {
          eventId,
          note: shortText(note, 300),
          at,
          type,
          actorType,
          actorId,
          payload: deepClone(payload),
        }
        // The old keepsake of the same event goes first, so a new note moves it to the end and
        // does not add to the count. With 200 kept, one for another event pushes out the one at
        // the front.
        return { keepsakes: [...keepsakes.filter((one) => one.eventId !== eventId), keepsake].slice(-KEEPSAKES_MAX) }
      }),

    growthPolicy: (baby) =>
      rt.phone.platform === 'web'
        ? undefined
        : { growthAgeDays: nurseryGrowthAge(baby, nurseryOf(baby), rt.phone.clock.now()) },
    forgetRole(roleId) {
      // Takes no turn in the queue and does not save, so the caller has to save the database.
      delete rt.records.db().iosSpaces?.rooms[roleId]
    },
  }
}
