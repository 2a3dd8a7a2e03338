import { isRecord, numberOf, textOf } from '../basics/value-rules'
import { textFingerprint } from '../storage/text-rules'

/**
 * Shapes say what a stored value must be. The tables beside this file give one to every field of the two
 * records; the compiler asks for the line of a field that is added to a type.
 */
export interface Shape<T> {
  /** The very same value when it is sound, a mended copy when it can be mended, else nothing. */
  read(value: unknown): T | undefined
  /** Takes the place of what is missing or past mending. */
  fallback(): T
  /** Every text, every number or every moment is sound as it is: long lists are checked without asking `read`. */
  plain?: 'text' | 'number' | 'time'
  optional?: boolean
}

type Always<T> = Shape<T> & { optional?: false }
type Optional<T> = Shape<T | undefined> & { optional: true }
type Fields<T> = {
  [Key in keyof Required<T> as string extends Key ? never : Key]: undefined extends T[Key]
    ? Optional<T[Key]>
    : Always<T[Key]>
}

export const makeSound = <T>(shape: Shape<T>, value: unknown): T => {
  const sound = shape.read(value)
  return sound === undefined ? shape.fallback() : sound
}

export const text: Always<string> = {
  plain: 'text',
  read: (value) => (typeof value === 'string' ? value : typeof value === 'number' ? String(value) : undefined),
  fallback: () => '',
}

const wordsIn = (value: unknown): string => {
  if (Array.isArray(value)) return value.map(wordsIn).filter(Boolean).join('\n')
  if (!isRecord(value)) return textOf(value)
  if (typeof value.text === 'string') return value.text
  return Object.keys(value).length ? JSON.stringify(value) : ''
}

/** A text that somebody wrote. In whatever form it was stored, its words are kept. */
export const words: Always<string> = {
  plain: 'text',
  read: (value) => (typeof value === 'string' ? value : wordsIn(value) || undefined),
  fallback: () => '',
}

/** One of a few names. An unknown one stays: a newer version may have written it. */
export const kind = <const T extends string>(usual: T): Always<T> => ({
  plain: 'text',
  read: (value) => (typeof value === 'string' ? (value as T) : undefined),
  fallback: () => usual,
})

const finite = (value: number) => (Number.isFinite(value) ? value : undefined)

export const number: Always<number> = {
  plain: 'number',
  read: (value) => finite(numberOf(value, Number.NaN)),
  fallback: () => 0,
}

/** What a date can hold. Beyond it lie the nanoseconds of some converted file, and every calendar fails over them. */
const isMoment = (value: number) => Math.abs(value) <= 8.64e15

/** In milliseconds; a written date is read. */
export const time: Always<number> = {
  plain: 'time',
  read(value) {
    const at = number.read(value) ?? (typeof value === 'string' ? finite(Date.parse(value)) : undefined)
    return at !== undefined && isMoment(at) ? at : undefined
  },
  fallback: () => 0,
}

export const flag: Always<boolean> = {
  read: (value) => (typeof value === 'boolean' ? value : undefined),
  fallback: () => false,
}

/** Left as it is, for a normaliser of its own. */
export const elsewhere: Always<never> = { read: (value) => value as never, fallback: () => undefined as never }

/** Left out when it is past mending. */
export const optional = <T>(shape: Shape<T>): Optional<T> => ({ ...shape, fallback: () => undefined, optional: true })

export const orNull = <T>({ read }: Shape<T>): Always<T | null> => ({
  read: (value) => (value === null ? null : read(value)),
  fallback: () => null,
})

export const usually = <T>(usual: T, { read }: Shape<T>): Always<T> => ({ read, fallback: () => usual })

/** For lists whose places count: an element that is past mending becomes the fallback. */
export const always = <T>(shape: Shape<T>): Always<T> => ({
  read: (value) => makeSound(shape, value),
  fallback: shape.fallback,
})

/** Elements that are past mending go. */
export const list = <T>({ read }: { read(value: unknown, at: number): T | undefined }): Always<T[]> => ({
  read(value) {
    if (!Array.isArray(value)) return undefined
    let mended: T[] | undefined
    for (let at = 0; at < value.length; at += 1) {
      const item = read(value[at], at)
      if (item === undefined || item !== value[at]) mended ??= value.slice(0, at)
      if (item !== undefined) mended?.push(item)
    }
    return mended ?? value
  },
  fallback: () => [],
})

