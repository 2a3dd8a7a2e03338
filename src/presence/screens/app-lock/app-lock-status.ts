import { agent } from '#src/ui/agent'
import { selectElement, writeAttribute, writeText } from '#src/ui/elements'
import { showToast } from '#src/ui/overlays/toast'
import { phone } from '#src/ui/phone'
import { APP_LOCK_STATUS_EVENT, type AppLockHealth, appLockCellText } from '../../app-lock/app-lock-rules'

const WARNINGS: Partial<Record<AppLockHealth, string>> = {
  blocked: '系统阻止了锁定页弹出，请在系统应用设置允许 Vemo 后台弹出界面，并检查省电和自启动限制。',
  dead: 'App 锁定服务没有响应（可能被系统省电策略杀掉了）：把「Vemo」的无障碍权限关掉再重新打开即可恢复。',
}

export const openSystemPage = (page: 'openAppSettings' | 'openAccessibilitySettings'): Promise<void> =>
  phone()
    .plugins.VemoAppLock[page]()
    .then(agent().refreshAppLockStatus, (error) => console.warn('[app-lock-ui] 打开系统设置失败', error))

export const unlockAll = async (): Promise<void> => {
  try {
    await agent().liftAllLocks()
    showToast('已全部解锁')
  } catch (error) {
    console.warn('[app-lock-ui] 解锁失败', error)
    showToast('解锁失败，请再试一次')
  }
}

const renderAppLockBanner = (health: AppLockHealth) => {
  const warning = WARNINGS[health]
  if (warning) writeText('applock-banner-text', warning)
  writeAttribute(selectElement('#applock-banner')!, 'hidden', warning ? null : '')
}

const renderAppLockStatus = () => {
  const state = agent().getAppLockStatus()
  writeText('home-applock-status', appLockCellText(state))
  renderAppLockBanner(state.health)
}

/** The cell of the home, and the warning above the chat when locks have stopped working. */
export const startAppLockStatus = (): void => {
  selectElement('#applock-banner-open')!.addEventListener('click', () =>
    openSystemPage(agent().getAppLockStatus().health === 'blocked' ? 'openAppSettings' : 'openAccessibilitySettings'),
  )
  phone().events.on(APP_LOCK_STATUS_EVENT, renderAppLockStatus)
  renderAppLockStatus()
}
