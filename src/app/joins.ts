import { createChatRows } from '../chat/prompt-rows'
import { createJournalRows } from '../journal/prompt-rows'
import { createRolePhoneRows } from '../role-phone/prompt-rows'
import { forgetDeletedRole, pruneOrphanCharacterRefs } from '../role-phone/role-references'
import type { Joins } from '../runtime/joins'
import type { Runtime } from '../runtime/runtime'
import { createSocialRows } from '../social/prompt-rows'

/** Each feature joins the rest here, one line at each place. The order is the order in which things happen. */
export const createJoins = (rt: Runtime): Joins => ({
  tools: [],
  promptRows: { ...createChatRows(rt), ...createSocialRows(rt), ...createRolePhoneRows(rt), ...createJournalRows(rt) },
  chatMessageAdded: [],
  userMessageStored: [],
  replyStored: [],
  chatRewritten: [],
  toolRan: [],
  beforeDataSave: [],
  afterDataWrite: [],
  afterSettingsWrite: [],
  startSteps: [],
  delayedJobs: [{ delay: 200, tag: '[orphan-character-refs]', run: (loaded) => pruneOrphanCharacterRefs(rt, loaded) }],
  pageShown: [],
  roleDeleted: [(roleId) => forgetDeletedRole(rt, roleId)],
  rosterGrew: [],
})
