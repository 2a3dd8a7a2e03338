import { userIsOnThePhone } from '#src/ui/talk-state'

/** Nobody touches the screen in a call; but a phone that locks itself closes the microphone. */
export const createScreenLight = () => {
  let lock: Promise<WakeLockSentinel> | undefined

  const release = (): void => {
    lock?.then((held) => held.release()).catch(() => {})
    lock = undefined
  }

  /** What is refused is asked for again: a web view may allow it only after a touch. */
  const draw = (): void => {
    if (document.hidden || !userIsOnThePhone()) release()
    else if (!lock) {
      lock = navigator.wakeLock?.request('screen')
      lock?.catch(release)
    }
  }

  document.addEventListener('visibilitychange', draw)
  return { draw }
}
