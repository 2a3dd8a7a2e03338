import { DAY_MS, MINUTE_MS } from '#src/runtime/basics/date-rules'
import { cutText, oneLine } from '#src/runtime/basics/text-rules'
import type { HomeNotice } from '../types'

const HOME_NOTICE_MAX_AGE = 3 * DAY_MS
const SAME_MATTER_MS = 10 * MINUTE_MS
const MOST_KEPT = 12
const MOST_TOLD = 5

export interface NewHomeNotice {
  text: string
  key?: string
  profileId?: string
}

/** The list with that notice; without those that are too old, and without one that it takes the place of. */
export const addHomeNotice = (
  list: readonly HomeNotice[],
  { text, key = '', profileId = '' }: NewHomeNotice,
  now: number,
): HomeNotice[] => {
  const said = cutText(oneLine(text), 300)
  const fresh = list.filter(({ at }) => now - at < HOME_NOTICE_MAX_AGE)
  if (!said) return fresh
  const isSameMatter = (one: HomeNotice) =>
    key && one.key === key && (one.profileId ?? '') === profileId && now - one.at < SAME_MATTER_MS
  const notice: HomeNotice = {
    seq: Math.max(0, ...list.map(({ seq }) => seq)) + 1,
    at: now,
    text: said,
    ...(key && { key }),
    ...(profileId && { profileId }),
  }
  return [...fresh.filter((one) => !isSameMatter(one)), notice].slice(-MOST_KEPT)
}

/** What that role has not been told yet. */
export const pendingHomeNotices = (
  list: readonly HomeNotice[],
  { profileId, seenAt = 0, now }: { profileId: string; seenAt?: number; now: number },
): HomeNotice[] =>
  list
    .filter((one) => one.at > seenAt && now - one.at < HOME_NOTICE_MAX_AGE)
    .filter((one) => !one.profileId || one.profileId === profileId)
    .slice(-MOST_TOLD)

export const noticeAgeText = (at: number, now: number): string => {
  const minutes = Math.max(0, Math.round((now - at) / MINUTE_MS))
  if (minutes < 1) return '刚刚'
  if (minutes < 60) return `${minutes} 分钟前`
  const hours = Math.round(minutes / 60)
  return hours < 24 ? `${hours} 小时前` : `${Math.round(hours / 24)} 天前`
}
