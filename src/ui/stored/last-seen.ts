import { phone } from '../phone'
import { localStore, storeIfRoom } from './local-store'

const KEY = 'vemo_last_seen'

/** When the user was last in the app, or in a call; 0 for never. */
export const readLastSeen = (): number => Number(localStore.getItem(KEY)) || 0

export const markSeen = (): void => storeIfRoom(KEY, String(phone().clock.now()))
