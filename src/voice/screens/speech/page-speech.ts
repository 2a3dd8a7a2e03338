import { phone } from '#src/ui/phone'
import type { SpeechInput, SpeechOutput } from '../../types'
import { createSpeechInput } from '../recognition/speech-input'
import { createSpeechOutput } from '../speaker/speech-output'
import { dialogueLanguage, pushVoiceIds, roleVoice, speechSettings } from './speech-settings'

let output: SpeechOutput | undefined
let input: SpeechInput | undefined

/** The page's one voice. Import this file from late screens only. */
export const speechOutput = (): SpeechOutput =>
  (output ??= createSpeechOutput(phone(), { settings: speechSettings, dialogueLanguage, roleVoice, pushVoiceIds }))

/** The page's one ear. */
export const speechInput = (): SpeechInput => (input ??= createSpeechInput(phone(), dialogueLanguage))
