import { stripDesireTags } from '#src/relations/desire/desire-tag-rules'
import { dropRepeatedSentences } from '../../reply/repeated-sentence-rules'
import { TRANSLATION_LABEL } from '../../reply/translation-rules'
import { createRepeatGuard } from '../../wire/repeat-guard-rules'
import { answersPass } from '../action-claim-rules'
import { isSilence } from '../silence-rules'
import type { ModelRequest } from './model-request'

/** What a call has said in all its rounds. What stands beside a tool call counts as much as the last words. */
export interface SpokenText extends Pick<ModelRequest, 'name' | 'onDelta' | 'executions'> {
  text: string
  /** It was reminded that no tool has run, and may answer PASS. */
  reminded?: boolean
  /** It was told that it has said nothing yet. */
  urged?: boolean
}

/** "我看一眼表" or "*看表*" and "十二点半" are two lines, and so are "One sec." and "It is late."; "等我看看，" goes on. */
const OPEN_END = /(?:[^\s\p{P}~～]|[)\]】*]|[a-z][.!?…]+["'”’]?)$/iu
const GOES_ON = /^[\s，。！？、；：,.!?;:…~～）)”’」』》】]/

/** A list loses its first point behind other words, and *two* *deeds* become bold. */
const OWN_LINE = /^[-*•#>|`"\d]/
const NEEDS_BREAK = /[^，、,\n]$/

/** A story with blank lines has a line for each who speaks. */
const PARAGRAPHS = /\n\s*\n/

const breakBetween = (before: string, next: string): string =>
  (OPEN_END.test(before) && !GOES_ON.test(next)) ||
  (NEEDS_BREAK.test(before) && (OWN_LINE.test(next) || (PARAGRAPHS.test(before) && !GOES_ON.test(next)))) ||
  TRANSLATION_LABEL.test(before)
    ? '\n'
    : ''

/** Adds a round, piece by piece, and tells it. What it only says again is left out. */
export const continueText = (call: SpokenText) => {
  const before = call.text
  const heard = stripDesireTags(before)
  let guard = createRepeatGuard(heard, call.name)
  let filter = dropRepeatedSentences(heard)
  let text = before
  let held = ''

  const add = (said: string): void => {
    const fresh = text ? said : said.trimStart()
    if (!fresh) return
    const piece = text === before && !guard.saysAllAgain() ? breakBetween(heard, fresh) + fresh : fresh
    text += piece
    call.onDelta?.(piece, text)
  }

  return {
    show(piece: string): void {
      // Some explain themselves before they answer PASS.
      if (call.reminded) held += piece
      else add(filter.push(guard.push(piece)))
    },
    takeBack(): void {
      guard = createRepeatGuard(heard, call.name)
      filter = dropRepeatedSentences(heard)
      held = ''
      if (text !== before) call.onDelta?.('', before)
      text = before
    },
    settle(): void {
      if (held && !answersPass(held, call.executions.length > 0)) add(filter.push(guard.push(held)))
      add(filter.rest())
      call.text = text
    },
  }
}

/** The same for a round that comes whole. */
export const addRound = (call: SpokenText, said: string): void => {
  // A member of a group may have kept quiet beside a tool call, or after it.
  if (isSilence(call.text)) call.text = ''
  else if (isSilence(said)) return
  const text = continueText(call)
  text.show(said)
  text.settle()
}
