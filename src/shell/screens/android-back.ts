import { selectElement } from '../../ui/elements'
import { closeTopOverlay } from '../../ui/overlays'
import { pages } from '../../ui/pages'
import { phone } from '../../ui/phone'
import { isAndroid } from '../../ui/web-view/platform'
import { closeHomePanels, homeIsShown } from './navigation/navigation'

const closePanel = (): boolean => {
  const open = selectElement('.home-panel.open')
  if (open) closeHomePanels()
  return Boolean(open)
}

const leaveRoster = (): boolean => {
  const open = homeIsShown() && document.body.classList.contains('vemo-roster-open')
  if (open) selectElement('#home-roster-back')?.click()
  return open
}

const leaveChat = (): boolean => {
  if (homeIsShown()) return false
  pages.goHome()
  return true
}

/** What the back button closes, the topmost first; each answers whether there was something to close. */
const BACK_STEPS: (() => boolean)[] = [closeTopOverlay, closePanel, leaveChat, leaveRoster]

const handleAndroidBack = (): void => {
  if (!BACK_STEPS.some((step) => step())) void phone().plugins.App.exitApp()
}

export const startAndroidBack = (): void => {
  if (!isAndroid()) return
  phone()
    .plugins.App.addListener('backButton', handleAndroidBack)
    .catch((error) => console.error('[backButton] 注册失败', error))
}
