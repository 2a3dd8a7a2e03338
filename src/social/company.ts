import type { Runtime } from '#src/runtime/runtime'

export const hasCompany = (rt: Runtime): boolean => rt.records.settings().profiles.length > 1
