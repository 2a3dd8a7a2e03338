import { floralHomeKeyOn } from '#src/looks/look-key-rules'
import type { PlatformName } from '#src/platform/types'
import { phone } from '../phone'
import { isIos, isNativeApp } from '../web-view/platform'

/** The floral home went on or off. Its detail is `{ active, epoch }`. */
export const FLORAL_HOME_CHANGED = 'vemo-fixed-home-changed'

export const floralHomeKey = (): string => floralHomeKeyOn(phone().platform)

/** The fixed paper home of the phone apps is on. It dresses the chat as well. */
export const isFloralHomeOn = (): boolean => {
  try {
    // Not `localStore`, which may last no longer than the page: the first paint reads this key too.
    return isNativeApp() && localStorage.getItem(floralHomeKey()) === 'floral'
  } catch {
    return false
  }
}

export const isIosFloralHome = (): boolean => isIos() && isFloralHomeOn()

let switches = 0

/** Take it when a change to the iPhone's home begins, before the first `await` or when the file chooser opens. */
export const floralHomeEpoch = (): number => (isIos() ? switches : 0)

/** Call it before every write of such a change: it throws while the floral home is on, or was switched since. */
export const assertHomeEditable = (epoch = floralHomeEpoch()): void => {
  if (isIosFloralHome() || epoch !== floralHomeEpoch()) throw new Error('花间来信是固定主题，本次首页修改已取消')
}

/** False on another platform. When the storage refuses, it throws and nothing has changed. */
const setterFor =
  (platform: PlatformName) =>
  (active: boolean): boolean => {
    if (phone().platform !== platform) return false
    if (active) localStorage.setItem(floralHomeKey(), 'floral')
    else localStorage.removeItem(floralHomeKey())
    phone().events.emit(FLORAL_HOME_CHANGED, { active, epoch: ++switches })
    return true
  }

export const setIosFloralHome = setterFor('ios')
export const setAndroidFloralHome = setterFor('android')
