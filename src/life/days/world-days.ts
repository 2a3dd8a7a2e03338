import { deepClone } from '#src/runtime/basics/clone-rules'
import { isDateText } from '#src/runtime/basics/date-rules'
import { saveOrUndo } from '#src/runtime/basics/save-or-undo'
import { fnv1a32 } from '#src/runtime/basics/text-rules'
import { recordOf } from '#src/runtime/basics/value-rules'
import { logFailure } from '#src/runtime/log-failure'
import { createQueue, createSharedRun } from '#src/runtime/queue'
import type { Runtime } from '#src/runtime/runtime'
import type { WorldProfile, WorldSettings, WorldState, WorldTimeline } from '../types'
import { normalizeWorldProfile, normalizeWorldSettings } from '../world-rules'
import { addDays, localDateInZone } from '../zone-rules'
import { isTimeToLookBack, reflectionFailed } from './reflection-rules'
import type { ReflectionResult } from './reflections'
import type { DayResult } from './world-run'

export interface ScheduleResult {
  enabled: boolean
  changed: boolean
  results: DayResult[]
}

export interface ScheduleOptions {
  forceToday?: boolean
  notify?: boolean
  /** Only this role's days, for somebody who waits for them. */
  characterId?: string
  /** The new days hold in the live records; their save is still to come. */
  applied?(): void
}

export interface RoleDate {
  /** The active role when missing. */
  characterId?: string
  /** "YYYY-MM-DD"; anything else means today. Days are counted in the life world's own time zone. */
  localDate?: string
}

/** The days that the roles live by themselves. Stored days are values: nobody changes one in place. */
export interface WorldDays {
  getWorldSettings(): WorldSettings
  /**
   * With the world on, due days are made at once, from the habits that are stored by then: save the role's profile
   * before this.
   */
  saveWorldSettings(patch: Partial<WorldSettings>): Promise<WorldSettings>
  /** For days that are yet to be made. */
  saveWorldProfile(patch: Partial<WorldProfile>, roleId?: string): Promise<WorldProfile>
  /** The role's day as it is stored. */
  timelineOf(day?: RoleDate): WorldTimeline | undefined
  /** What the role wrote about a day whose hours are no longer stored; empty for all others. */
  wordsLeftOf(day?: RoleDate): string
  /** How often something that really happened has come into the day since it was made, as far as the log goes back. */
  countDayUpdates(day: Pick<WorldTimeline, 'characterId' | 'localDate'>): number
  /** Puts a changed day in the place of the stored one. Saves nothing. */
  replaceTimeline(timeline: WorldTimeline): void
  /** When the app starts, nobody is writing: what was broken off counts as failed. */
  endBrokenReflections(): void
  /**
   * Makes the days that are due, and looks for what is new in today's. When the active role's hours allow no day, it
   * fails with the reason after everybody else's days were stored.
   */
  runWorldSchedule(options?: ScheduleOptions): Promise<ScheduleResult>
  /** Today at once, with the role's own words about it if the user wants them. */
  generateWorldTimelineNow(): Promise<
    ScheduleResult & { timeline: WorldTimeline | null; reflection: ReflectionResult | null }
  >
  /** The days of a deleted role go with it. */
  forgetRole(roleId: string): void
}

const NOTICE_DELAY_MS = 1500

const worldNotificationId = ({ characterId, localDate }: WorldTimeline): number =>
  20_000 + (fnv1a32(`world-notification:${characterId}:${localDate}`) % 9000)

const noticeText = (timelines: WorldTimeline[]): string => {
  const names = timelines.slice(0, 2).map(({ characterName }) => characterName || '角色')
  return `${names.join('、')}${timelines.length > 2 ? '等角色的今天已整理好' : '的今天已整理好'}`
}

