import { EMPTY_REPLY, type VoiceMessage } from '../types'

const spokenText = ({ transcript, chineseTranslation }: VoiceMessage): string => {
  const translation = (chineseTranslation ?? '').trim()
  return transcript.trim() + (translation && `\n中文：${translation}`)
}

/** What the model wrote beside its voice messages; empty when it wrote nothing, or only what it had said. */
export const voiceFollowupText = (voices: VoiceMessage[], reply: string): string => {
  const text = reply.trim()
  return text === EMPTY_REPLY || voices.some((voice) => spokenText(voice) === text) ? '' : text
}

/** The whole reply as text: what was said, then what was written. */
export const voiceReplyText = (voices: VoiceMessage[], followup: string): string =>
  [...voices.map(spokenText), followup].filter(Boolean).join('\n\n')
