export interface ThinkSplit {
  visible: string
  reasoning: string
}

const OPENING = /<think(?:ing)?>/i
const CLOSING = /<\/think(?:ing)?>/i
/** The end of a stream stays back while it may be the start of a tag, or half a character. */
const UNFINISHED = /<\/?[a-z]{0,8}$|[\uD800-\uDBFF]$/i

/** Takes the model's thinking out of a reply while it streams. */
export const createThinkSplitter = () => {
  let buffer = ''
  let thinking = false
  let reasoning = ''

  const release = (moreComes: boolean): string => {
    let visible = ''
    for (;;) {
      const tag = (thinking ? CLOSING : OPENING).exec(buffer)
      const end = (tag ?? (moreComes ? UNFINISHED.exec(buffer) : null))?.index ?? buffer.length
      if (thinking) reasoning += buffer.slice(0, end)
      else visible += buffer.slice(0, end)
      buffer = buffer.slice(end + (tag?.[0].length ?? 0))
      if (!tag) return visible
      thinking = !thinking
      if (thinking && reasoning) reasoning += '\n'
    }
  }

  return {
    push(piece: string): string {
      buffer += piece
      return release(true)
    },
    flush: (): ThinkSplit => ({ visible: release(false), reasoning: reasoning.trim() }),
  }
}

export const splitThinkTags = (text: string): ThinkSplit => {
  if (!OPENING.test(text)) return { visible: text, reasoning: '' }
  const splitter = createThinkSplitter()
  const visible = splitter.push(text)
  const rest = splitter.flush()
  return { visible: (visible + rest.visible).trim(), reasoning: rest.reasoning }
}
