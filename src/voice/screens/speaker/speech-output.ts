/*
 * Gives the app one voice, shared by queues for streamed replies and by single texts. The engine
 * is chosen once, the plugin where the phone has it and otherwise the web view, while rate, source
 * and language are read when they are needed. Whoever wants to speak takes the voice first, which
 * cancels the current queue and outdates any single text that has not begun.
 */
import { EMPTY_REPLY } from '#src/agent/types'
import type { Phone } from '#src/platform/phone'
import { speechTextFor } from '../../speech/speech-text-rules'
import type { DialogueLanguage, RoleVoice, SpeechOutput, SpeechQueue, SpeechSource } from '../../types'
import { SERVICE_NAMES } from '../../types'
import { voiceLog } from '../voice-log'
import { openRealtimeTts } from './realtime-speech'
import { createSentenceQueue } from './sentence-queue'
import { createPluginEngine, createWebEngine } from './speech-engines'

/** All of it is asked at the moment of use. */
export interface Voice {
  settings: { ttsEnabled: boolean; ttsSource: SpeechSource; ttsRate: number; ttsVoiceName: string }
  dialogueLanguage(): DialogueLanguage
  roleVoice(): RoleVoice
  pushVoiceIds(): Promise<void>
}

/**
 * Speaks nothing but still tells idle, once, at finish or cancel, so callers need no special case
 * for silence.
 */
const silentQueue = (onIdle: () => void): SpeechQueue => {
  let isIdle = false
  const end = () => {
    if (isIdle) return
    isIdle = true
    onIdle()
  }
  return { push() {}, finish: end, cancel: end }
}

/** Needs no page where the phone has the plugin. */
export const createSpeechOutput = (phone: Phone, voice: Voice): SpeechOutput => {
  const { settings } = voice
  const hasPlugin = phone.hasPlugin('VemoVoice')
  const listeners = new Set<() => void>()
  const tellAudible = () => {
    // Goes through a copy, so a listener may remove itself or add another while it is called.
    for (const listener of [...listeners]) listener()
  }
  const engine = hasPlugin ? createPluginEngine(phone) : createWebEngine(phone, tellAudible)
  if (hasPlugin) phone.plugins.VemoVoice.addListener('voicePlaybackStarted', tellAudible).catch(() => {})

  let speaking: SpeechQueue | null = null
  /** Raised by whatever takes the voice, so that a text which still waits for the plugin stays unspoken. */
  let turn = 0
  // The cancelled queue tells its idle in here, before the next one is made.
  const takeVoice = (): number => {
    speaking?.cancel()
    speaking = null
    return ++turn
  }

  const utteranceOf = (text: string, language: DialogueLanguage, source: SpeechSource) => ({
    text,
    language,
    source,
    rate: settings.ttsRate,
    voiceName: settings.ttsVoiceName,
  })

  return {
    createSpeechQueue(enabled, onIdle = () => {}, onError = () => {}, options = {}) {
      // Without the plugin only the system voice can speak, so any other source gets the silent
      // queue.
      if (!enabled || !engine || (!hasPlugin && settings.ttsSource !== 'system')) return silentQueue(onIdle)
      takeVoice()
      const language = () => options.language ?? voice.dialogueLanguage()
      const isRealtime = options.realtime && settings.ttsSource === 'elevenlabs'
      if (!isRealtime) void engine.stop()
      const queue = isRealtime
        ? openRealtimeTts({
            plugin: phone.plugins.VemoVoice,
            language: language(),
            englishOnly: options.englishOnly,
            rate: settings.ttsRate,
            onAudible: tellAudible,
            onIdle,
            onError,
          })
        : createSentenceQueue(
            {
              language,
              speak: (text, done) => engine.speakSentence(utteranceOf(text, language(), settings.ttsSource), done),
              stop: engine.stop,
              log: (line) => voiceLog(phone, line),
              onIdle,
              onError,
            },
            options,
          )
      speaking = queue
      // Only a chunk that is exactly the empty reply is held back; the queue does not look for it
      // inside longer text.
      return { ...queue, push: (chunk) => chunk !== EMPTY_REPLY && queue.push(chunk) }
    },

    async speakText(written, force = false, given = null, manner) {
      if (!force && !settings.ttsEnabled) return
      const language = voice.dialogueLanguage()
      // The caller's choice goes first, then the role's, then the general setting.
      const source = given ?? (voice.roleVoice().source || settings.ttsSource)
      if (source !== 'system' && !hasPlugin) throw new Error(`${SERVICE_NAMES[source]} 朗读目前只在手机 App 中可用`)
      const utterance = { ...utteranceOf(speechTextFor(written, language), language, source), ...manner }
      // Leaves before the voice is taken, so a text with nothing to say does not interrupt what is
      // being spoken.
      if (!engine || !utterance.text || written === EMPTY_REPLY) return
      const mine = takeVoice()
      await engine.stop()
      if (source !== 'system') await voice.pushVoiceIds()
      // The waits above give others time to take the voice. A text that got turn 4 stays unspoken
      // once `stopSpeaking` has made it 5.
      if (mine === turn) await engine.speakAlone(utterance)
    },

    stopSpeaking() {
      takeVoice()
      void engine?.stop()
    },

    onAudible(listener) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
  }
}