export const createWorldDays = (rt: Runtime): WorldDays => {
  /** Two runs at once would each make a part of the roles' days, and tell of that part only. */
  const inTurn = createQueue()
  const settings = () => rt.records.settings().worldSystem
  const state = () => rt.records.db().worldSystem
  const today = () => localDateInZone(rt.phone.clock.now(), settings().timezone)

  const isOf = ({ characterId = rt.roles.activeRoleId(), localDate }: RoleDate = {}) => {
    const date = isDateText(localDate) ? localDate : today()
    return (day: Pick<WorldTimeline, 'characterId' | 'localDate'>) =>
      day.characterId === characterId && day.localDate === date
  }

  const timelineOf: WorldDays['timelineOf'] = (day) => state().timelines.find(isOf(day))

  /** On Android dormant roles have no days, unless the town lets them take part. */
  const mayLive = (roleId: string) =>
    rt.phone.platform !== 'android' ||
    !rt.roles.isRoleDormant(roleId) ||
    // As it is stored: the town need not be open, and one of a newer version cannot be read.
    recordOf(rt.records.db().iosCity).allowDormant === true

  const announceDays = async (timelines: WorldTimeline[]): Promise<void> => {
    const [first] = timelines
    const key = `world-timeline-ready:${first?.localDate}`
    if (!first || state().notificationDeliveries.some((delivery) => delivery.key === key)) return
    if ((await rt.notifications.checkNotificationPermission()).display !== 'granted') return
    const now = rt.phone.clock.now()
    await rt.notifications.scheduleLocalNotification({
      id: worldNotificationId(first),
      at: now + NOTICE_DELAY_MS,
      title: '角色生活已归档',
      body: noticeText(timelines),
      characterId: first.characterId,
    })
    state().notificationDeliveries.push({ key, at: now, timelineIds: timelines.map(({ id }) => id) })
    await rt.records.persistDb()
  }

  /** Yesterday's evening may have gone by without the app. */
  const daysToLookBackOn = () => {
    const now = rt.phone.clock.now()
    const dates = [today(), addDays(today(), -1)]
    return state().timelines.filter(
      (day) =>
        dates.includes(day.localDate) &&
        rt.roles.findRole(day.characterId) &&
        mayLive(day.characterId) &&
        isTimeToLookBack(day, settings(), now),
    )
  }

  /**
   * One role after another. Asked by all at once, a service refuses most of them; and if the app ends meanwhile, only
   * the words of one are lost. No day is tried twice.
   */
  const lookBack = createSharedRun(async () => {
    const tried = new Set<string>()
    const nextDay = () => daysToLookBackOn().find(({ id }) => !tried.has(id))
    for (let day = nextDay(); day; day = nextDay()) {
      const { id, characterId, localDate } = day
      tried.add(id)
      await logFailure('[world-reflection-auto]', () =>
        rt.worldReflections.generateWorldTimelineReflection({ characterId, localDate }),
      )
    }
  })

  /** In the live records; saves nothing. `archived` are the days of today that are new. */
  const bringDaysUpToDate = async (forceToday: boolean, characterId?: string) => {
    const { closePassedDays, updateRoleDays } = await import('./world-run')
    const { clock } = rt.phone
    const date = today()
    const results: DayResult[] = []
    let changed = false
    let ownFailure: Error | undefined
    const put = (next: WorldState) => {
      if (next === state()) return
      rt.records.db().worldSystem = next
      changed = true
    }

    put(closePassedDays(state(), date, clock.now()))
    for (const { id } of rt.records.settings().profiles) {
      const role = rt.roles.findRole(id)
      if (!role || !mayLive(id) || !settings().enabled || (characterId && id !== characterId)) continue
      const outcome = updateRoleDays({
        state: state(),
        db: rt.records.db(),
        role,
        allRoles: rt.records.settings().profiles,
        settings: settings(),
        now: clock.now(),
        forceToday,
        town: rt.town.enabled() ? rt.town.state() : undefined,
      })
      put(outcome.state)
      results.push(...outcome.results)
      if (outcome.failure) console.warn('[world-system-role]', rt.roles.profileName(id), outcome.failure)
      if (id === rt.roles.activeRoleId()) ownFailure = outcome.failure
      // After a long absence each role has many days to make. The page must not stand still meanwhile.
      if (outcome.results.length > 1) await new Promise<void>((resume) => clock.after(0, resume))
    }
    const archived = results
      .filter(({ operation, timeline }) => operation === 'generated' && timeline.localDate === date)
      .map(({ timeline }) => timeline)
    return { results, archived, changed, ownFailure }
  }

  const runWorldSchedule: WorldDays['runWorldSchedule'] = async ({
    forceToday = false,
    notify = true,
    characterId,
    applied,
  } = {}) => {
    if (!settings().enabled) return { enabled: false, changed: false, results: [] }
    const { results, archived, changed, ownFailure } = await inTurn('days', () =>
      bringDaysUpToDate(forceToday, characterId),
    )
    applied?.()
    if (changed) await rt.records.persistDb()

    if (!forceToday && settings().modelReflectionEnabled) rt.phone.clock.after(0, lookBack.run)
    if (notify) await logFailure('[world-system-notification]', () => announceDays(archived))
    if (ownFailure) throw ownFailure
    return { enabled: true, changed, results }
  }

  return {
    getWorldSettings: () => deepClone(settings()),
    timelineOf,
    wordsLeftOf: (day) => state().writtenDays?.find(isOf(day))?.text ?? '',
    runWorldSchedule,

    async saveWorldSettings(patch) {
      const before = settings()
      const now = rt.phone.clock.now()
      const next = normalizeWorldSettings({ ...before, ...patch }, before.timezone)
      const begins = next.enabled && !before.enabled
      // Without the world nobody counts the sparks either.
      const sparksBegin = next.chatSparkEnabled && (begins || !before.chatSparkEnabled)
      if (begins && patch.startedAt === undefined) next.startedAt = now
      if (sparksBegin && patch.chatSparkStartedAt === undefined) next.chatSparkStartedAt = now
      await saveOrUndo(rt.saveSettings({ worldSystem: next }), () =>
        rt.records.replaceSettings({ ...rt.records.settings(), worldSystem: before }),
      )
      if (next.enabled) {
        void logFailure('[world-system-catchup]', runWorldSchedule)
        void logFailure('[world-chat-spark-catchup]', rt.chatSparks.runWorldChatSparks)
      }
      return deepClone(settings())
    },

    async saveWorldProfile(patch, roleId = rt.roles.activeRoleId()) {
      const before = rt.roles.requireActingRole(roleId).character.worldProfile
      const worldProfile = normalizeWorldProfile({ ...before, ...patch })
      rt.roles.patchCharacter(roleId, { worldProfile })
      await saveOrUndo(rt.records.persistSettings(), () => rt.roles.patchCharacter(roleId, { worldProfile: before }))
      return deepClone(worldProfile)
    },

    countDayUpdates: ({ characterId, localDate }) =>
      state().events.filter(
        (event) =>
          event.type === 'DAILY_TIMELINE_PATCHED' && event.characterId === characterId && event.localDate === localDate,
      ).length,

    replaceTimeline(timeline) {
      const world = state()
      world.timelines = world.timelines.map((day) => (day.id === timeline.id ? timeline : day))
    },

    endBrokenReflections() {
      const world = state()
      world.timelines = world.timelines.map((day) =>
        day.reflection?.status === 'generating'
          ? { ...day, reflection: reflectionFailed(day.reflection.timelineVersion, day.reflection.text) }
          : day,
      )
    },

    async generateWorldTimelineNow() {
      const result = await runWorldSchedule({ forceToday: true, notify: false })
      const { enabled, modelReflectionEnabled } = settings()
      const { characterId, localDate } = timelineOf() ?? {}
      const reflection =
        enabled && modelReflectionEnabled && localDate
          ? await rt.worldReflections.generateWorldTimelineReflection({ characterId, localDate })
          : null
      return { ...result, timeline: timelineOf({ characterId, localDate }) ?? null, reflection }
    },

    forgetRole(roleId) {
      const { writtenDays = [], ...world } = state()
      const isKept = ({ characterId }: { characterId: string }) => characterId !== roleId
      const { [roleId]: _, ...relationshipStreaks } = world.relationshipStreaks
      const written = writtenDays.filter(isKept)
      rt.records.db().worldSystem = {
        ...world,
        ...(written.length && { writtenDays: written }),
        events: world.events.filter(isKept),
        timelines: world.timelines.filter(isKept),
        notificationDeliveries: world.notificationDeliveries.filter(({ key }) => !key.includes(`:${roleId}:`)),
        relationshipDailyActivities: world.relationshipDailyActivities.filter(isKept),
        relationshipStreaks,
      }
    },
  }
}
