/*
 * Reads one reply aloud while it is being written. Other sound is interrupted at the first text
 * that is not empty and resumes when the queue is idle; finishing speaks only what the stream has
 * not brought yet.
 */
import { agent } from '#src/ui/agent'
import { interruptSound } from '#src/ui/one-sound'
import { unstreamedTail } from '../../speech/speech-text-rules'
import { speechOutput } from './page-speech'
import { dialogueLanguage } from './speech-settings'

export const createReplyReader = () => {
  const language = dialogueLanguage()
  let resumeSound: (() => void) | undefined
  const onIdle = () => {
    resumeSound?.()
    // Not cleared, or a text pushed after idle would interrupt the sound again with no further
    // idle to resume it.
    resumeSound = () => {}
  }
  const queue = speechOutput().createSpeechQueue(true, onIdle, undefined, {
    language,
    name: agent().getSettings().character.name.trim(),
    englishOnly: language === 'en',
  })
  let streamed = ''
  const speak = (text: string) => {
    if (text) resumeSound ??= interruptSound()
    queue.push(text)
  }
  return {
    push(delta: string) {
      streamed += delta
      speak(delta)
    },
    finish(reply: string) {
      speak(unstreamedTail(streamed, reply))
      queue.finish()
    },
    cancel: queue.cancel,
  }
}
