/** Words in one face. */
export interface TextRun {
  text: string
  bold?: boolean
  code?: boolean
}

export interface CodeBlock {
  /** As it was written, without its fences. */
  source: string
  /** It is a web page and can be opened as one. */
  page: boolean
}

/** A text in the order in which it is read. */
export type MarkdownPart = { runs: TextRun[] } | { block: CodeBlock }

const FENCE = '```'
const PAGE_START = /^\s*<(?:!doctype|html|head|body|div|style|canvas|svg|main|section)/i

const codeBlock = (inside: string): CodeBlock => {
  const language = /^\w*/.exec(inside)![0]
  const source = inside.slice(language.length).replace(/^\n/, '')
  return { source, page: /^html?$/i.test(language) || PAGE_START.test(source) }
}

/** Cuts whole fenced blocks out of a text, fences included. A fence that never closes is text. */
export const splitFences = (text: string): { text: string; fenced: boolean }[] => {
  const parts: { text: string; fenced: boolean }[] = []
  let from = 0
  for (let open = text.indexOf(FENCE); open >= 0; open = text.indexOf(FENCE, from)) {
    const close = text.indexOf(FENCE, open + FENCE.length)
    if (close < 0) break
    if (open > from) parts.push({ text: text.slice(from, open), fenced: false })
    from = close + FENCE.length
    parts.push({ text: text.slice(open, from), fenced: true })
  }
  if (from < text.length) parts.push({ text: text.slice(from), fenced: false })
  return parts
}

/** `code` first, then **bold**; bold may begin and end inside of code. */
const textRuns = (text: string): TextRun[] => {
  const runs: TextRun[] = []
  text.split(/`([^`\n]+)`/).forEach((part, at) => {
    if (part) runs.push(at % 2 ? { text: part, code: true } : { text: part })
  })
  const plain = runs.map((run) => run.text).join('')
  const bold = [...plain.matchAll(/\*\*([^*\n]+)\*\*/g)].map(
    ({ index, 0: whole }) => [index, index + whole.length] as const,
  )
  if (!bold.length) return runs

  const cut: TextRun[] = []
  let at = 0
  let next = 0
  for (const run of runs) {
    const end = at + run.text.length
    while (at < end) {
      while (bold[next] && bold[next]![1] <= at) next += 1
      const [from, to] = bold[next] ?? [end, end]
      const isBold = at >= from
      const stop = Math.min(end, isBold ? to : from)
      // The asterisks themselves are not shown.
      const shown = isBold ? plain.slice(Math.max(at, from + 2), Math.min(stop, to - 2)) : plain.slice(at, stop)
      if (shown) cut.push({ ...run, text: shown, ...(isBold && { bold: true }) })
      at = stop
    }
  }
  return cut
}

/** The little Markdown that chats know: fenced blocks, `code` and **bold**. */
export const parseMarkdown = (text: string): MarkdownPart[] =>
  splitFences(text).map((part) =>
    part.fenced ? { block: codeBlock(part.text.slice(FENCE.length, -FENCE.length)) } : { runs: textRuns(part.text) },
  )

/** The same words on one line, which has no room for faces. */
export const plainWords = (text: string): string =>
  parseMarkdown(text)
    .flatMap((part) => ('runs' in part ? part.runs.map((run) => run.text) : part.block.source))
    .join('')
