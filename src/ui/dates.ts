/** The calendar date where the device is, as "YYYY-MM-DD". */
export const toLocalDate = (date = new Date()): string =>
  new Date(date.getTime() - date.getTimezoneOffset() * 60_000).toISOString().slice(0, 10)

/** "09:05"; nothing for a time that is missing. */
export const formatClock = (at?: number | null): string => {
  if (!at) return ''
  const date = new Date(at)
  return [date.getHours(), date.getMinutes()].map((part) => String(part).padStart(2, '0')).join(':')
}
