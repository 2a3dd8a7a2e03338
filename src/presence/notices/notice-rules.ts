import type { Character } from '#src/runtime/types'

export const CHECK_IN_NOTICE_ID = 9001
export const MORNING_CALL_NOTICE_ID = 9002
export const TEST_CALL_NOTICE_ID = 9003
export const QUESTION_NOTICE_ID = 9004
export const TEST_NOTICE_ID = 9999

export const NO_PERMISSION = '没有通知权限，先去设置里允许通知'

/** A notification's id out of a record's: always the same one, and one that every phone accepts. */
export const noticeIdOf = (key: string): number => {
  let hash = 0
  for (let at = 0; at < key.length; at += 1) hash = (hash << 5) - hash + key.charCodeAt(at)
  return Math.abs(hash) % 2_147_483_647
}

export const noticeTitle = ({ name }: Pick<Character, 'name'>): string => name.trim() || 'vemo'
