import { listOf, textOf } from '#src/runtime/basics/value-rules'
import type { StarCardFields } from '../types'

export const STAR_MAP_LIMITS = {
  maxTitleLength: 60,
  maxBodyLength: 1000,
  maxTags: 8,
  maxTagLength: 16,
  maxToolCardsPerDay: 5,
} as const

/** A failure that callers tell apart by its code. */
export interface StarMapError extends Error {
  code: 'VALIDATION_ERROR' | 'NOT_FOUND' | 'CONFLICT' | 'RATE_LIMITED'
}

export const starMapError = (code: StarMapError['code'], message: string, extra: object = {}): StarMapError =>
  Object.assign(new Error(message), { name: 'StarMapError', code, ...extra })

const HOURS_TO_CHINA = 8

/** The day that counts for a role's own cards, wherever the phone is. */
export const toolDay = (now: number): string => new Date(now + HOURS_TO_CHINA * 3_600_000).toISOString().slice(0, 10)

/** Whether the text is "YYYY-MM-DD" and such a day exists. */
const isValidCardDate = (text: string): boolean => {
  const time = /^\d{4}-\d{2}-\d{2}$/.test(text) ? Date.parse(`${text}T00:00:00Z`) : Number.NaN
  return !Number.isNaN(time) && new Date(time).toISOString().startsWith(text)
}

/** The trimmed tags; null when one of them, or their number, is not allowed. */
const normalizeStarTags = (tags: unknown): string[] | null => {
  if (tags !== undefined && tags !== null && !Array.isArray(tags)) return null
  const trimmed = listOf(tags).map((tag) => textOf(tag).trim())
  const { maxTags, maxTagLength } = STAR_MAP_LIMITS
  return trimmed.length <= maxTags && trimmed.every((tag) => tag && tag.length <= maxTagLength) ? trimmed : null
}

/** The fields as they are stored, or everything that is wrong with them. */
export const validateStarCard = (
  given: {
    [Field in keyof StarCardFields]?: unknown
  },
): { errors: string[]; value: StarCardFields | null } => {
  const { maxTitleLength, maxBodyLength, maxTags, maxTagLength } = STAR_MAP_LIMITS
  const title = textOf(given.title).trim()
  const body = textOf(given.body).trim()
  const cardDate = textOf(given.cardDate)
  const tags = normalizeStarTags(given.tags)
  const errors = [
    title ? '' : '标题不能为空',
    title.length > maxTitleLength ? `标题最长 ${maxTitleLength} 字` : '',
    body ? '' : '正文不能为空',
    body.length > maxBodyLength ? `正文最长 ${maxBodyLength} 字` : '',
    isValidCardDate(cardDate) ? '' : '日期必须是合法的 YYYY-MM-DD',
    tags ? '' : `标签最多 ${maxTags} 个、每个最长 ${maxTagLength} 字且不能为空`,
  ].filter(Boolean)
  return { errors, value: tags && !errors.length ? { title, body, cardDate, tags } : null }
}
