interface Layer {
  stepBack(): void
  isInSight(): boolean
  /** The last one before it came. */
  click?: MouseEvent
}

/** What lies above the home or the chat, the topmost last. */
const layers: Layer[] = []

const DOUBLE_CLICK_MS = 500
const DOUBLE_TAP_PX = 30

const isSecondClick = (event: MouseEvent, first: MouseEvent): boolean => {
  if (event.timeStamp - first.timeStamp > DOUBLE_CLICK_MS) return false
  if ((event as PointerEvent).pointerType === 'mouse') return event.detail > 1
  // Phones do not count taps.
  return Math.hypot(event.clientX - first.clientX, event.clientY - first.clientY) < DOUBLE_TAP_PX
}

let lastClick: MouseEvent | undefined

/** Some people click twice on everything. The second click would close what the first has opened, or answer it. */
export const ignoreSecondClick = (event: MouseEvent): void => {
  // Keys and scripts click nowhere.
  if (!event.detail) return
  const first = lastClick
  // What only unfolds is no layer.
  const hasOpened =
    layers.some(({ click }) => click === first) || (event.target as Element).closest('button[aria-expanded]')
  if (first && hasOpened && isSecondClick(event, first)) {
    event.preventDefault()
    event.stopPropagation()
  } else lastClick = event
}

/**
 * Until the answer is called, back buttons, Escape and the edge swipe run `stepBack`, unless
 * something newer lies above it. Overlays do this by themselves; a menu or a panel that is none calls it.
 * What belongs to a page that the person may leave says when it is in sight.
 */
export const layOnTop = (stepBack: () => void, isInSight = () => true): (() => void) => {
  const layer = { stepBack, isInSight, click: lastClick }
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
