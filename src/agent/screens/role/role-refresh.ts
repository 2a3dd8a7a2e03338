import { homeIsShown } from '#src/ui/home-shown'
import { pages } from '#src/ui/pages'
import { phone } from '#src/ui/phone'
import { afterReady } from '#src/ui/ready'
import { isAndroid } from '#src/ui/web-view/platform'
import { showRoleProblem } from './role-problem'

/** Wherever the active role shows itself. A hidden home is drawn when it comes back. */
export const refreshRole = (): void => {
  pages.refreshRoleHeader()
  if (homeIsShown()) pages.refreshVemoHome()
}

export const startRoleRefresh = (): void => {
  afterReady(pages.refreshRoleHeader)
  phone().events.on('morvik-settings-changed', () => {
    try {
      refreshRole()
    } catch (error) {
      if (!isAndroid()) throw error
      showRoleProblem('角色界面暂时未能刷新。请返回首页重试，现有数据不会被清除。', error as Error)
    }
  })
}