const listOfTexts = list(text)

/** A text that stands alone counts as a list of one. */
export const texts: Always<string[]> = {
  ...listOfTexts,
  read: (value) => listOfTexts.read(value && typeof value === 'string' ? [value] : value),
}

/** Records that are told apart by their ids. One without gets an id that is the same at every reading. */
export const rows = <T extends { id: string }>({ read }: Shape<T>): Always<T[]> =>
  list({
    read(value, at) {
      const row = read(value)
      return !row || row.id
        ? row
        : { ...row, id: `row_${at}_${textFingerprint(JSON.stringify(row)).replace(/:/g, '')}` }
    },
  })

/** Entries that are past mending go. */
export const map = <T>({ read }: Shape<T>): Always<Record<string, T>> => ({
  read(value) {
    if (!isRecord(value)) return undefined
    const entries = Object.entries(value).map(([key, entry]) => [key, read(entry)] as const)
    const isSound = entries.every(([key, entry]) => entry === value[key])
    return (isSound ? value : Object.fromEntries(entries.filter(([, entry]) => entry !== undefined))) as Record<
      string,
      T
    >
  },
  fallback: () => ({}),
})

const isPlain = (value: unknown, plain: Shape<unknown>['plain']): boolean => {
  if (typeof value === 'string') return plain === 'text'
  if (typeof value !== 'number') return false
  return plain === 'time' ? isMoment(value) : plain === 'number' && Number.isFinite(value)
}

/** Fields that the table does not name stay as they are. */
export const record = <T>(fields: Fields<T>): Always<T> => {
  const shapes = Object.entries<Shape<unknown>>(fields)
  const checks = new Map(
    shapes.map(([key, { read, plain, optional }]) => [key, { read, plain, counts: optional ? 0 : 1 }]),
  )
  const required = shapes.filter(([, shape]) => !shape.optional).length
  // Rows of one list mostly have the same fields in the same order. That spares a start half a million look-ups.
  const lastKeys: string[] = []
  const lastChecks: ReturnType<typeof checks.get>[] = []

  const isSound = (value: Record<string, unknown>): boolean => {
    let found = 0
    let at = 0
    for (const key in value) {
      if (lastKeys[at] !== key) {
        lastKeys[at] = key
        lastChecks[at] = checks.get(key)
      }
      const check = lastChecks[at++]
      if (!check) continue
      found += check.counts
      const field = value[key]
      if (isPlain(field, check.plain)) continue
      if (field === undefined || check.read(field) !== field) return false
    }
    return found === required
  }

  const mend = (value: Record<string, unknown>): T => {
    const copy = { ...value }
    for (const [key, shape] of shapes) {
      const field = makeSound(shape, value[key])
      if (field !== undefined) copy[key] = field
      else if (key in copy) delete copy[key]
    }
    return copy as T
  }

  return {
    read: (value) => (!isRecord(value) ? undefined : isSound(value) ? (value as T) : mend(value)),
    fallback: () => mend({}),
  }
}

type Plain = string | number | boolean
/** The fields of which a default says all: plain values, and records of such. */
type PlainKeys<T> = {
  [Key in keyof T]-?: T[Key] extends Plain
    ? Key
    : T[Key] extends unknown[]
      ? never
      : string extends keyof T[Key]
        ? never
        : T[Key] extends Record<keyof T[Key], Plain> & object
          ? Key
          : never
}[keyof T]

const shapeLike = (usual: unknown): Shape<unknown> => {
  if (isRecord(usual)) return likeDefaults<object>(usual, {})
  return usually<unknown>(usual, typeof usual === 'string' ? text : typeof usual === 'number' ? number : flag)
}

/** A record with a table of defaults: a plain field must be like its default, and only the others need a line. */
export const likeDefaults = <T extends object>(
  defaults: T,
  others: Fields<Omit<T, PlainKeys<T>>> & Partial<Fields<T>>,
): Always<T> => {
  const plain = Object.entries(defaults).flatMap(([key, usual]) => (key in others ? [] : [[key, shapeLike(usual)]]))
  return record<T>({ ...Object.fromEntries(plain), ...others })
}
