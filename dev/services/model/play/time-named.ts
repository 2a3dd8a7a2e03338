import { parseChineseNumber } from '#src/agent/lock/lock-intent-rules'

const NUMBER = '(\\d+|[一二两三四五六七八九十]+)'
const LATER = new RegExp(`(?:${NUMBER}个?|半个?)(分钟|小时|钟头)[之以]?后`)
const DAY = /今[天早晚]|明[天早晚]|后天|(下?)(?:周|星期)([一二三四五六日天])/
const CLOCK = new RegExp(
  `(凌晨|[今明]?早上?|上午|中午|下午|傍晚|[今明]?晚上?)?${NUMBER}(?:点钟?|[:：](?=\\d))(半|\\d+)?`,
)

const WEEK = '一二三四五六日'

const countOf = (numeral = '') => Number(numeral) || parseChineseNumber(numeral)

const fromNow = (minutes: number) => new Date(Date.now() + minutes * 60_000).toISOString()

/** What is left when the time is said. */
export const withoutTime = (text: string): string =>
  [LATER, CLOCK, DAY].reduce((left, time) => left.replace(time, ''), text).replace(/^[，,的\s]+/, '')

const daysUntil = ([name, next, weekday]: RegExpMatchArray, today: string): number => {
  if (!weekday) return ['今', '明', '后'].indexOf(name[0]!)
  const days = WEEK.indexOf(weekday.replace('天', '日')) - WEEK.indexOf(today)
  return next || days < 0 ? days + 7 : days
}

/** What a person on the phone means by it; `sent` begins with the phone's own time: "[12月30日 周三 11:05]". */
export const timeNamed = (text: string, sent: string): string => {
  const [, count, unit] = text.match(LATER) ?? []
  if (unit) return fromNow((count ? countOf(count) : 0.5) * (unit === '分钟' ? 1 : 60))
  const [day, clock, stamp] = [text.match(DAY), text.match(CLOCK), sent.match(/^\[\S+ 周(.) (\d+):(\d+)\]/)]
  if (!stamp || !(day || clock)) return fromNow(60)

  const now = Number(stamp[2]) * 60 + Number(stamp[3])
  const [hour, minute] = clock ? [countOf(clock[2]), clock[3] === '半' ? 30 : Number(clock[3] ?? 0)] : [9, 0]
  const part = (clock?.[1] ?? day?.[0] ?? '').match(/凌晨|早|上午|中午|下午|傍晚|晚/)?.[0]
  // Whoever names no part of the day means no hour that has passed, and none of the night.
  const earliest = day ? 6 * 60 : now + 1
  const isLate = part ? /下|傍|晚/.test(part) || (part === '中午' && hour < 6) : hour * 60 + minute < earliest
  const noon = (isLate && hour < 12) || (part === '晚' && hour === 12) ? 12 * 60 : 0
  const ahead = (day ? daysUntil(day, stamp[1]!) * 1440 : 0) + hour * 60 + minute + noon - now
  const at = Math.floor(Date.now() / 60_000) + ahead + (ahead > 0 ? 0 : 1440)
  // The stamp may be of the minute before; zones differ by whole quarters of an hour.
  return new Date((at - ((at - minute) % 15)) * 60_000).toISOString()
}
