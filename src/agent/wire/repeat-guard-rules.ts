const BLANK = /\s/
const BREAK = /[\p{P}\n]/u

/** The place in the text right after so many characters that are not blank. */
const afterCharacters = (text: string, count: number): number => {
  let at = 0
  for (let left = count; left > 0; at++) if (!BLANK.test(text[at] as string)) left--
  return at
}

/** After the last punctuation mark or line break of the text; 0 without one. */
const afterLastBreak = (text: string): number => {
  let at = text.length
  while (at > 0 && !BREAK.test(text[at - 1] as string)) at--
  return at
}

/**
 * A round after a tool call often begins by saying again what an earlier round said.
 * This keeps back what repeats the text shown so far, and lets through all that is new.
 */
export const createRepeatGuard = (shown: string) => {
  const earlier = shown.replace(/\s+/g, '')
  let pending = ''
  let matched = 0
  let released = earlier === ''

  const show = (piece: string): string => {
    released = true
    return piece
  }

  return {
    push(piece: string): string {
      if (released) return show(piece)
      pending += piece
      for (const character of piece.replace(/\s+/g, '').split('')) {
        if (matched === earlier.length) return show(pending.slice(afterCharacters(pending, matched)))
        if (character !== earlier[matched]) {
          return show(pending.slice(afterLastBreak(pending.slice(0, afterCharacters(pending, matched)))))
        }
        matched++
      }
      return ''
    },
  }
}
