import type { PromptRows } from '../agent/prompt/prompt-row-rules'
import type { Runtime } from '../runtime/runtime'

export const createTownRows = (rt: Runtime): PromptRows => ({ town: ({ role }) => rt.town.prompt(role.id) })
