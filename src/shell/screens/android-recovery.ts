import { hideAllOverlays } from '#src/ui/overlays/overlays'
import { phone } from '#src/ui/phone'
import { closeChatKeyboard } from '#src/ui/web-view/app-height'
import { isAndroid } from '#src/ui/web-view/platform'
import { refreshAndroidView } from '#src/ui/web-view/render'
import { switchHomeTab } from './home/tabs'
import type { Navigation } from './navigation/navigation'

/** A home that can be used, whatever has become of the page. */
const recoverAndroidPage = (navigation: Navigation): void => {
  hideAllOverlays()
  switchHomeTab('home-ear')
  navigation.resetToHome()
  refreshAndroidView()
}

/** Answers the notices that offer a way back after an error. */
export const startAndroidRecovery = (navigation: Navigation): void => {
  for (const event of ['vemo-android-page-recover', 'vemo-android-role-recover'] as const) {
    phone().events.on(event, () => recoverAndroidPage(navigation))
  }
  if (!isAndroid()) return
  phone().events.on('vemo-android-role-saved', () => {
    closeChatKeyboard()
    refreshAndroidView()
  })
  phone().events.on('vemo-android-effects-changed', navigation.abortNavigation)
  // The web view draws nothing while it is hidden: a transition would come to no end.
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) navigation.abortNavigation()
  })
}
