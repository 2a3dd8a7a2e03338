/*
 * Puts the phone's plugin and the web view's speechSynthesis behind one interface. A sentence of a
 * queue reports its end through `done`, and the function it returns only ends the waiting; the
 * sound itself is ended by `stop`. Where an end may get lost, timers and questions about the state
 * stand in for it. A text spoken alone has no such timers.
 */
import type { Phone } from '#src/platform/phone'
import { speechLang } from '../../speech/speech-text-rules'
import type { DialogueLanguage, SpeechSource } from '../../types'
import { voiceLog } from '../voice-log'

export interface Utterance {
  text: string
  language: DialogueLanguage
  source: SpeechSource
  rate: number
  voiceName: string
}

export interface SpeechEngine {
  /** Speaks one sentence of many and calls `done` later. The answer ends the waiting, with all its timers. */
  speakSentence(utterance: Utterance, done: (error?: Error) => void): () => void
  speakAlone(utterance: Utterance): Promise<void>
  stop(): Promise<void>
}

const SPEAKERS = { system: 'speak', elevenlabs: 'speakElevenLabs', minimax: 'speakMinimax' } as const

/**
 * Allows 320 ms for each character at rate 1, plus 14 s, and at least 16 s. A sentence of 100
 * characters at rate 2 gets 16 s + 14 s = 30 s; one of 2 characters would get 14.64 s and so gets
 * 16 s. A rate of 0 counts as 1.
 */
const minimaxWatchdogMs = ({ text, rate }: Pick<Utterance, 'text' | 'rate'>): number =>
  Math.max(16_000, Math.round((text.length * 320) / (rate || 1)) + 14_000)

export const createPluginEngine = (phone: Phone): SpeechEngine => {
  const { VemoVoice } = phone.plugins
  const speak = ({ source, text, rate }: Utterance) => VemoVoice[SPEAKERS[source]]({ text, rate })

  // A question that fails counts as silence, so that the queue goes on instead of hanging.
  const isStillSpeaking = async ({ text }: Utterance): Promise<boolean> => {
    try {
      const { speaking, synthesizing } = await VemoVoice.isVoiceSpeaking()
      voiceLog(phone, `[voice] 看门狗探测：speaking=${speaking} synthesizing=${synthesizing} 本句${text.length}字`)
      if (speaking || synthesizing) return true
      voiceLog(phone, '[voice] 看门狗确认无播放、无合成 → 放行下一句')
    } catch {
      voiceLog(phone, '[voice] 看门狗探测失败，兜底放行')
    }
    return false
  }

  return {
    speakSentence(utterance, done) {
      let waiting = true
      let cancelWatchdog = () => {}
      // Does not clear `waiting` itself: the receiver of `done` has to call the returned function,
      // which keeps a second end from being reported.
      const end = (error?: Error) => waiting && done(error)
      // The iPhone's player does not always report the end of a MiniMax sentence.
      const watch = (ms: number) => {
        cancelWatchdog = phone.clock.after(ms, async () => {
          if (!(await isStillSpeaking(utterance))) end()
          else if (waiting) watch(5000)
        })
      }
      if (utterance.source === 'minimax') {
        const ms = minimaxWatchdogMs(utterance)
        voiceLog(
          phone,
          `[voice] MiniMax 朗读开始，本句${utterance.text.length}字，估算看门狗 ${Math.round(ms / 1000)}s`,
        )
        if (phone.platform === 'ios') watch(ms)
      }
      // The plugin's answer is dropped on success, since `end` would take it for an error. A
      // rejection is passed on.
      speak(utterance).then(() => end(), end)
      return () => {
        waiting = false
        cancelWatchdog()
      }
    },
    speakAlone: speak,
    stop: () => VemoVoice.stopSpeaking().catch(() => {}),
  }
}

/** Null where the web view cannot speak. */
export const createWebEngine = (phone: Phone, onStart: () => void): SpeechEngine | null => {
  if (typeof speechSynthesis === 'undefined') return null

  const speak = ({ text, language, rate, voiceName }: Utterance): SpeechSynthesisUtterance => {
    const spoken = new SpeechSynthesisUtterance(text)
    const voices = speechSynthesis.getVoices()
    // The chosen name wins, then the first voice of the language, where 'auto' looks for a Chinese
    // one. With no match the web view decides by `lang`.
    const voice =
      voices.find(({ name }) => name === voiceName) ??
      voices.find(({ lang }) => lang.toLowerCase().startsWith(language === 'en' ? 'en' : 'zh'))
    spoken.lang = speechLang(language)
    spoken.rate = rate
    if (voice) spoken.voice = voice
    spoken.onstart = onStart
    speechSynthesis.speak(spoken)
    return spoken
  }

  return {
    // Web views lose the end event now and then, or never start: so the engine is also asked, and timed.
    speakSentence(utterance, done) {
      const spoken = speak(utterance)
      let cancelPoll = () => {}
      const endBecause = (reason: string) => {
        voiceLog(phone, `[voice] ${reason}`)
        done()
      }
      // Quiet counts as the end only after the engine was seen busy, so a slow start is not
      // mistaken for one. Busy at 250 ms and quiet at 500 ms ends the sentence.
      const poll = (wasBusy: boolean) => {
        cancelPoll = phone.clock.after(250, () => {
          const isBusy = speechSynthesis.speaking || speechSynthesis.pending
          if (wasBusy && !isBusy) endBecause('合成器状态确认朗读结束')
          else poll(isBusy)
        })
      }
      poll(false)
      // Covers an engine that never gets busy: 20 characters get 6 s + 4 s = 10 s, and 2
      // characters get the least, 8 s.
      const cancelLimit = phone.clock.after(Math.max(8000, utterance.text.length * 300 + 4000), () =>
        endBecause('朗读引擎未启动或未报告结束，按估算时长收尾'),
      )
      // A failed sentence ends like a spoken one here, so the queue hears of no error.
      spoken.onend = spoken.onerror = () => done()
      return () => {
        spoken.onend = spoken.onerror = null
        cancelPoll()
        cancelLimit()
      }
    },
    speakAlone: async (utterance) => void speak(utterance),
    stop: async () => speechSynthesis.cancel(),
  }
}
