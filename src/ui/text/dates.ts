import { clockText, localToday } from '../../runtime/basics/date-rules'

/** The calendar date where the device is, as "YYYY-MM-DD". */
export const toLocalDate = (date = new Date()): string => localToday(date.getTime())

/** "09:05"; nothing for a time that is missing. */
export const formatClock = (at?: number | null): string => (at ? clockText(at) : '')

/** "03月02日 09:05" where the device is. */
export const formatDateTime = (at?: number | null): string => {
  if (!at) return '尚未评分'
  const date = new Date(at)
  const [month, day] = [date.getMonth() + 1, date.getDate()].map((part) => String(part).padStart(2, '0'))
  return `${month}月${day}日 ${clockText(at)}`
}
