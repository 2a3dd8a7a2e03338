import { wordsWithTransfer } from '#src/role-phone/wallet/wallet-rules'
import { cutText } from '#src/runtime/basics/text-rules'
import { journalInstruction } from '../history/message-text-rules'
import { estimateContextTokens } from '../history/token-rules'
import type { ChatMessage } from '../types'

const SLICE_CHARS = 1800
const SPLIT_MIN_CHARS = 128
/** How far behind the middle a line may end and still be the place to split. */
const SPLIT_REACH = 180

const isoTime = (at: number): string => {
  const time = new Date(at || Number.NaN)
  return Number.isNaN(time.getTime()) ? '' : `[${time.toISOString()}] `
}

const lineOf = (message: ChatMessage): string => {
  const { createdAt, role, journal, image } = message
  // The summary is read long after somebody has taken the money.
  const words = wordsWithTransfer(message, '当时还没有领取')
  return `${isoTime(createdAt)}${role}: ${words}${journalInstruction(journal)}${image ? '\n[附有图片，图像内容未纳入文字摘要]' : ''}`
}

const slicesOf = (line: string): string[] => {
  const slices: string[] = []
  for (let rest = line; rest; ) {
    const slice = cutText(rest, SLICE_CHARS) || rest.slice(0, SLICE_CHARS)
    slices.push(slice)
    rest = rest.slice(slice.length)
  }
  return slices
}

/** The messages as texts that each hold so many tokens at most. */
export const transcriptChunks = (messages: readonly ChatMessage[], mostTokens: number): string[] => {
  const chunks: string[][] = []
  let total = mostTokens
  for (const slice of messages.flatMap((message) => slicesOf(lineOf(message)))) {
    const cost = estimateContextTokens(slice)
    if (total + cost > mostTokens) {
      chunks.push([])
      total = 0
    }
    chunks.at(-1)?.push(slice)
    total += cost
  }
  return chunks.map((slices) => slices.join('\n'))
}

/** Two halves, parted at a line's end where one is near; the text alone when it is too short. */
export const splitInHalf = (material: string): string[] => {
  const text = material.trim()
  if (text.length < SPLIT_MIN_CHARS) return [text]
  const middle = Math.floor(text.length / 2)
  const lineEnd = text.lastIndexOf('\n', middle + SPLIT_REACH)
  const head = lineEnd > middle * 0.35 ? text.slice(0, lineEnd) : cutText(text, middle)
  const halves = [head.trim(), text.slice(head.length).trim()]
  return halves.every(Boolean) ? halves : [text]
}
