import { phone } from '#src/ui/phone'
import { MINIMAX_PREVIEW_LINE } from '../../speech/minimax-voice-rules'
import { entered, minimaxAccount } from './service-fields'

/** Speaks the fixed line as the voice settings stand now, saved or not. */
export const previewMinimaxVoice = (voiceId: string, usualModel: string): Promise<void> =>
  phone().plugins.VemoVoice.previewMinimaxVoice({
    ...minimaxAccount(),
    voiceId,
    modelId: entered('tts-minimax-model') || usualModel,
    text: MINIMAX_PREVIEW_LINE,
    rate: Number(entered('tts-rate')) || 1,
  })
