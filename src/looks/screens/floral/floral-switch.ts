import type { AppEvents } from '#src/runtime/events/types'
import { attempt } from '#src/ui/attempt'
import { lateScreen } from '#src/ui/late-screen'
import { phone } from '#src/ui/phone'
import { afterReady, dressBeforeShown } from '#src/ui/ready'
import {
  FLORAL_HOME_CHANGED,
  floralHomeKey,
  isFloralHomeOn,
  setAndroidFloralHome,
  setIosFloralHome,
} from '#src/ui/stored/floral-home'
import { isNativeApp } from '#src/ui/web-view/platform'
import type { FloralHome } from './floral-home'

declare global {
  interface Window {
    /** Null in a browser, which has no floral home. */
    VemoFloralHome?: { activate(): boolean; deactivate(): boolean; active(): boolean } | null
  }
}

export const setFloralHome = (on: boolean): boolean => setIosFloralHome(on) || setAndroidFloralHome(on)

const screen = lateScreen(() => import('./floral-home'))

let shown: FloralHome | undefined

/** Puts the pages on or takes them off, as the switch stands when their script is there. */
const syncFloralHome = async (): Promise<void> => {
  if (isFloralHomeOn() && !shown) {
    const [{ showFloralHome }] = await Promise.all([screen(), new Promise<void>((resolve) => afterReady(resolve))])
    if (isFloralHomeOn()) shown ??= showFloralHome()
  } else if (!isFloralHomeOn()) {
    shown?.remove()
    shown = undefined
  }
}

export const refreshFloralHome = (): void => shown?.draw()

const forgetPhotos = ({ roleId }: AppEvents['vemo-role-deleted']): void => {
  import('./photo-store')
    .then(({ forgetFloralPhotos }) => forgetFloralPhotos(roleId))
    .catch((error) => console.warn('[floral-photos]', error))
}

/** `switched` hears of a switch before all other screens do. */
export const startFloralSwitch = (switched: () => void): void => {
  window.VemoFloralHome = null
  if (!isNativeApp()) return
  window.VemoFloralHome = {
    activate: () => setFloralHome(true),
    deactivate: () => setFloralHome(false),
    active: isFloralHomeOn,
  }
  const dress = () => attempt(syncFloralHome, '暂时打不开')
  const follow = () => {
    switched()
    void dress()
  }
  phone().events.on(FLORAL_HOME_CHANGED, follow)
  window.addEventListener('storage', ({ key }) => key === floralHomeKey() && follow())
  phone().events.on('vemo-role-deleted', forgetPhotos)
  dressBeforeShown(dress(), '[floral-home]')
}
