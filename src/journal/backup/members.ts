import type { Runtime } from '../../runtime/runtime'

export const createBackupMembers = (rt: Runtime) => ({ backup: rt.backup })
