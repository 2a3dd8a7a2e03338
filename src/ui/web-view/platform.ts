import { phone } from '../phone'

export const isAndroid = (): boolean => phone().platform === 'android'

export const isIos = (): boolean => phone().platform === 'ios'

/** One of the phone apps, not the page in a browser. */
export const isNativeApp = (): boolean => isAndroid() || isIos()
