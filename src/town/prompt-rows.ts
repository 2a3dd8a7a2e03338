import type { PromptRows } from '#src/agent/prompt/prompt-row-rules'
import type { Runtime } from '#src/runtime/runtime'

export const createTownRows = (rt: Runtime): PromptRows => ({ town: ({ role }) => rt.town.prompt(role.id) })
