let latest: HTMLMediaElement | undefined
/** Goes on by itself when nobody needs the silence any more. */
let interrupted: HTMLMediaElement | undefined
let silences = 0

/** Pauses the song or voice clip that plays, whichever screen it belongs to. */
export const pauseSound = (): void => {
  interrupted = undefined
  latest?.pause()
}

/** This one ends here: it does not go on after a silence either. */
export const stopSound = (sound: HTMLMediaElement): void => {
  if (interrupted === sound) interrupted = undefined
  sound.pause()
}

/** One sound at a time: the `play` listener of every audio element. */
export const playAlone = ({ currentTarget }: Event): void => {
  const sound = currentTarget as HTMLMediaElement
  if (latest !== sound) pauseSound()
  // The event comes late: the sound may have been interrupted again.
  if (!sound.paused) interrupted = undefined
  latest = sound
}

/** The same until the answer is called, for a voice or an open microphone. */
export const interruptSound = (): (() => void) => {
  let isOver = false
  silences += 1
  if (latest && !latest.paused) {
    interrupted = latest
    latest.pause()
  }
  return () => {
    if (isOver) return
    isOver = true
    silences -= 1
    if (!silences) interrupted?.play().catch(() => {})
  }
}
