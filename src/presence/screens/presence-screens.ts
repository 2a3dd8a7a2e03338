import type { FeatureScreens } from '#src/ui/feature-screens'
import { lateScreen } from '#src/ui/late-screen'
import { afterReady } from '#src/ui/ready'
import { isIos } from '#src/ui/web-view/platform'
import { startAppLockStatus } from './app-lock/app-lock-status'
import { startForegroundChain } from './foreground/foreground-chain'
import { runProactiveReply } from './foreground/run-proactive-reply'
import { listenForCalls } from './incoming-call'
import { startIosPushFold } from './ios-push/ios-push-fold'
import { startLockdownBanner } from './switches/lockdown-banner'
import { startToyStatus } from './toy/toy-status'

export const createPresenceScreens = () => {
  const guardToast = lateScreen(() => import('./foreground/guard-toast').then((m) => m.createGuardToast()))
  const companionPanel = lateScreen(() => import('./switches/companion-panel').then((m) => m.createCompanionPanel()))
  const frequency = lateScreen(() =>
    import('./frequency/proactive-frequency').then((m) => m.createProactiveFrequency()),
  )
  const messageCenter = lateScreen(() => import('./message-center/message-center').then((m) => m.createMessageCenter()))
  const toyScreen = lateScreen(() => import('./toy/toy-screen').then((m) => m.createToyScreen()))
  const appLockScreen = lateScreen(() => import('./app-lock/app-lock-screen').then((m) => m.createAppLockScreen()))
  const openMessageCenter = async () => (await messageCenter())()
  return {
    pages: {
      runProactiveReply,
      showGuardToast: async (...content) => (await guardToast())(...content),
    },
    cells: {
      'home-possess-settings': async () => (await companionPanel())(),
      'home-proactive-settings': async () => (await frequency())(),
      ...(!isIos() && { 'home-message-center': openMessageCenter, 'home-message-center-touch': openMessageCenter }),
      ...(!isIos() && {
        'home-ble': async () => (await toyScreen()).openToyScreen(),
        'home-applock': async () => (await appLockScreen())(),
      }),
    },
    start() {
      listenForCalls()
      afterReady(startLockdownBanner)
      afterReady(startAppLockStatus)
      startToyStatus(toyScreen)
      startForegroundChain()
      startIosPushFold()
    },
  } satisfies FeatureScreens
}
