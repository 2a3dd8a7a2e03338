import { ownNameBefore } from '../reply/own-name-rules'

const BLANK = /\s/
/** Plain ones, or a whole（点头）. Two rounds may also begin with the same bracket, "I'", 提醒： or（一）. */
const SENTENCES =
  /^(?:\s*(?:[\p{L}\d ，]+(?:[\ufe0f。！？…!?～~\p{Extended_Pictographic}\p{Emoji_Modifier}]+，?|\n)|(?:（[\p{L} ，、]{2,}）|\([\p{L} ,]{2,}\)|\*[\p{L} ，,、]{2,}\*)[。…\s]*))*/u
/** 周一～周五 and 8~10点 are no sentences, but 等一下～ is one. */
const RANGE = /(?:[\d二三四五六七八九十]|一(?![下会起]))[^。！？!?\n～~]{0,3}[～~]/

/** The place in the text right after so many characters that are not blank. */
const afterCharacters = (text: string, count: number): number => {
  let at = 0
  for (let left = count; left > 0; at++) if (!BLANK.test(text[at] as string)) left--
  return at
}

/**
 * A round after a tool call often begins by saying again what an earlier round said.
 * This keeps back what repeats the text shown so far, and lets through all that is new.
 */
export const createRepeatGuard = (shown: string, name: string) => {
  const earlier = shown.replace(/\s+/g, '')
  let pending = ''
  let matched = 0
  let released = earlier === ''

  const show = (piece: string): string => {
    released = true
    return piece
  }

  const saysAllAgain = () => matched === earlier.length

  /** How much of what both begin with was said: its whole sentences, and the name in front of them. */
  const saidLength = (again: string): number => {
    const named = ownNameBefore(name).exec(again)?.[0].length ?? 0
    return named + SENTENCES.exec(again.slice(named).split(RANGE, 1)[0]!)![0].length
  }

  return {
    /** What comes through then goes on from the earlier text, perhaps in the middle of a word. */
    saysAllAgain,
    push(piece: string): string {
      if (released) return show(piece)
      pending += piece
      for (const character of piece.replace(/\s+/g, '').split('')) {
        if (saysAllAgain() || character !== earlier[matched]) {
          const again = pending.slice(0, afterCharacters(pending, matched))
          return show(pending.slice(saysAllAgain() ? again.length : saidLength(again)))
        }
        matched++
      }
      return ''
    },
  }
}
