import { sharedAudioContext } from '../speech/audio-context'

const TONES_HZ = [587.33, 783.99]

/** Where the web view makes no sound, the call rings silently. */
export const ringOnce = (): void => {
  try {
    const context = sharedAudioContext()
    if (!context) return
    const at = context.currentTime
    for (const hz of TONES_HZ) {
      const tone = context.createOscillator()
      const volume = context.createGain()
      tone.frequency.value = hz
      volume.gain.setValueAtTime(0.0001, at)
      volume.gain.exponentialRampToValueAtTime(0.14, at + 0.02)
      volume.gain.exponentialRampToValueAtTime(0.0001, at + 0.34)
      tone.connect(volume)
      volume.connect(context.destination)
      tone.start(at)
      tone.stop(at + 0.36)
    }
  } catch (error) {
    console.warn('[call] 铃声播放失败', error)
  }
}
