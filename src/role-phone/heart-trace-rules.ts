import { cutText, oneLine } from '../runtime/basics/text-rules'
import { clamp, numberOf, recordOf, shortText, textOf } from '../runtime/basics/value-rules'
import type { HeartTraceMemo, HeartTraceSettings } from './types'

export const MAX_MEMOS = 500
export const MAX_MEMO_CHARS = 3000

export const DEFAULT_HEART_TRACE_SETTINGS: HeartTraceSettings = {
  daily: true,
  emotion: true,
  time: '22:00',
  idleMinutes: 120,
  cooldownMinutes: 120,
}

/** An emptied field counts as 0. */
const minutes = (value: unknown, least: number, usual: number): number =>
  clamp(Math.round(value === '' ? 0 : numberOf(value, usual)), least, 1440)

export const normalizeHeartTraceSettings = (value: unknown): HeartTraceSettings => {
  const stored = recordOf(value)
  const usual = DEFAULT_HEART_TRACE_SETTINGS
  const time = textOf(stored.time)
  return {
    ...stored,
    daily: stored.daily !== false,
    emotion: stored.emotion !== false,
    time: /^(?:[01]\d|2[0-3]):[0-5]\d$/.test(time) ? time : usual.time,
    idleMinutes: minutes(stored.idleMinutes, 15, usual.idleMinutes),
    cooldownMinutes: minutes(stored.cooldownMinutes, 30, usual.cooldownMinutes),
  }
}

export const heartTracePreview = (content: string): string => cutText(oneLine(content.replace(/~~/g, '')), 70)

export const makeHeartTraceMemo = (
  input: { title?: unknown; content?: unknown },
  id: string,
  createdAt: number,
): HeartTraceMemo => {
  const content = textOf(input.content).trim()
  if (!content) throw new Error('心痕内容不能为空')
  if (content.length > MAX_MEMO_CHARS) throw new Error('一条心痕最多3000字，请分成几条写')
  const title = shortText(input.title, 30) || cutText(heartTracePreview(content), 12) || '未命名'
  return { id, title, content, createdAt }
}
