import { deepClone } from '#src/runtime/basics/clone-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { RoleDate, WorldDays } from './world-days'

/** Screens get copies. */
export const createWorldMembers = (rt: Runtime) => ({
  getWorldSettings: rt.worldDays.getWorldSettings,
  saveWorldSettings: rt.worldDays.saveWorldSettings,
  saveWorldProfile: rt.worldDays.saveWorldProfile,
  getWorldTimeline: (day?: RoleDate) => deepClone(rt.worldDays.timelineOf(day) ?? null),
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
