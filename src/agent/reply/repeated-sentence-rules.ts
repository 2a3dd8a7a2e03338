import type { ChatMessage } from '../types'

const PIECES = /[^。！？!?…\n]+(?:[。！？!?…]+[”’」』"'）)]*)?|[。！？!?…]+/g
/** Shorter sentences ("好的。") may well be said twice. */
const LONG_ENOUGH = 6

/** The sentence without blanks, punctuation and symbols. */
const sentenceKey = (text: string): string => text.replace(/[\s\p{P}\p{S}]/gu, '')

const characters = (text: string): number => [...text].length

interface Piece {
  text: string
  key: string
  /** It stands in what was said before. */
  isEarlier: boolean
  repeated: boolean
}

const markRepeated = (pieces: Piece[]): boolean => {
  const said = new Set(pieces.filter(({ isEarlier }) => isEarlier).map(({ key }) => key))
  for (const piece of pieces) {
    piece.repeated = !piece.isEarlier && said.has(piece.key) && characters(piece.key) >= LONG_ENOUGH
  }
  return pieces.some(({ repeated }) => repeated)
}

/** "好的。" right before a repeated sentence goes with it, when it was said before as well. */
const markLeadIns = (pieces: Piece[]): void => {
  const spoken = pieces.filter((piece) => piece.key)
  const followedByRepeat = new Set(spoken.filter((_, at) => spoken[at + 1]?.repeated))
  const seen = new Set<string>()
  for (const piece of spoken) {
    const key = [...piece.key]
    const saidBefore = [0, 1, 2].some((start) => key.length - start >= 2 && seen.has(key.slice(start).join('')))
    seen.add(piece.key)
    if (!piece.isEarlier && key.length < LONG_ENOUGH && saidBefore && followedByRepeat.has(piece)) piece.repeated = true
  }
}

/**
 * Models repeat themselves after a tool call: of what comes next, longer sentences that were said before are left out.
 * A song, or a promise made three times in one go, may repeat itself.
 */
export const dropRepeatedSentences = (before: string, next: string): string => {
  const text = before + next
  if (text.includes('```')) return text
  let at = 0
  const pieceOf = (piece: string): Piece => {
    const isEarlier = at < before.length
    at += piece.length
    return { text: piece, key: sentenceKey(piece), isEarlier, repeated: false }
  }
  const lines = text.split('\n').map((line) => {
    const pieces = (line.match(PIECES) ?? []).map(pieceOf)
    at++
    return pieces
  })
  const pieces = lines.flat()
  if (!markRepeated(pieces)) return text
  markLeadIns(pieces)

  const kept: string[] = []
  for (const line of lines) {
    const rest = line.filter((piece) => !piece.repeated).map((piece) => piece.text)
    const emptied = line.length > 0 && !rest.join('').trim()
    const secondBlank = !line.length && kept[kept.length - 1] === ''
    if (!emptied && !secondBlank) kept.push(rest.join(''))
  }
  return kept.join('\n').trim()
}

type Reply = Pick<ChatMessage, 'role' | 'content' | 'createdAt' | 'event' | 'transfer' | 'image'>

/** The role said the same thing twice in a row. */
export const isDuplicateReply = (previous?: Reply, reply?: Reply, windowMs = 600_000): boolean => {
  if (previous?.role !== 'assistant' || reply?.role !== 'assistant') return false
  if (previous.event || reply.event || reply.transfer || reply.image) return false
  if (Math.abs(reply.createdAt - previous.createdAt) > windowMs) return false
  const key = sentenceKey(reply.content)
  return characters(key) >= LONG_ENOUGH && key === sentenceKey(previous.content)
}
