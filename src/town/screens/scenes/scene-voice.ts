/*
 * Turns scene lines into speech and plays them one at a time. `enqueue` hangs each line on a
 * promise chain; `say` has its sound made by the voice plugin, then waits for `play` to end.
 * `stop` raises `generation` and starts a new chain, so lines waiting in the old one find
 * themselves outdated and end quietly. Progress and failures go out through `tell`.
 */
import { findRole } from '#src/ui/agent'
import { playAlone, stopSound } from '#src/ui/one-sound'
import { phone } from '#src/ui/phone'
import { userIsOnThePhone } from '#src/ui/talk-state'
import type { SceneMessage } from '../../types'

const SPOKEN_LENGTH = 500
const MAKING_MS = 60_000
const PLAYING_MS = 120_000

/**
 * Ends the waiting, not the work: a late result is ignored, but whatever `work` began runs on.
 */
const inTime = async <Result>(work: Promise<Result>, ms: number, late: string): Promise<Result> => {
  let timer: ReturnType<typeof setTimeout> | undefined
  const limit = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error(late)), ms)
  })
  return Promise.race([work, limit]).finally(() => clearTimeout(timer))
}

/** Nothing for a role without a voice of its own. */
const speechOf = (roleId: string, text: string) => {
  const { source, minimaxVoiceId, elevenVoiceId } = findRole(roleId)?.character.voice ?? {}
  const { VemoVoice } = phone().plugins
  const spoken = { text: text.slice(0, SPOKEN_LENGTH), rate: 1 }
  if (source === 'minimax' && minimaxVoiceId) {
    return () => VemoVoice.generateMinimaxVoiceMessage({ ...spoken, voiceId: minimaxVoiceId })
  }
  if (source === 'elevenlabs' && elevenVoiceId) {
    return () => VemoVoice.generateElevenLabsVoiceMessage({ ...spoken, voiceId: elevenVoiceId })
  }
  return undefined
}

/**
 * Reads a scene aloud, line after line, each in its speaker's own voice. It gives way to a call and to any other
 * sound: `interrupted` then hears why, if there is more to say than that.
 */
export const createSceneVoice = (tell: (status: string) => void, interrupted: (reason: string) => void) => {
  /** Whatever began before the last stop ends without a sound or a word. */
  let generation = 0
  let queued = new Set<string>()
  let queue = Promise.resolve()
  let player: HTMLAudioElement | undefined

  const stop = () => {
    generation += 1
    queued = new Set()
    queue = Promise.resolve()
    const stopped = player
    // Emptied before the sound is stopped, so that its pause event ends `play` quietly and is not
    // reported as an interruption.
    player = undefined
    if (stopped) stopSound(stopped)
    stopped?.removeAttribute('src')
    tell('')
  }

  const play = (url: string): Promise<void> =>
    new Promise((resolve, reject) => {
      const audio = new Audio(url)
      player = audio
      audio.onplay = playAlone
      audio.onended = () => resolve()
      audio.onerror = () => reject(new Error('声音播放失败'))
      // A sound that ends by itself also fires a pause, with `ended` set; only a pause before the
      // end counts as an interruption.
      audio.onpause = () => {
        if (player !== audio) resolve()
        else if (!audio.ended) interrupted('')
      }
      audio.play().catch(() => reject(new Error('请再点一次“轮流听”，允许播放声音')))
    })

  const say = async ({ speaker, name, content }: SceneMessage, own: number) => {
    const isCurrent = () => {
      if (own === generation && userIsOnThePhone()) interrupted('通话结束后再播放现场声音。')
      // Compared anew, since `interrupted` may have called `stop` and so raised `generation`.
      return own === generation
    }
    if (!isCurrent()) return
    const speech = speechOf(speaker, content)
    if (!speech) return tell(`${name}尚未配置独立音色，保留文字。`)
    try {
      tell(`正在准备${name}的声音…`)
      const { audioDataUrl } = await inTime(speech(), MAKING_MS, '语音生成超时')
      if (!isCurrent()) return
      if (!/^data:audio\//.test(audioDataUrl)) throw new Error('未收到可播放的声音')
      tell(`${name}正在说话…`)
      await inTime(play(audioDataUrl), PLAYING_MS, '声音播放超时')
      if (own === generation) tell('')
    } catch (error) {
      if (own !== generation) return
      const failed = player
      // Emptied before the pause for the same reason as in `stop`.
      player = undefined
      failed?.pause()
      tell(`${name}：${(error as Error).message || '声音播放失败'}`)
    }
  }

  return {
    stop,
    /** Lines that were given before are not said again. */
    enqueue(lines: readonly SceneMessage[]) {
      const own = generation
      for (const line of lines) {
        if (line.speaker === 'user' || queued.has(line.id)) continue
        queued.add(line.id)
        // `say` turns a failed sound into a status, so the next line still gets its turn.
        queue = queue.then(() => say(line, own))
      }
    },
  }
}
