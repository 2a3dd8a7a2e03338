import type { CallMessage } from '#src/agent/types'
import { noticeIdOf } from '#src/presence/notices/notice-rules'
import { deepClone } from '#src/runtime/basics/clone-rules'
import { HOUR_MS, MINUTE_MS } from '#src/runtime/basics/date-rules'
import { oneOf, shortText, textOf } from '#src/runtime/basics/value-rules'
import { logFailure } from '#src/runtime/log-failure'
import type { Runtime } from '#src/runtime/runtime'
import { BABY_ORIGINS } from '../baby-rules'
import type { Baby, BabyEvent, BabyNeed, BabySystem } from '../types'
import { isTalkOfChild } from './baby-talk-rules'
import { createBaby } from './birth-rules'
import { appendBabyEvents, babyEvent, careActionOf, NEED_CARE_ACTION } from './event-rules'
import { simulateBaby } from './growth-rules'
import { babyNoticeText } from './notice-rules'

export interface BabyOverview {
  baby: Baby | null
  /** The newest first. */
  events: BabyEvent[]
  /** What is worth a page in the album, however long ago; the newest first. */
  album: BabyEvent[]
}

/**
 * The one baby of the home. It lives on when somebody looks at it or cares for it, never in between.
 * Every operation reads the records, works on them and puts them back without waiting, and only then saves.
 */
export interface Nursery {
  /** Lives up to now; the co-parent helps where a need ran low, and the phone tells what is worth telling. */
  getBabyOverview(): Promise<BabyOverview>
  listBabies(): Baby[]
  /** Two people have a baby once, and stay its parents. */
  createBabyProfile(wish: { coParentCharacterId?: string; name?: string; origin?: string }): Promise<Baby>
  /** By the user, unless `actorType` is "character". */
  careForBaby(care: {
    babyId: string
    action: string
    actorType?: string
  }): Promise<{ baby: Baby; repeated: boolean; events: BabyEvent[] }>
  isBabyCoParent(roleId: string): boolean
  /** Whether the talk, the newest message last, may be about the baby now. Nothing intimate goes on beside it. */
  isSpokenOf(talk: readonly Pick<CallMessage, 'content'>[]): boolean
  /** The baby that the role raises; fails with that refusal when there is none. */
  babyOf(roleId: string, refusal: string): Baby
  /** In the order in which they happened: the log learns late of what happened while nobody looked. */
  eventsOf(babyId: string): BabyEvent[]
  /** Brings the baby up to now, and saves. */
  visit(babyId: string): Promise<Baby>
  /** Puts the event into the log, unless it is there, and saves. */
  record(baby: Baby, event: BabyEvent): Promise<{ repeated: boolean }>
}

const OVERVIEW_EVENTS = 40
const ALBUM_TYPES = ['BABY_CREATED', 'MILESTONE_REACHED', 'MEMORY_LEARNED']
const DELIVERIES = 500
/** What was said before these is over. */
const LAST_WORDS = 4

