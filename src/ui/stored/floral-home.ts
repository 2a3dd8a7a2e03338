import { phone } from '../phone'
import { localStore } from './local-store'

/** The fixed paper home of the phone apps is on. It dresses the chat as well. */
export const isFloralHomeOn = (): boolean => {
  const { platform } = phone()
  return platform !== 'web' && localStore.getItem(`vemo_${platform}_fixed_home_v1`) === 'floral'
}
