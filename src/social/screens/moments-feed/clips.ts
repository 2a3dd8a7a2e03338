/*
 * Plays the voices of moments and comments, at most one at a time. `playing` is the whole state; a
 * click replaces or clears it, and the events of the audio element clear it when the sound ends.
 */
import { playAlone, stopSound } from '#src/ui/one-sound'
import { showToast } from '#src/ui/overlays/toast'

/** One voice at a time, known by the id of its moment or comment. */
export const createClips = (draw: () => void) => {
  let playing: { id: string; audio: HTMLAudioElement } | undefined

  const stop = () => {
    playing?.audio.pause()
    playing = undefined
  }

  return {
    stop,
    playingId: () => playing?.id,

    playMomentVoice(id: string, dataUrl: string) {
      // Must be read before `stop` clears `playing`. A second tap on the same clip then only stops
      // it.
      const wasPlaying = playing?.id === id
      stop()
      if (!wasPlaying) {
        const audio = new Audio(dataUrl)
        const end = (failed: boolean) => () => {
          stopSound(audio)
          // Events of a clip that was stopped or replaced arrive late and must not end the new
          // one. It also keeps a failure reported by both `onerror` and `play` down to one toast.
          if (playing?.audio !== audio) return
          playing = undefined
          if (failed) showToast('这条语音暂时播放不了')
          draw()
        }
        playing = { id, audio }
        audio.onplay = playAlone
        // A pause from elsewhere counts as the end, so the next tap starts from the beginning.
        audio.onpause = audio.onended = end(false)
        audio.onerror = end(true)
        audio.play().catch(end(true))
      }
      draw()
    },
  }
}

export type Clips = ReturnType<typeof createClips>
