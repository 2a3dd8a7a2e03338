interface Layer {
  stepBack(): void
  isInSight(): boolean
}

/** What lies above the home or the chat, the topmost last. */
const layers: Layer[] = []

/**
 * Until the answer is called, back buttons, Escape and the edge swipe run `stepBack`, unless
 * something newer lies above it. Overlays do this by themselves; a menu or a panel that is none calls it.
 * What belongs to a page that the person may leave says when it is in sight.
 */
export const layOnTop = (stepBack: () => void, isInSight = () => true): (() => void) => {
  const layer = { stepBack, isInSight }
  layers.push(layer)
  return () => {
    if (layers.includes(layer)) layers.splice(layers.indexOf(layer), 1)
  }
}

const topLayer = (): Layer | undefined => layers.filter(({ isInSight }) => isInSight()).pop()

export const somethingLiesOnTop = (): boolean => topLayer() !== undefined

/** False when nothing lies on top. */
export const stepBackOnTop = (): boolean => {
  const top = topLayer()
  top?.stepBack()
  return top !== undefined
}
