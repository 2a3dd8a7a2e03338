import { phone } from '#src/ui/phone'
import type { CloudSource } from '../../types'
import { pushVoiceIds, roleVoice, speechSettings } from './speech-settings'

/** The voice of a speech service that this role has and that can speak now. */
const cloudVoiceOf = (roleId?: string): { source: CloudSource; voiceId: string } | null => {
  const { source: own, elevenVoiceId, minimaxVoiceId } = roleVoice(roleId)
  const source = own || (roleId ? 'system' : speechSettings.ttsSource)
  if (source === 'minimax' && speechSettings.minimaxConfigured && minimaxVoiceId) {
    return { source, voiceId: minimaxVoiceId }
  }
  if (source === 'elevenlabs' && speechSettings.elevenLabsConfigured && elevenVoiceId) {
    return { source, voiceId: elevenVoiceId }
  }
  return null
}

/** A role without a voice of its own borrows the active role's. */
const voiceFor = (roleId?: string) => cloudVoiceOf(roleId) ?? cloudVoiceOf()

/** Through which service the active role can send voice messages. */
export const voiceMessageSource = (): CloudSource | '' => cloudVoiceOf()?.source ?? ''

export const voiceMessageController = {
  isReady: (roleId?: string): boolean => voiceFor(roleId) !== null,
  async create(text: string, roleId?: string) {
    const voice = voiceFor(roleId)
    if (!voice) throw new Error('请先在声音设置里选择并保存 MiniMax 或 ElevenLabs')
    await pushVoiceIds()
    // The voice goes along and is never saved: the plugin's own stays the active role's.
    const spoken = { text, voiceId: voice.voiceId, rate: speechSettings.ttsRate }
    const { VemoVoice } = phone().plugins
    return voice.source === 'minimax'
      ? VemoVoice.generateMinimaxVoiceMessage(spoken)
      : VemoVoice.generateElevenLabsVoiceMessage(spoken)
  },
}
