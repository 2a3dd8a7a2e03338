import { wordsWithTransfer } from '#src/role-phone/wallet/wallet-rules'
import { clockText, monthDayOf, WEEKDAYS } from '#src/runtime/basics/date-rules'
import { songPromptBlock } from '#src/voice/music/song-card-rules'
import { voiceNoteModelText } from '#src/voice/voice-note-rules'
import type { AffectionateActionName, CallMessage, JournalRef } from '../types'

/** How this install reads stored messages to a model. */
export interface ReadingStyle {
  /** Shared-journal pages and affectionate actions exist in the phone apps only. */
  phoneApp: boolean
  /** Song cards exist on the iPhone only. */
  songs?: boolean
  timestamps: boolean
}

/** "10月8日" in local time; empty for a missing or impossible time. */
export const monthDayText = (at?: number): string => {
  const date = new Date(at || Number.NaN)
  return Number.isNaN(date.getTime()) ? '' : monthDayOf(date)
}

/** "[10月8日 周四 21:05]"; empty for a missing or impossible time. */
export const weekdayStamp = (at?: number): string => {
  const day = monthDayText(at)
  if (!day) return ''
  return `[${day} 周${WEEKDAYS[new Date(at as number).getDay()]} ${clockText(at as number)}]`
}

/** "10月8日 周四" */
const dayText = (at?: number): string => weekdayStamp(at).slice(1, -7)

/** Goes with a text that is read weeks later: "tomorrow" has long passed then. */
export const writtenOn = (at?: number): string =>
  dayText(at) && `（写于${new Date(at as number).getFullYear()}年${dayText(at)}）`

/** The lines of a chat. Each day begins with its date, but for one that is all of today: "tonight" was that night. */
export const linesByDay = <Line extends { createdAt: number }>(
  lines: readonly Line[],
  now: number,
  write: (line: Line) => string,
  dateOf: (at: number) => string = dayText,
): string[] => {
  let date = dateOf(now)
  return lines.flatMap((line) => {
    const before = date
    date = dateOf(line.createdAt) || before
    return date === before ? write(line) : [`（${date}）`, write(line)]
  })
}

const STAMP = /^\s*\[\d{1,2}月\d{1,2}日 周[日一二三四五六] \d{1,2}:\d{2}\]\s*/
const OPEN_STAMP = /^\s*(?:\[(?:\d[^\]\n]{0,16})?)?$/

/** Models copy the time that stands before each message of the user. It stays where it is all that they say. */
export const withoutStamp = (answer: string, callsTool: boolean): string =>
  answer.replace(STAMP, '') || (callsTool ? '' : answer)

/** The same for an answer that is still being written: its beginning waits as long as it may be such a time. */
export const createStampFilter = () => {
  let held = ''
  let hasBegun = false
  return {
    push(piece: string): string {
      if (hasBegun) return piece
      held += piece
      const said = held.replace(STAMP, '')
      hasBegun = said !== '' && !OPEN_STAMP.test(held)
      return hasBegun ? said : ''
    },
    rest: () => (hasBegun ? '' : held),
  }
}

const MARKER_START = '[[express_affectionate_action:'
const MARKER = /\[\[\s*express_affectionate_action\s*:\s*(pat|kiss|touch)\s*\]\]/gi
const ACTION_TEXTS: Record<AffectionateActionName, string> = {
  pat: '（拍了拍你）',
  kiss: '（亲了亲你）',
  touch: '（轻轻摸了摸你）',
}

/** Markers that a role wrote by hand, as words. `partial`: also hides one that is still being streamed. */
export const renderAffectionMarkers = (text = '', { partial = false } = {}): string => {
  const shown = text.replace(
    MARKER,
    (_, action: string) => ACTION_TEXTS[action.toLowerCase() as AffectionateActionName],
  )
  const open = partial ? shown.lastIndexOf('[[') : -1
  if (open < 0) return shown
  const tail = shown.slice(open).replace(/\s/g, '').toLowerCase()
  const unfinished = MARKER_START.startsWith(tail) || (tail.startsWith(MARKER_START) && !tail.includes(']]'))
  return unfinished ? shown.slice(0, open) : shown
}

/** Asks the role to answer a page of the shared journal in the journal itself. */
export const journalInstruction = (page?: JournalRef): string => {
  if (!page) return ''
  const request = page.entryId
    ? `，replyTo=${page.entryId.slice(0, 100)}。给下方日记留一张独立署名便签，不覆盖原文。\n日记原文：${(page.content ?? '').slice(0, 10_000)}`
    : '。保存你自己的独立署名日记，不编造未知经历。'
  return `\n[共同手账操作：请使用 notes_create，kind=diary，date=${page.date.slice(0, 10)}${request}]`
}

/** Outside Android a document travels as its name. A role that is not told so says that it has read it. */
const withUnreadFiles = (text: string): string => text.replace(/^\[文件\] .+/gm, '$&（只传来了文件名，没有正文）')

/** One stored message as the model reads it. */
export const modelMessageText = (message: CallMessage, style: ReadingStyle): string => {
  const { content = '', journal, voiceNote } = message
  if (message.role === 'assistant') return style.phoneApp ? renderAffectionMarkers(content) : content
  const spoken = voiceNote ? voiceNoteModelText(voiceNote, content) : withUnreadFiles(wordsWithTransfer(message))
  const song = style.songs ? songPromptBlock(message.music) : ''
  const body = spoken + song + (style.phoneApp ? journalInstruction(journal) : '')
  const stamp = style.timestamps ? weekdayStamp(message.createdAt) : ''
  return stamp ? `${stamp} ${body}`.trim() : body
}
