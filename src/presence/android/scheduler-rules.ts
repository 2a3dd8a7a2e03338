import { clockText } from '#src/runtime/basics/date-rules'
import { clamp } from '#src/runtime/basics/value-rules'
import type { Settings } from '#src/runtime/types'
import { hoursBetweenMessages } from '../briefing-rules'

const toHalfHours = (hours: number): number => Math.round(hours * 2) / 2

/** Between how many hours a role waits before it writes; a pace below 1 makes it wait less. */
export const proactiveInterval = (proactive: Settings['proactive'], pace: number) => {
  const hours = hoursBetweenMessages(proactive)
  const min = clamp(hours.minH, 1, 72)
  const max = clamp(hours.maxH, min, 168)
  const minH = Math.max(1, toHalfHours(min * pace))
  return { minH, maxH: Math.max(minH, toHalfHours(max * pace)) }
}

/** "[3/2 09:05]" */
export const bracketTimeStamp = (at: number): string =>
  `[${new Date(at).getMonth() + 1}/${new Date(at).getDate()} ${clockText(at)}]`

/** Models copy what stands before each message of the user. It stays where it is all that they say. */
export const withoutTimeStamp = (text: string): string =>
  text.replace(/^\s*\[\d{1,2}\/\d{1,2} \d{1,2}:\d{2}\]\s*(?=\S)/, '')
