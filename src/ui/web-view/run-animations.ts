export type AnimationsEnd = 'finished' | 'timeout' | 'cancelled' | 'reduced' | 'unavailable'

type Move = [element: Element, keyframes: Keyframe[] | PropertyIndexedKeyframes, options: KeyframeAnimationOptions]

/** Old web views know no `finished`. A cancelled animation is over, too. */
const whenOver = (animation: Animation): Promise<unknown> =>
  animation.finished
    ? animation.finished.catch(() => {})
    : new Promise((resolve) => {
        animation.onfinish = animation.oncancel = resolve
      })

/**
 * Runs short animations together and always comes to an end, so that no caller waits for ever.
 * At the end none of their styles stay: the caller sets the end state itself.
 */
export const runAnimations = (
  moves: Move[],
  { reduced = false, timeout = 800 } = {},
): { finished: Promise<AnimationsEnd>; cancel(): void } => {
  if (reduced) return { finished: Promise.resolve('reduced'), cancel: () => {} }
  const running: Animation[] = []
  let settle!: (end: AnimationsEnd) => void
  const settled = new Promise<AnimationsEnd>((resolve) => {
    settle = resolve
  })
  const late = setTimeout(() => settle('timeout'), timeout)
  const finished = settled.then((end) => {
    clearTimeout(late)
    for (const animation of running) animation.cancel()
    return end
  })
  try {
    const over = moves.map(([element, keyframes, options]) => {
      const animation = element.animate(keyframes, options)
      running.push(animation)
      return whenOver(animation)
    })
    Promise.all(over).then(() => settle('finished'))
  } catch {
    settle('unavailable')
  }
  return { finished, cancel: () => settle('cancelled') }
}
