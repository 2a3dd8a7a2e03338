import WEIGHTS from './child-talk.json'
import { scalesOf } from './minor-sum-rules'

/**
 * Whether somebody writes as a child does, by the words of many messages: homework and a pocket money tell nothing in
 * one of them, since parents, teachers and students have such days too. `node dev/run.js weigh` fits the weights to the
 * people in `dev/personas/chats.json`.
 */

/**
 * So many of the last messages count. Whoever chats for years would sound like a child in some forty of them, but never
 * in hundreds.
 */
export const HEARD = 400
/** A chat with fewer messages is judged as if it had so many. */
const FEWEST = 40
/** A few hundred words tell nearly all, and need no more. */
export const PLACES = 2 ** 13
const weigh = scalesOf(WEIGHTS, PLACES)

/** Whoever sends more has pasted it. */
const LONGEST = 300
/** Chosen so that of adults, whose days may be full of school, at most one in five is ever asked, in years of chatting. */
const ENOUGH = 14
/** No single message tells more than this. */
const MOST = 30

const toneOf = (text: string): number => weigh(text).sum

/** Each message is judged with the next ones again. */
const known = new Map<string, number>()

const toneOfMessage = (text: string): number => {
  const tone = known.get(text) ?? (text.length > LONGEST ? 0 : Math.max(-MOST, Math.min(MOST, toneOf(text))))
  if (known.size >= 2 * HEARD) known.clear()
  known.set(text, tone)
  return tone
}

const CLAUSE_END = /[\s,，.。;；!！?？~…]+/

const mostTelling = (texts: string[]): string => {
  const tones = texts.map(toneOf)
  return texts[tones.indexOf(Math.max(...tones))]!
}

/** The clause that tells most; empty while most of what was said could be an adult's. */
export const childTalkIn = (said: readonly string[]): string => {
  const heard = said.slice(-HEARD)
  const sum = heard.reduce((all, text) => all + toneOfMessage(text), 0)
  if (sum < ENOUGH * Math.max(FEWEST, heard.length)) return ''
  return mostTelling(mostTelling(heard.filter((text) => toneOfMessage(text) > 0)).split(CLAUSE_END))
}
