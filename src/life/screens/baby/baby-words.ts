import { listOf, textOf } from '#src/runtime/basics/value-rules'
import { type CareAction, careActionOf } from '../../nursery/event-rules'
import type { Baby, BabyEvent, BabyNeed } from '../../types'
import { BABY_NEED_WORDS } from './needs'

export const BABY_STAGE_WORDS: Record<Baby['stage'], string> = {
  newborn: '新生儿',
  infant: '婴儿期',
  toddler: '幼儿期',
  child: '儿童期',
}

export const BABY_CARE_WORDS: Record<CareAction, string> = {
  feed: '喂饭',
  sleep: '哄睡',
  clean: '清洁',
  play: '陪玩',
  hug: '抱抱',
}

const MILESTONE_WORDS: Record<string, string> = {
  first_smile: '第一次对你笑了',
  rolls_over: '会翻身了',
  first_word: '开口叫人了',
  first_step: '迈出第一步',
  short_sentences: '会说短句子了',
}

const EVENT_WORDS: Record<
  Exclude<BabyEvent['type'], 'CARE_GIVEN' | 'AUTO_CARE_GIVEN' | 'MILESTONE_REACHED'>,
  string
> = {
  BABY_CREATED: '来到这个家',
  OUTING_RECORDED: '出门',
  GIFT_RECEIVED: '收到礼物',
  HEALTH_EPISODE_STARTED: '有点不舒服',
  HEALTH_EPISODE_RESOLVED: '恢复了',
  MEMORY_LEARNED: '记住了',
  DAILY_SNAPSHOT_CREATED: '成长日记',
}

const DAYS_IN_MONTH = 30.44

export const babyAgeText = (days: number): string => {
  if (days < 31) return `${days} 天`
  const months = Math.floor(days / DAYS_IN_MONTH)
  return months < 24 ? `${months} 个月` : `${Math.floor(days / 365)} 岁`
}

export const babyEventLabel = ({ type, actorType, payload }: BabyEvent): string => {
  if (type === 'CARE_GIVEN') {
    const action = careActionOf(payload.action)
    return `${actorType === 'user' ? '你' : 'TA'}${action ? BABY_CARE_WORDS[action] : '照顾'}了`
  }
  if (type === 'AUTO_CARE_GIVEN') {
    const needs = listOf<BabyNeed>(payload.needs).map((need) => BABY_NEED_WORDS[need])
    return needs.length ? `你不在的时候，自动照顾了${needs.join('、')}` : '你不在的时候被自动照顾了'
  }
  return type === 'MILESTONE_REACHED' ? (MILESTONE_WORDS[textOf(payload.flag)] ?? '长大了') : EVENT_WORDS[type]
}
