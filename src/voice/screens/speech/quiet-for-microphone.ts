import { interruptSound } from '#src/ui/one-sound'
import { speechOutput } from './page-speech'
import { stopReadingAloud } from './read-aloud'

/** Until the answer is called, the microphone hears nothing of the app. Import this file from late screens only. */
export const quietForMicrophone = (): (() => void) => {
  const endQuiet = interruptSound()
  // Of a reply that is still being written, nothing more is read either.
  stopReadingAloud()
  speechOutput().stopSpeaking()
  return endQuiet
}
