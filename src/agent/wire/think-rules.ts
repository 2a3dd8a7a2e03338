export interface ThinkSplit {
  visible: string
  reasoning: string
}

const CLOSING = /<\/think(?:ing)?>/i
const TAG = /<\/?think(?:ing)?>/i
const isClosing = ([tag]: RegExpExecArray): boolean => tag.startsWith('</')
/** The end of a stream stays back while it may be the start of a tag, or half a character. */
const UNFINISHED = /<\/?[a-z]{0,8}$|[\uD800-\uDBFF]$/i

/** Takes the model's thinking out of a reply while it streams. A closing tag stays where it is the first of all. */
export const createThinkSplitter = (thinking = false) => {
  let buffer = ''
  let reasoning = ''
  let hasTag = thinking

  const release = (moreComes: boolean): string => {
    let visible = ''
    for (;;) {
      const tag = (thinking ? CLOSING : TAG).exec(buffer)
      const end = (tag ?? (moreComes ? UNFINISHED.exec(buffer) : null))?.index ?? buffer.length
      if (thinking) reasoning += buffer.slice(0, end)
      else visible += buffer.slice(0, end)
      buffer = buffer.slice(end + (tag?.[0].length ?? 0))
      if (!tag) return visible
      const isEnd = isClosing(tag)
      if (isEnd && !hasTag) visible += tag[0]
      thinking = !isEnd
      hasTag = true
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

/** What follows the thoughts in a piece that ends them. */
export const afterThoughts = (piece: string): string => piece.replace(/^[\s\S]*<\/think(?:ing)?>\s*/i, '')

/** Some services put the opening tag into the prompt, so that the answer begins amid the thoughts. */
export const splitThinkTags = (text: string): ThinkSplit => {
  const first = TAG.exec(text)
  if (!first) return { visible: text, reasoning: '' }
  const splitter = createThinkSplitter(isClosing(first))
  const visible = splitter.push(text)
  const rest = splitter.flush()
  return { visible: (visible + rest.visible).trim(), reasoning: rest.reasoning }
}
