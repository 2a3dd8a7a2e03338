import type { Runtime } from '../runtime/runtime'
import { type ReadMarks, unreadSummary, usageSince } from './message-count-rules'

export const createChatMembers = (rt: Runtime) => ({
  getUnreadSummary: (marks: ReadMarks) => unreadSummary(rt.records.db(), rt.roles.activeRoleId(), marks),
  getTodayUsageStats: () => usageSince(rt.records.db(), new Date(rt.phone.clock.now()).setHours(0, 0, 0, 0)),
})
