import type { ChatMessage } from '#src/agent/types'

/** Some messages that follow one another, and where their text is stored. */
export interface Run {
  name: number
  messages: readonly ChatMessage[]
  /** Of the text; 0 until it is made. */
  length: number
}

/** So many messages make a run. */
const STRETCH = 500

/** Pictures make a run long before it has many messages; then new ones begin another. */
const LONG = 250_000

/**
 * Cuts the list into runs. The stored ones stay wherever the list still holds the very same messages in a row;
 * what lies between them is new.
 */
export const cutIntoRuns = (
  messages: readonly ChatMessage[],
  stored: readonly Run[],
): (Run | readonly ChatMessage[])[] => {
  // Every save looks at every message here.
  const stands = (run: Run, at: number) => {
    for (let offset = 0; offset < run.messages.length; offset += 1) {
      if (run.messages[offset] !== messages[at + offset]) return false
    }
    return true
  }
  let [first, from] = [0, 0]
  for (let run = stored[0]; run && stands(run, from); run = stored[first]) {
    from += run.messages.length
    first += 1
  }
  let [last, to] = [stored.length, messages.length]
  for (let run = stored[last - 1]; run && last > first; run = stored[last - 1]) {
    const at = to - run.messages.length
    if (at < from || !stands(run, at)) break
    to = at
    last -= 1
  }

  const before = stored[first - 1]
  if (before && from < to && before.length < LONG && before.messages.length + to - from <= STRETCH) {
    from -= before.messages.length
    first -= 1
  }
  const size = Math.ceil((to - from) / Math.ceil((to - from) / STRETCH))
  const fresh: (readonly ChatMessage[])[] = []
  for (; from < to; from += size) fresh.push(messages.slice(from, Math.min(from + size, to)))
  return [...stored.slice(0, first), ...fresh, ...stored.slice(last)]
}
