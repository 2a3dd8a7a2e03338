import { agent } from '#src/ui/agent'
import { nextFrame, selectElement } from '#src/ui/elements'
import { refreshReach } from '#src/ui/overlays/overlays'
import { reachOnly } from '#src/ui/overlays/reach'
import { pages } from '#src/ui/pages'
import { phone } from '#src/ui/phone'
import { afterReady, setBootStatus, whenDressed } from '#src/ui/ready'
import { isAndroid } from '#src/ui/web-view/platform'
import { refreshAndroidView } from '#src/ui/web-view/render'

declare global {
  interface Window {
    /** True once the boot screen is over; its watchdog is silent from then on. */
    __vemoBootDone?: boolean
    /** Why the app could not start. */
    __vemoBootError?: unknown
    /** Shows an error on the boot screen. */
    __vemoBootNotify?(error: unknown): void
    __vemoBootWatchdog?: ReturnType<typeof setTimeout>
  }
}

const LOADING = '正在整理记忆…'

let finishing = false

/** Takes the boot screen away, once. */
const finishVemoBoot = async (): Promise<void> => {
  const screen = selectElement('#vemo-boot')
  if (!screen || finishing) return
  finishing = true
  // On Android the watchdog keeps looking until the screen has really gone.
  if (!isAndroid()) window.__vemoBootDone = true
  clearTimeout(window.__vemoBootWatchdog)
  window.__vemoBootWatchdog = undefined
  await Promise.all([whenDressed(), new Promise((resolve) => setTimeout(resolve, 120))])
  setBootStatus('欢迎回来。')
  await nextFrame()
  await nextFrame()
  screen.classList.add('boot-leaving')
  await nextFrame()
  screen.remove()
  if (!isAndroid()) return
  void document.body.offsetHeight // lays the page out before it is painted anew
  window.__vemoBootDone = true
  refreshAndroidView()
}

/** Who comes into the app finds it at rest. */
const REST_MS = 1000

/**
 * Starts last of all screens, so that the boot screen goes when they are whole and one is where one was. What follows
 * begins a moment after that.
 */
export const startBootFinish = (follow: () => Promise<unknown>): void => {
  afterReady(async () => {
    setBootStatus('正在回到耳边…')
    await pages.restoreLastChat().catch(pages.goHome).finally(finishVemoBoot)
    setTimeout(() => follow().catch(() => {}), REST_MS)
  })
}

/** A failed start stays on the boot screen: no screen is of use without the records. */
export const startBootStatus = (): void => {
  setBootStatus(LOADING)
  agent().ready.catch((error: unknown) => {
    console.error('[vemo] 初始化失败', error)
    window.__vemoBootError = error
    window.__vemoBootNotify?.(error)
  })
}

/** The app runs in another page of this browser; this one goes on when that is closed. */
export const showOpenElsewhere = (): void => {
  clearTimeout(window.__vemoBootWatchdog)
  setBootStatus('Vemo 已经在另一个页面里打开了。关掉那一页，这里会接着启动。')
  // Nothing is stored here, so nothing may be written below the screen either.
  reachOnly(selectElement('#vemo-boot'))
  void phone()
    .page.alone()
    .then(() => {
      refreshReach()
      setBootStatus(LOADING)
    })
}
