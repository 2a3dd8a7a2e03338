import { createClockTool } from '../agent/abilities/clock-tool'
import { createChatRoutes } from '../agent/routes'
import { createChatRows } from '../chat/prompt-rows'
import { createJournalRows } from '../journal/prompt-rows'
import { createJournalRoutes } from '../journal/routes'
import { createMemoryRoutes } from '../relations/memory/memory-routes'
import { createMemoryTool } from '../relations/memory/memory-tool'
import { createRolePhoneRows } from '../role-phone/prompt-rows'
import { forgetDeletedRole, pruneOrphanCharacterRefs } from '../role-phone/role-references'
import type { Joins } from '../runtime/joins'
import type { Runtime } from '../runtime/runtime'
import { createSocialRows } from '../social/prompt-rows'

/** Each feature joins the rest here, one line at each place. The order is the order in which things happen. */
export const createJoins = (rt: Runtime): Joins => ({
  tools: [createMemoryTool(rt), createClockTool(rt)],
  promptRows: { ...createChatRows(rt), ...createSocialRows(rt), ...createRolePhoneRows(rt), ...createJournalRows(rt) },
  routes: { ...createChatRoutes(rt), ...createMemoryRoutes(rt), ...createJournalRoutes(rt) },
  chatMessageAdded: [],
  userMessageStored: [],
  replyStored: [],
  chatRewritten: [],
  toolRan: [],
  beforeDataSave: [],
  afterDataWrite: [],
  afterSettingsWrite: [],
  startSteps: [],
  delayedJobs: [
    { delay: 150, tag: '[storage] 内联媒体迁移失败，保持内联原样', run: () => rt.chatMedia.moveInlineMediaToFiles() },
    { delay: 200, tag: '[orphan-character-refs]', run: (loaded) => pruneOrphanCharacterRefs(rt, loaded) },
    { delay: 20_000, tag: '[storage] 应急快照搬家失败，下次再试', run: () => rt.chatMedia.moveEmergencySnapshot() },
  ],
  pageShown: [],
  roleDeleted: [(roleId) => forgetDeletedRole(rt, roleId)],
  rosterGrew: [],
})
