/*
 * Turns reply chunks into sentences and speaks them strictly one at a time. Each chunk first loses
 * its asides and translations where the options ask for that, then joins the unfinished buffer.
 * Whole sentences go to a list, which is drained whenever no sentence is being waited for.
 * Finishing adds what is left over, and idle is reported after the last sentence has ended or on
 * cancel.
 */
import { afterOwnName } from '#src/agent/reply/own-name-rules'
import {
  beforeMarker,
  createEnglishCut,
  createParenStripper,
  cutSentences,
  speechTextFor,
} from '../../speech/speech-text-rules'
import type { DialogueLanguage, SpeechQueue, SpeechQueueOptions } from '../../types'

export interface SentenceSpeaker {
  language(): DialogueLanguage
  /** Calls `done` later; the answer ends the waiting. */
  speak(text: string, done: (error?: Error) => void): () => void
  stop(): void
  log(line: string): void
  onIdle(): void
  onError(error: Error): void
}

/** Cuts a streamed reply into sentences and has them spoken one after another. */
export const createSentenceQueue = (speaker: SentenceSpeaker, options: SpeechQueueOptions): SpeechQueue => {
  const asides = options.dialogueOnly ? createParenStripper() : null
  const englishCut = options.englishOnly ? createEnglishCut({ mayGoOn: true }) : null
  let state: 'open' | 'finished' | 'idle' = 'open'
  let buffer = ''
  const sentences: string[] = []
  // Also tells whether a sentence is under way: while it is set, no other one is started.
  let stopWaiting: (() => void) | null = null
  let hasSpoken = false
  let inTranslation = false

  const untilTranslation = (text: string) => (englishCut ? englishCut.pass(text) : text)

  const becomeIdle = () => {
    state = 'idle'
    speaker.log('[voice] onIdle：队列与缓冲已清空 → 切聆听')
    speaker.onIdle()
  }

  const spokenTextOf = (written: string): string => {
    if (inTranslation) return ''
    const sentence = hasSpoken || !options.name ? written : afterOwnName(written, options.name)
    const language = speaker.language()
    const before = language === 'zh' ? null : beforeMarker(sentence)
    // A marker with nothing before it at the start of a reply begins no translation, or the whole
    // reply would stay silent. In 'Hi 中文：你好。' the part before is 'Hi ', so 'Hi' is spoken and all
    // later sentences are dropped.
    inTranslation = before !== null && (hasSpoken || before.trim() !== '')
    return speechTextFor(inTranslation ? before! : sentence, language)
  }

  const sentenceEnded = (error?: Error) => {
    stopWaiting?.()
    stopWaiting = null
    if (error) speaker.onError(error)
    speakNext()
  }

  const speakNext = () => {
    while (!stopWaiting && sentences.length) {
      const text = spokenTextOf(sentences.shift()!)
      if (!text) continue
      hasSpoken = true
      options.onSentence?.(text)
      // If `done` were called before `speak` returned, this assignment would come after it and the
      // queue would wait for ever.
      stopWaiting = speaker.speak(text, sentenceEnded)
    }
    if (!stopWaiting && state === 'finished') becomeIdle()
  }

  return {
    push(chunk) {
      if (state !== 'open') return
      const cut = cutSentences(buffer + untilTranslation(asides ? asides.pass(chunk) : chunk))
      sentences.push(...cut.sentences)
      buffer = cut.rest
      speakNext()
    },
    finish() {
      if (state !== 'open') return
      // Text held back by the aside filter still passes the English cut before that cut gives up
      // its own rest, which keeps the words in order.
      const last = buffer + untilTranslation(asides?.rest() ?? '') + (englishCut?.rest() ?? '')
      speaker.log(`[voice] finish：队列剩 ${sentences.length} 句，缓冲补入 ${last.trim().length} 字`)
      sentences.push(last)
      state = 'finished'
      speakNext()
    },
    cancel() {
      if (state === 'idle') return
      // The list is emptied before anything is stopped, so that a late end finds no next sentence
      // to start.
      sentences.length = 0
      stopWaiting?.()
      speaker.stop()
      becomeIdle()
    },
  }
}
