import { listOf, recordOf, textOf } from '#src/runtime/basics/value-rules'

export type MinimaxVoiceType = 'system' | 'cloning' | 'generation'

export interface MinimaxVoice {
  id: string
  type: MinimaxVoiceType
  name: string
  description: string
}

export const MINIMAX_PREVIEW_LINE = '这么晚还不睡，是在等我吗？过来一点，告诉我今天发生了什么。'

const firstText = (...values: unknown[]): string => textOf(values.find(Boolean)).trim()

/** An entry is a bare id, or an object whose field names differ between versions of the service. */
const normalizeMinimaxVoice = (entry: unknown, type: MinimaxVoiceType, position: number): MinimaxVoice | null => {
  const voice = typeof entry === 'string' ? { id: entry } : recordOf(entry)
  const id = firstText(voice.voice_id, voice.voiceId, voice.id)
  if (!id) return null
  const description = Array.isArray(voice.description)
    ? voice.description.filter(Boolean).join(' · ').trim()
    : firstText(voice.description, voice.voice_description)
  return {
    id,
    type,
    description,
    name: firstText(voice.voice_name, voice.voiceName, voice.name) || `音色 ${position + 1}`,
  }
}

/** All voices of an account: the service's own, then the cloned and the designed ones. */
export const minimaxVoicesIn = (answer: unknown): MinimaxVoice[] => {
  const { systemVoices, clonedVoices, designedVoices } = recordOf(answer)
  const read = (list: unknown, type: MinimaxVoiceType) =>
    listOf(list).flatMap((entry, position) => normalizeMinimaxVoice(entry, type, position) ?? [])
  return [...read(systemVoices, 'system'), ...read(clonedVoices, 'cloning'), ...read(designedVoices, 'generation')]
}

export const matchesSearch = ({ name, id, description }: MinimaxVoice, search: string): boolean =>
  [name, id, description].join('\n').toLowerCase().includes(search.trim().toLowerCase())

const LARGEST_RECORDING = 20 * 1024 * 1024

/** Why a voice cannot be cloned like this; empty when it can. */
export const cloneProblem = (recording: { size: number } | undefined, voiceId: string, consents: boolean): string => {
  if (!recording) return '请先选择 MP3、M4A 或 WAV 音频。'
  if (recording.size > LARGEST_RECORDING) return '音频不能超过 20MB。'
  if (!/^[a-z][\w-]{6,254}[a-z\d]$/i.test(voiceId))
    return 'Voice ID 需为 8–256 位，以英文字母开头，只含字母、数字、-、_。'
  return consents ? '' : '请先确认声音属于你本人，或已获得明确授权。'
}
