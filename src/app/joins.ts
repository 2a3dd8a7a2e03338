import type { Joins } from '../runtime/joins'
import type { Runtime } from '../runtime/runtime'

/** Each feature joins the rest here, one line at each place. The order is the order in which things happen. */
export const createJoins = (_rt: Runtime): Joins => ({
  tools: [],
  promptRows: {},
  chatMessageAdded: [],
  userMessageStored: [],
  replyStored: [],
  chatRewritten: [],
  toolRan: [],
  beforeDataSave: [],
  afterDataWrite: [],
  afterSettingsWrite: [],
  startSteps: [],
  delayedJobs: [],
  pageShown: [],
  roleDeleted: [],
  rosterGrew: [],
})
