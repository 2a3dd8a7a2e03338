export interface ThinkSplit {
  visible: string
  reasoning: string
}

const TAG = /<\/?think(?:ing)?>/i
const CLOSING = /<\/think(?:ing)?>/i
/** The end of a stream stays back while it may be the start of a tag, or half a character. */
const UNFINISHED = /<\/?[a-z]{0,8}$|[\uD800-\uDBFF]$/i

/** Some services put the first tag into the prompt: then an answer begins amid the model's thoughts. */
export interface ThinkingHabit {
  beginsAmid?: boolean
}

/**
 * Takes the model's thinking out of a reply while it streams. When the first tag is a closing one, `takeBack` hears
 * that all until there were thoughts; the model's next replies wait for that tag.
 */
export const createThinkSplitter = (habit: ThinkingHabit = {}, takeBack = () => {}) => {
  let thinking = habit.beginsAmid === true
  let hasTag = false
  let buffer = ''
  let shown = ''
  let reasoning = ''

  const release = (moreComes: boolean): string => {
    let visible = ''
    for (;;) {
      const tag = (thinking && hasTag ? CLOSING : TAG).exec(buffer)
      const end = (tag ?? (moreComes ? UNFINISHED.exec(buffer) : null))?.index ?? buffer.length
      if (thinking) reasoning += buffer.slice(0, end)
      else visible += buffer.slice(0, end)
      buffer = buffer.slice(end + (tag?.[0].length ?? 0))
      if (!tag) break
      const isClosing = tag[0][1] === '/'
      if (isClosing && !hasTag && !thinking) {
        reasoning = shown + visible
        visible = ''
        habit.beginsAmid = true
        takeBack()
      }
      hasTag = true
      thinking = !isClosing
      if (thinking && reasoning) reasoning += '\n'
    }
    if (!hasTag) shown += visible
    return visible
  }

  return {
    push(piece: string): string {
      buffer += piece
      return release(true)
    },
    /** `isCut`: the model might say no more, and may still have been thinking. */
    flush(isCut = false): ThinkSplit {
      const visible = release(false)
      if (!thinking || hasTag || isCut) return { visible, reasoning: reasoning.trim() }
      habit.beginsAmid = false
      return { visible: reasoning, reasoning: '' }
    },
  }
}

export const splitThinkTags = (text: string): ThinkSplit => {
  if (!TAG.test(text)) return { visible: text, reasoning: '' }
  const splitter = createThinkSplitter()
  const visible = splitter.push(text)
  const rest = splitter.flush()
  return { visible: (visible + rest.visible).trim(), reasoning: rest.reasoning }
}
