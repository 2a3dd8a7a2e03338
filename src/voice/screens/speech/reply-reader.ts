import { unstreamedTail } from '../../speech/speech-text-rules'
import { speechOutput } from './page-speech'
import { dialogueLanguage } from './speech-settings'

export const createReplyReader = () => {
  const language = dialogueLanguage()
  const queue = speechOutput().createSpeechQueue(true, undefined, undefined, {
    language,
    englishOnly: language === 'en',
  })
  let streamed = ''
  return {
    push(delta: string) {
      streamed += delta
      queue.push(delta)
    },
    finish(reply: string) {
      queue.push(unstreamedTail(streamed, reply))
      queue.finish()
    },
    cancel: queue.cancel,
  }
}
