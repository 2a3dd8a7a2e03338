import { hideOverlay } from '../../ui/overlays'
import { closeChatKeyboard } from '../../ui/web-view/app-height'
import { isAndroid } from '../../ui/web-view/platform'
import { refreshAndroidView } from '../../ui/web-view/render'
import { showHomePage } from './home/tabs'
import type { Navigation } from './navigation/navigation'

/** A home that can be used, whatever has become of the page. */
const recover = (navigation: Navigation): void => {
  navigation.abortNavigation()
  for (const { id } of document.querySelectorAll('.sheet.show, .dialog.show, .overlay.show')) hideOverlay(id)
  closeChatKeyboard()
  showHomePage('home-ear')
  navigation.goHome()
  refreshAndroidView()
}

/** Answers the notices that offer a way back after an error. */
export const startAndroidRecovery = (navigation: Navigation): void => {
  for (const event of ['vemo-android-page-recover', 'vemo-android-role-recover']) {
    window.addEventListener(event, () => recover(navigation))
  }
  if (!isAndroid()) return
  window.addEventListener('vemo-android-role-saved', () => {
    closeChatKeyboard()
    refreshAndroidView()
  })
  // The web view draws nothing while it is hidden: a transition would come to no end.
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) navigation.abortNavigation()
  })
}
