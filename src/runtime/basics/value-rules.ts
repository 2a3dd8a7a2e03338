import { cutText } from './text-rules'

/** Reading values of stored records, imported files and servers: anything may stand anywhere. */

export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

export const recordOf = (value: unknown): Record<string, unknown> => (isRecord(value) ? value : {})

export const listOf = <T = unknown>(value: unknown): T[] => (Array.isArray(value) ? value : [])

export const textOf = (value: unknown): string =>
  typeof value === 'string' ? value : typeof value === 'number' || typeof value === 'boolean' ? String(value) : ''

/** Trimmed, then cut. */
export const shortText = (value: unknown, max: number): string => cutText(textOf(value).trim(), max)

export const oneOf = <T extends string>(value: unknown, allowed: readonly T[]): T | undefined =>
  allowed.find((one) => one === value)

/** The finite number that the value is or spells, else the fallback. */
export const numberOf = (value: unknown, fallback = 0): number => {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value
  return typeof number === 'number' && Number.isFinite(number) ? number : fallback
}

/** Counts and times. */
export const nonNegative = (value: unknown, fallback = 0): number => Math.max(0, numberOf(value, fallback))

export const clamp = (value: number, min: number, max: number): number => Math.min(max, Math.max(min, value))

/** The words of whatever was thrown. */
export const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error ?? ''))
