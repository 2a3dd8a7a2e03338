import { clockText, localToday } from '#src/runtime/basics/date-rules'

/** The calendar date where the device is, as "YYYY-MM-DD". */
export const toLocalDate = (date = new Date()): string => localToday(date.getTime())

/** "09:05"; nothing for a time that is missing. */
export const formatClock = (at?: number | null): string => (at ? clockText(at) : '')

/** Goes before a day and its month: the year and that sign, when it is not the present one. */
export const otherYear = (at: number, sign: '年' | '/', now = Date.now()): string => {
  const year = new Date(at).getFullYear()
  return year === new Date(now).getFullYear() ? '' : `${year}${sign}`
}

/** "3/8"; "2025/3/8" in another year. */
export const slashedDay = (at: number): string => {
  const date = new Date(at)
  return `${otherYear(at, '/')}${date.getMonth() + 1}/${date.getDate()}`
}

/** "03月02日 09:05" where the device is, with its year when that is another one; nothing for a time that is missing. */
export const formatDateTime = (at?: number | null): string => {
  if (!at) return ''
  const [, month, day] = localToday(at).split('-')
  return `${otherYear(at, '年')}${month}月${day}日 ${clockText(at)}`
}
