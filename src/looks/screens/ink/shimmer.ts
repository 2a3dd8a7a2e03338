import { localStore } from '#src/ui/stored/local-store'

const SHIMMER = 'vemo_ios_scroll_shimmer_v1'

/** Words in the chat take their ink from the picture under them; else they keep the theme's, on paper. */
export const isShimmerOn = (): boolean => localStore.getItem(SHIMMER) !== '0'

/** False when the storage is full. */
export const saveShimmerOn = (on: boolean): boolean => {
  try {
    localStore.setItem(SHIMMER, on ? '1' : '0')
    return true
  } catch {
    return false
  }
}
