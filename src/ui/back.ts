/** What lies above the home or the chat, the topmost last. Each is the way to take it one step back. */
const layers: (() => void)[] = []

/**
 * Until the answer is called, Android's back button, Escape and the edge swipe run `stepBack`, unless
 * something newer lies above it. Overlays do this by themselves; a menu or a panel that is none calls it.
 */
export const layOnTop = (stepBack: () => void): (() => void) => {
  const layer = () => stepBack()
  layers.push(layer)
  return () => {
    if (layers.includes(layer)) layers.splice(layers.indexOf(layer), 1)
  }
}

export const somethingLiesOnTop = (): boolean => layers.length > 0

/** False when nothing lies on top. */
export const stepBackOnTop = (): boolean => {
  const top = layers[layers.length - 1]
  top?.()
  return top !== undefined
}