export const createNursery = (rt: Runtime): Nursery => {
  const now = () => rt.phone.clock.now()
  const system = () => rt.records.db().babySystem
  const put = (next: BabySystem) => {
    rt.records.db().babySystem = next
  }
  /** The phone's clock may have been set back: the baby lives on from now, and does not wait for the old time. */
  const present = (baby: Baby): Baby =>
    baby.lastSimulatedAt > now() + MINUTE_MS ? { ...baby, lastSimulatedAt: now() } : baby
  const findBaby = (babyId: string): Baby => {
    const baby = system().babies.find(({ id }) => id === babyId)
    if (!baby) throw new Error('宝宝不存在')
    return present(baby)
  }
  const eventsOf = (babyId: string) =>
    system()
      .events.filter((event) => event.babyId === babyId)
      .sort((a, b) => a.occurredAt - b.occurredAt)

  const append = ({ id: babyId, coParentCharacterId }: Baby, events: BabyEvent[]) =>
    put(appendBabyEvents(system(), { babyId, coParentCharacterId, events }))

  const liveUntil = (baby: Baby, at: number): BabyEvent[] => {
    const policy = rt.spaces.growthPolicy(baby)
    const { baby: grown, generatedEvents } = simulateBaby({ baby, events: system().events, now: at, policy })
    put({ ...system(), babies: system().babies.map((one) => (one.id === baby.id ? grown : one)) })
    append(grown, generatedEvents)
    return generatedEvents
  }

  /** What ran low while nobody looked, the co-parent sees to; the log tells it once an hour. */
  const letCoParentHelp = (baby: Baby, events: BabyEvent[], at: number) => {
    const [need] = (events.find(({ type }) => type === 'AUTO_CARE_GIVEN')?.payload.needs ?? []) as BabyNeed[]
    if (!need || !rt.roles.findRole(baby.coParentCharacterId)) return
    const care = babyEvent(baby, {
      type: 'CARE_GIVEN',
      actorType: 'character',
      actorId: baby.coParentCharacterId,
      at,
      key: `charcare:${Math.floor(at / HOUR_MS)}`,
      payload: { action: NEED_CARE_ACTION[need], auto: true },
    })
    append(baby, [care])
  }

  /** The last event worth a notice. It counts as told from here on, even where notices are not allowed. */
  const takeNews = (baby: Baby, events: BabyEvent[], at: number): BabyEvent | undefined => {
    const event = events.filter(babyNoticeText).pop()
    const { notificationDeliveries } = system()
    if (!event || notificationDeliveries.some(({ key }) => key === event.idempotencyKey)) return undefined
    const delivery = { id: rt.newId(), babyId: baby.id, key: event.idempotencyKey, sentAt: at }
    put({ ...system(), notificationDeliveries: [...notificationDeliveries, delivery].slice(-DELIVERIES) })
    return event
  }

  const notifyBabyEvent = async ({ name, coParentCharacterId }: Baby, event: BabyEvent) => {
    const { display } = await rt.notifications.checkNotificationPermission()
    if (display !== 'granted') return
    await rt.notifications.scheduleLocalNotification({
      id: noticeIdOf(event.idempotencyKey),
      at: now(),
      title: name,
      body: babyNoticeText(event)!,
      characterId: coParentCharacterId,
    })
  }

  return {
    async getBabyOverview() {
      const at = now()
      const awake = system().babies.filter(({ status }) => status === 'active')
      let hasLived = false
      for (const baby of awake.map(present)) {
        const events = liveUntil(baby, at)
        hasLived ||= events.length > 0 || at - baby.lastSimulatedAt >= HOUR_MS
        letCoParentHelp(baby, events, at)
        const news = takeNews(baby, events, at)
        if (news) void logFailure('[baby-notify]', () => notifyBabyEvent(baby, news))
      }
      if (hasLived) await rt.records.persistDb()
      const baby = system().babies[0] ?? null
      const events = baby ? eventsOf(baby.id).reverse() : []
      return deepClone({
        baby,
        events: events.slice(0, OVERVIEW_EVENTS),
        album: events.filter(({ type }) => ALBUM_TYPES.includes(type)),
      })
    },

    listBabies: () => deepClone(system().babies),

    async createBabyProfile({ coParentCharacterId, name, origin }) {
      const roleId = textOf(coParentCharacterId).trim()
      if (!roleId) throw new Error('请先选择共同养育的角色')
      if (!rt.roles.findRole(roleId)) throw new Error('共同养育角色不存在')
      const [living] = system().babies
      if (living?.coParentCharacterId === roleId) throw new Error('这个家已经有宝宝了')
      if (living) throw new Error('这个家已经有宝宝了，共同养育者是 TA，不能换人')
      if (origin === 'incubation' && rt.roles.isWithMinor(roleId)) throw new Error('和 TA 不能选「一起孕育」')
      const { baby, event } = createBaby({
        coParentCharacterId: roleId,
        name: shortText(name, 24) || '宝宝',
        origin: oneOf(origin, BABY_ORIGINS) ?? 'family',
        timezone: rt.records.settings().worldSystem.timezone,
        now: now(),
      })
      put({ ...system(), babies: [baby] })
      append(baby, [event])
      await rt.records.persistDb()
      return deepClone(baby)
    },

    async careForBaby({ babyId, action, actorType: by }) {
      const actorType = by === 'character' ? by : 'user'
      const baby = findBaby(babyId)
      const care = careActionOf(textOf(action).trim())
      if (!care) throw new Error('不支持的照顾动作')
      // A run settles only what came after the run before it, perhaps in this very millisecond.
      const at = Math.max(now(), baby.lastSimulatedAt + 1)
      const event = babyEvent(baby, {
        type: 'CARE_GIVEN',
        actorType,
        actorId: actorType === 'user' ? 'local' : baby.coParentCharacterId,
        at,
        key: `care:${actorType}:${care}:${now()}`,
        payload: { action: care },
      })
      if (system().actionReceipts.some(({ idempotencyKey }) => idempotencyKey === event.idempotencyKey)) {
        return { baby: deepClone(baby), repeated: true, events: [] }
      }
      append(baby, [event])
      const events = liveUntil(baby, at)
      await rt.records.persistDb()
      return deepClone({ baby: findBaby(babyId), repeated: false, events })
    },

    isBabyCoParent(roleId) {
      const [baby] = system().babies
      return baby?.status === 'active' && baby.coParentCharacterId === roleId
    },

    isSpokenOf(talk) {
      const words = talk.slice(-LAST_WORDS).map(({ content }) => content)
      return isTalkOfChild(words.join('\n'), system().babies)
    },

    babyOf(roleId, refusal) {
      const baby = system().babies.find(({ coParentCharacterId }) => coParentCharacterId === roleId)
      if (!baby) throw new Error(refusal)
      return baby
    },

    eventsOf,

    async visit(babyId) {
      liveUntil(findBaby(babyId), now())
      await rt.records.persistDb()
      return findBaby(babyId)
    },

    async record(baby, event) {
      const before = system().events
      append(baby, [event])
      if (system().events === before) return { repeated: true }
      await rt.records.persistDb()
      return { repeated: false }
    },
  }
}
