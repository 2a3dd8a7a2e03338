import { splitFences } from './markdown-rules'

/** What one bubble says: some sentences, or a whole fenced block. */
export interface BubblePiece {
  text: string
  code?: boolean
}

/** Enders that open a line belong to its first sentence. */
const SENTENCE = /^[。！？!?~…；;]*[^。！？!?~…；;]+[。！？!?~…；;]*|[^。！？!?~…；;]+[。！？!?~…；;]*/g
const SHORT = 4
/** 12, 7 and 30 in lines of their own are not 12730. */
const KEEPS_ITS_LINE = /[\da-z]|^[-*•]/i

/** Every sentence for itself; `joinShort` puts the very short ones to the sentence before. */
export const splitSentenceBubbles = (text: string, { joinShort = true } = {}): BubblePiece[] => {
  const pieces: BubblePiece[] = []
  const add = (sentence: string, beginsLine: boolean) => {
    const last = pieces[pieces.length - 1]
    if (!sentence) return
    if (joinShort && sentence.length < SHORT && last && !last.code)
      last.text += (beginsLine && KEEPS_ITS_LINE.test(sentence) ? '\n' : '') + sentence
    else pieces.push({ text: sentence })
  }
  for (const part of splitFences(text)) {
    if (part.fenced) pieces.push({ text: part.text, code: true })
    else
      for (const line of part.text.split(/\n+/)) {
        const words = line.trim()
        for (const [at, sentence] of (words.match(SENTENCE) ?? [words]).entries()) add(sentence.trim(), at === 0)
      }
  }
  return pieces
}
