import { clockText, localToday } from '#src/runtime/basics/date-rules'

/** The calendar date where the device is, as "YYYY-MM-DD". */
export const toLocalDate = (date = new Date()): string => localToday(date.getTime())

/** "09:05"; nothing for a time that is missing. */
export const formatClock = (at?: number | null): string => (at ? clockText(at) : '')

/** "03月02日 09:05" where the device is, with its year when that is another one; nothing for a time that is missing. */
export const formatDateTime = (at?: number | null): string => {
  if (!at) return ''
  const [year, month, day] = localToday(at).split('-')
  const otherYear = Number(year) === new Date().getFullYear() ? '' : `${year}年`
  return `${otherYear}${month}月${day}日 ${clockText(at)}`
}
