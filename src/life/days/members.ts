import { deepClone } from '#src/runtime/basics/clone-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { RoleDate, WorldDays } from './world-days'

/** Screens get copies. */
export const createWorldMembers = (rt: Runtime) => ({
  getWorldSettings: rt.worldDays.getWorldSettings,
  saveWorldSettings: rt.worldDays.saveWorldSettings,
  saveWorldProfile: rt.worldDays.saveWorldProfile,
  getWorldTimeline: (day?: RoleDate) => deepClone(rt.worldDays.timelineOf(day) ?? null),
  /** The same with the town's dates in it, as the user has seen the day. */
  getLivedDay(day?: RoleDate) {
    const timeline = rt.worldDays.timelineOf(day)
    return timeline ? deepClone({ ...timeline, entries: rt.town.dayWithDates(timeline) }) : null
  },
  wordsLeftOfWorldDay: rt.worldDays.wordsLeftOf,
  countDayUpdates: rt.worldDays.countDayUpdates,
  runWorldSchedule: async (...options: Parameters<WorldDays['runWorldSchedule']>) =>
    deepClone(await rt.worldDays.runWorldSchedule(...options)),
  generateWorldTimelineNow: async () => deepClone(await rt.worldDays.generateWorldTimelineNow()),
  generateWorldTimelineReflection: async (day?: RoleDate) =>
    deepClone(await rt.worldReflections.generateWorldTimelineReflection(day)),
  getChatSparkStatus: rt.chatSparks.getChatSparkStatus,
  runWorldChatSparks: async () => deepClone(await rt.chatSparks.runWorldChatSparks()),
})
