import { spokenText } from '../model/silence-rules'
import type { VoiceMessage } from '../types'

const voiceText = ({ transcript, chineseTranslation }: VoiceMessage): string => {
  const translation = (chineseTranslation ?? '').trim()
  return transcript.trim() + (translation && `\n中文：${translation}`)
}

/** What the model wrote beside its voice messages; empty when it wrote nothing, or only what it had said. */
export const voiceFollowupText = (voices: VoiceMessage[], reply: string): string => {
  const text = spokenText(reply)
  return voices.some((voice) => voiceText(voice) === text) ? '' : text
}

/** The whole reply as text: what was said, then what was written. */
export const voiceReplyText = (voices: VoiceMessage[], followup: string): string =>
  [...voices.map(voiceText), followup].filter(Boolean).join('\n\n')
