let latest: HTMLMediaElement | undefined

/** Pauses the song or voice clip that plays, whichever screen it belongs to. */
export const pauseSound = (): void => latest?.pause()

/** One sound at a time: the `play` listener of every audio element. */
export const playAlone = ({ currentTarget }: Event): void => {
  if (latest !== currentTarget) pauseSound()
  latest = currentTarget as HTMLMediaElement
}
