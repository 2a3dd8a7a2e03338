import { splitFences } from './markdown-rules'

/** What one bubble says: some sentences, or a whole fenced block. */
export interface BubblePiece {
  text: string
  code?: boolean
}

/** Enders that open a line belong to its first sentence; what closes behind a sentence belongs to it. */
const SENTENCE = /(?:^[。！？!?~…；;]+)?[^。！？!?~…；;]+[。！？!?~…；;”’」』）)】》〉\]'"*]*/g
const ENDED = /[。！？!?~…；;][”’」』）)】》〉\]'"]*$/
const SHORT = 4

/** A line as it is to be cut, sign for sign. */
const outline = (line: string): string =>
  line
    // A link, 3~5点 or a password is one word.
    .replace(/([^?!~;])[?!~;](?=[\w/])/g, '$1-')
    // **Bold words** stay whole.
    .replace(/\*\*([^*]*)(\*\*|\*?$)/g, (bold, words) => (ENDED.test(words) ? '。' : '-').padStart(bold.length, '-'))
    // Every second " or * closes; a point of a list does not open.
    .replace(/"([^"]*"?)/g, '“$1')
    .replace(/(?!^\* )\*([^*]*\*?)/g, '“$1')
    // “……嗯。” is one sentence.
    .replace(/[“‘「『（(【《〈[][。！？!?~…；;]+/g, (opening) => '“'.repeat(opening.length))

const sentencesOf = (line: string): string[] => {
  let end = 0
  return (outline(line).match(SENTENCE) ?? [line]).map(({ length }) => {
    end += length
    return line.slice(end - length, end)
  })
}

/** The last sentence of a text that still grows waits until it is long enough: it would leap from bubble to bubble. */
export const withoutOpening = (text: string): string => {
  const last = sentencesOf(text.slice(text.lastIndexOf('\n') + 1).trimStart()).pop()!
  const before = text.slice(0, text.length - last.length)
  return last.trim().length < SHORT && before.trim() ? before : text
}

/** Every sentence for itself; `joinShort` puts the very short ones to the sentence before, each line still a line. */
export const splitSentenceBubbles = (text: string, { joinShort = true } = {}): BubblePiece[] => {
  const pieces: BubblePiece[] = []
  const add = (sentence: string, beginsLine: boolean) => {
    const last = pieces[pieces.length - 1]
    if (!sentence) return
    if (joinShort && sentence.length < SHORT && last && !last.code) last.text += (beginsLine ? '\n' : '') + sentence
    else pieces.push({ text: sentence })
  }
  for (const part of splitFences(text)) {
    if (part.fenced) pieces.push({ text: part.text, code: true })
    else
      for (const line of part.text.split('\n'))
        for (const [at, sentence] of sentencesOf(line.trim()).entries()) add(sentence.trim(), at === 0)
  }
  return pieces
}
