/** "dead": allowed, but the service does not answer. "blocked": the lock page may not open over other apps. */
export type AppLockHealth = 'absent' | 'unauthorised' | 'dead' | 'blocked' | 'working'

export interface AppLockState {
  health: AppLockHealth
  /** Names, for people to read. */
  lockedApps: string[]
}

export const APP_LOCK_STATUS_EVENT = 'vemo-app-lock-status'

const CELL_TEXTS: Record<AppLockHealth, string> = {
  absent: '不可用',
  unauthorised: '未授权',
  dead: '服务无响应',
  blocked: '后台弹窗受限',
  working: '已授权',
}

export const appLockCellText = ({ health, lockedApps }: AppLockState): string =>
  health === 'working' && lockedApps.length ? `已锁定 ${lockedApps.length} 个` : CELL_TEXTS[health]
