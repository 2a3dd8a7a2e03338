import WORDS from './child-talk.json'
import { pairsOf, weightsOf } from './minor-tone-rules'

/**
 * Whether somebody writes as a child does, by the words of many messages: homework and a pocket money tell nothing in
 * one of them, since parents, teachers and students have such days too. `node dev/run.js weigh` fits the weights to the
 * people in `dev/personas/chats.json`.
 */

/** So many of the last messages count, and the chat must have so many before they can tell the most. */
export const HEARD = 40
const weights = weightsOf(WORDS)

/** Whoever sends more has pasted it. */
const LONGEST = 300
/** Chosen so that of adults, whose days may be full of school, at most one in five is ever asked. */
const ENOUGH = 0.8
/** No single message tells more than this. */
const MOST = 8

const toneOf = (text: string): number => pairsOf(text).reduce((sum, pair) => sum + (weights.get(pair) ?? 0), 0)

const CLAUSE_END = /[\s,，.。;；!！?？~…]+/

/** The clause that tells most; empty while most of what was said could be an adult's. */
export const childTalkIn = (said: readonly string[]): string => {
  const tones = said.slice(-HEARD).map((text) => ({
    text,
    tone: text.length > LONGEST ? 0 : Math.max(-MOST, Math.min(MOST, toneOf(text))),
  }))
  const sum = tones.reduce((all, { tone }) => all + tone, 0)
  if (sum < ENOUGH * HEARD) return ''
  const [most] = tones.sort((one, other) => other.tone - one.tone)
  const clauses = most!.text.split(CLAUSE_END)
  return clauses.sort((one, other) => toneOf(other) - toneOf(one))[0]!
}
