import { clockText, localToday } from '../../runtime/basics/date-rules'

/** The calendar date where the device is, as "YYYY-MM-DD". */
export const toLocalDate = (date = new Date()): string => localToday(date.getTime())

/** "09:05"; nothing for a time that is missing. */
export const formatClock = (at?: number | null): string => (at ? clockText(at) : '')
