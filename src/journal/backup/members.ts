import type { Runtime } from '#src/runtime/runtime'

export const createBackupMembers = (rt: Runtime) => ({ backup: rt.backup })
