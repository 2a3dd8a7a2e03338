import { Capacitor } from '@capacitor/core'

export const isAndroid = (): boolean => Capacitor.getPlatform() === 'android'

export const isIos = (): boolean => Capacitor.getPlatform() === 'ios'

/** One of the phone apps, not the page in a browser. */
export const isNativeApp = (): boolean => isAndroid() || isIos()
