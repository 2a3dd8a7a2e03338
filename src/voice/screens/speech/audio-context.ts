declare const webkitAudioContext: typeof AudioContext | undefined

let shared: AudioContext | null = null

const audioContextClass = (): typeof AudioContext | undefined => {
  if (typeof AudioContext !== 'undefined') return AudioContext
  return typeof webkitAudioContext === 'undefined' ? undefined : webkitAudioContext
}

/** Null where the web view has none. It may sound only after it was asked for inside a tap. */
export const sharedAudioContext = (): AudioContext | null => {
  const Context = audioContextClass()
  if (!Context) return null
  if (!shared || shared.state === 'closed') shared = new Context()
  shared.resume().catch(() => {})
  return shared
}
