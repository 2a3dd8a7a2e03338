import { eachOnce } from '#src/runtime/basics/list-rules'

/** Sequence numbers are decimal texts of any length. As numbers they would lose their last digits. */

const digitsOf = (seq?: string | null): string => (seq || '0').replace(/^0+(?=.)/, '')

export const compareSeq = (a?: string | null, b?: string | null): number => {
  const [left, right] = [digitsOf(a), digitsOf(b)]
  return left.length - right.length || (left < right ? -1 : left > right ? 1 : 0)
}

export const bySeq = (one: { seq: string }, other: { seq: string }): number => compareSeq(one.seq, other.seq)

export const nextSeq = (seq: string): string =>
  seq.replace(/([0-8]?)(9*)$/, (_end, digit: string, nines: string) => Number(digit) + 1 + '0'.repeat(nines.length))

/** Every id once, in its latest form; the oldest first. */
export const mergeBySeq = <Entry extends { id: string; seq: string }>(current: Entry[], incoming: Entry[]): Entry[] =>
  eachOnce([...current, ...incoming]).sort(bySeq)
