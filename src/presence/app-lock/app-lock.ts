import { every } from '#src/platform/every'
import type { AppLockStatus } from '#src/platform/plugins/vemo-app-lock'
import type { AppLockController } from '#src/runtime/controllers'
import { logFailure } from '#src/runtime/log-failure'
import type { Runtime } from '#src/runtime/runtime'
import { APP_LOCK_STATUS_EVENT, type AppLockHealth, type AppLockState } from './app-lock-rules'

/** The page's side of Android's app lock. The locks themselves live in the plugin and outlast the page. */
export interface AppLock {
  /** Lends the controller to tools and screens, and keeps the status fresh from then on. */
  start(): void
  /** As of the last refresh. */
  getAppLockStatus(): AppLockState
  /** Never fails: what cannot be read counts as not allowed. */
  refreshAppLockStatus(): Promise<void>
  /** Whether roles may lock apps and the chat. Who takes that leave back is free at once. */
  letRolesLock(allowed: boolean): Promise<void>
  /** The user's own way out of every lock, whatever the switches say. */
  liftAllLocks(): Promise<void>
  /** A deleted role keeps nobody in its chat. */
  forgetRole(roleId: string): void
}

const POLL_MS = 20_000

const healthOf = ({ accessibilityEnabled, serviceAlive, active, launchBlocked }: AppLockStatus): AppLockHealth => {
  if (!accessibilityEnabled) return 'unauthorised'
  if (!serviceAlive) return 'dead'
  return active && launchBlocked ? 'blocked' : 'working'
}

const readAppLockStatus = (status: AppLockStatus): AppLockState => ({
  health: healthOf(status),
  lockedApps: status.active ? (status.lockedApps ?? []).map(({ appName, packageName }) => appName || packageName) : [],
})

export const createAppLock = (rt: Runtime): AppLock => {
  let lastRead: AppLockState | undefined
  /** Who has locked the chat last; the plugin does not say. */
  let lockedBy = ''
  const plugin = () => rt.phone.plugins.VemoAppLock
  const isAvailable = () => rt.phone.hasPlugin('VemoAppLock')
  const unknown = (): AppLockState => ({ health: isAvailable() ? 'unauthorised' : 'absent', lockedApps: [] })
  const getAppLockStatus = () => lastRead ?? unknown()

  const refreshAppLockStatus = async () => {
    try {
      if (isAvailable()) lastRead = readAppLockStatus(await plugin().getStatus())
    } catch (error) {
      console.warn('[app-lock-ui] 读取状态失败', error)
      lastRead = undefined
    }
    rt.phone.events.emit(APP_LOCK_STATUS_EVENT)
  }

  const announced = async <Answer>(change: Promise<Answer>): Promise<Answer> => {
    const answer = await change
    rt.phone.events.emit('morvik-lockdown-changed')
    return answer
  }

  const controller: AppLockController = {
    isAvailable,
    isReady: () => !['absent', 'unauthorised'].includes(getAppLockStatus().health),
    async setLockedApps(appNames) {
      await refreshAppLockStatus()
      const answer = appNames.length
        ? await plugin().lockApps({ appNames })
        : { locked: [], ...(await plugin().unlockApps()) }
      await refreshAppLockStatus()
      return answer
    },
    async lockConversation(minutes, reason, ownerProfileId = '') {
      const answer = await announced(plugin().lockConversation({ minutes, reason, ownerProfileId }))
      if (answer?.ok !== false) lockedBy = ownerProfileId
      return answer
    },
    unlockConversation: () => announced(plugin().unlockConversation()),
    getConversationLock: async () => (isAvailable() ? plugin().getConversationLock() : { active: false }),
    consumeLockdownPullbackEvent: async () =>
      isAvailable() ? plugin().consumeLockdownPullbackEvent() : { pending: false },
    consumeJealousyEvent: async () => (isAvailable() ? plugin().consumeJealousyEvent() : { pending: false }),
    setForegroundCharacter: async (profileId) =>
      isAvailable() ? plugin().setForegroundCharacter({ profileId }) : { ok: false },
    setJealousyConfig: async (config) => (isAvailable() ? plugin().setJealousyConfig(config) : { ok: false }),
    setSleepConfig: async (config) => (isAvailable() ? plugin().setSleepConfig(config) : { ok: false }),
  }

  const liftAllLocks = async () => {
    try {
      // Side by side: the failure of one must not keep the other lock in force.
      const answers = await Promise.all([plugin().unlockApps(), controller.unlockConversation()])
      if (answers.some((answer) => answer?.ok === false)) throw new Error('解锁失败')
    } finally {
      await refreshAppLockStatus()
    }
  }

  return {
    start() {
      rt.controllers.registerAppLockController(controller)
      if (!isAvailable()) return
      void refreshAppLockStatus()
      every(rt.phone.clock, POLL_MS, refreshAppLockStatus)
      rt.phone.page.onShow(refreshAppLockStatus)
    },
    getAppLockStatus,
    refreshAppLockStatus,
    forgetRole(roleId) {
      if (roleId === lockedBy) void logFailure('[app-lock]', controller.unlockConversation)
    },
    async letRolesLock(aiLockEnabled) {
      const saved = rt.saveSettings({ appLock: { aiLockEnabled } })
      const lifted = aiLockEnabled
        ? undefined
        : liftAllLocks().catch(() => {
            throw new Error('已关闭，但没能解锁；请点“立即解锁全部”')
          })
      await Promise.all([saved, lifted])
    },
    liftAllLocks,
  }
}
