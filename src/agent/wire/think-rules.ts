export interface ThinkSplit {
  visible: string
  reasoning: string
}

const OPENING = /<think(?:ing)?>/i
const CLOSING = /<\/think(?:ing)?>/i
/** So much of a stream stays back, for it may be the start of a tag. */
const HELD_BACK = 10

const isLowSurrogate = (unit: number): boolean => unit >= 0xdc00 && unit <= 0xdfff

/** Takes the model's thinking out of a reply while it streams. */
export const createThinkSplitter = () => {
  let buffer = ''
  let thinking = false
  let reasoning = ''

  const release = (heldBack: number): string => {
    let visible = ''
    for (;;) {
      const tag = (thinking ? CLOSING : OPENING).exec(buffer)
      let end = tag ? tag.index : Math.max(0, buffer.length - heldBack)
      if (isLowSurrogate(buffer.charCodeAt(end))) end--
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
      return release(HELD_BACK)
    },
    flush: (): ThinkSplit => ({ visible: release(0), reasoning: reasoning.trim() }),
  }
}

export const splitThinkTags = (text: string): ThinkSplit => {
  if (!OPENING.test(text)) return { visible: text, reasoning: '' }
  const splitter = createThinkSplitter()
  const visible = splitter.push(text)
  const rest = splitter.flush()
  return { visible: (visible + rest.visible).trim(), reasoning: rest.reasoning }
}
