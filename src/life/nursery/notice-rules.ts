import type { BabyEvent } from '../types'

const MILESTONES: Record<string, string> = {
  first_smile: '第一次笑了',
  rolls_over: '会翻身了',
  first_word: '开口叫人了',
  first_step: '迈出了第一步',
  short_sentences: '会说短句子了',
}

const NOTICES: Partial<Record<BabyEvent['type'], (payload: BabyEvent['payload']) => string>> = {
  MILESTONE_REACHED: ({ flag }) => `成长时刻：${MILESTONES[String(flag)] ?? '又长大了一点'}`,
  HEALTH_EPISODE_STARTED: () => '有点不舒服，记得多照顾一下',
  HEALTH_EPISODE_RESOLVED: () => '已经恢复活力啦',
}

/** What the phone says of an event; nothing for those that are not worth a notice. */
export const babyNoticeText = ({ type, payload }: BabyEvent): string | undefined => NOTICES[type]?.(payload)
