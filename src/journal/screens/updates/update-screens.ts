import { selectElement, writeText } from '#src/ui/elements'
import type { FeatureScreens } from '#src/ui/feature-screens'
import { lateScreen } from '#src/ui/late-screen'
import { showToast } from '#src/ui/overlays/toast'
import { phone } from '#src/ui/phone'
import { afterReady } from '#src/ui/ready'
import { localStore } from '#src/ui/stored/local-store'
import { isAndroid, isIos, isNativeApp } from '#src/ui/web-view/platform'

const WEB_VERSION = '网页版'

const showVersion = async () => {
  const info = !isNativeApp() ? undefined : await phone().plugins.App.getInfo().catch(console.warn)
  const name = info ? info.version || '?' : WEB_VERSION
  for (const id of ['home-version-label', 'home-version-foot']) writeText(id, `v${name}`)
  const onBootScreen = selectElement('.boot-version')
  if (info && onBootScreen) onBootScreen.textContent = `v${name}(${info.build})`
}

export const createUpdateScreens = () => {
  const updater = lateScreen(() => import('./android-updater'))
  const webCheck = lateScreen(() => import('./web-check'))
  const showUpdater = async () => (await updater()).showAndroidUpdater()

  const checkForUpdate = async () => {
    if (isIos()) showToast('iOS 测试版请通过 TestFlight 更新')
    else if (isAndroid()) await showUpdater()
    else await (await webCheck()).checkOnWeb(WEB_VERSION)
  }

  const promptWhenDue = () =>
    import('./android-check').then(
      (m) => m.maybeAutoPromptAndroidUpdate(phone(), localStore, showUpdater),
      () => false,
    )

  return {
    cells: { 'home-check-update': checkForUpdate },
    start() {
      void showVersion()
      if (!isAndroid()) return
      afterReady(promptWhenDue)
      phone().page.onShow(() => afterReady(promptWhenDue))
    },
  } satisfies FeatureScreens
}
