/*
 * Holds the words the nursery shows and picks the fitting ones for a mood or an event. The tables
 * are keyed by stage, care, need or event type, and two functions choose among them, with a
 * general phrase where nothing fits. No state is kept, so the same baby or event gives the same
 * words as long as its data stays the same.
 */
import { textOf } from '#src/runtime/basics/value-rules'
import { type CareAction, careActionOf } from '../../nursery/event-rules'
import type { Baby, BabyEvent, BabyNeed } from '../../types'
import { pressingNeed } from '../baby/needs'
import type { Hotspot } from '../space/room-space'

export const NURSERY_STAGE_WORDS: Record<Baby['stage'], string> = {
  newborn: '怀里的小团子',
  infant: '会坐会爬的小宝贝',
  toddler: '蹒跚学步的小朋友',
  child: '爱探索的小朋友',
}

export const NURSERY_CARE_WORDS: Record<CareAction, string> = {
  feed: '喂养',
  sleep: '哄睡',
  clean: '清洁',
  play: '陪玩',
  hug: '抱抱',
}

/** How the baby takes it. */
export const CARE_ANSWERS: Record<CareAction, string> = {
  feed: '吃得满足，舒舒服服。',
  sleep: '安静下来，休息一会儿。',
  clean: '换洗好了，清清爽爽。',
  play: '一起玩了一会儿，已经记下啦。',
  hug: '这个抱抱，已经好好收到了。',
}

/**
 * Keyed by plain strings, so the compiler does not notice a flag without words. Whoever looks one
 * up has to bring a fallback.
 */
export const NURSERY_MILESTONE_WORDS: Record<string, string> = {
  first_smile: '第一次对你笑',
  rolls_over: '学会翻身',
  first_word: '第一次开口叫人',
  first_step: '迈出第一步',
  short_sentences: '会说短句子',
}

export type NurseryObject = 'sleep' | 'feed' | 'clean' | 'toys' | 'album' | 'family' | 'growth'

export const NURSERY_HOTSPOTS: readonly Hotspot<NurseryObject>[] = [
  ['sleep', '婴儿床', 18, 25, 31, 20],
  ['feed', '喂养区', 64, 32, 34, 19],
  ['clean', '护理柜', 0, 34, 20, 21],
  ['toys', '玩具篮', 75, 72, 25, 17],
  ['album', '成长相册', 0, 77, 44, 15],
  ['family', '照顾记录', 2, 12, 20, 12],
  ['growth', '慢慢长大', 77, 12, 15, 12],
]

const WANTS: Record<BabyNeed, string> = {
  satiety: '有点饿啦，想吃点东西。',
  energy: '有些困了，想安静休息。',
  comfort: '伸出小手，想要一个抱抱。',
  hygiene: '换洗一下，会更舒服。',
  stimulation: '精神不错，想和你玩一会儿。',
}

export const babyMoodLine = (baby: Baby): string => {
  // Illness comes before any need: an unwell baby that is also hungry gets this line.
  if (baby.wellbeing.healthState === 'unwell') return '今天有点不舒服，来看看宝宝吧。'
  const need = pressingNeed(baby)
  return need ? WANTS[need] : '被好好照顾着，今天也想和你待在一起。'
}

/**
 * Care and milestones are missing on purpose of this table's shape: their words depend on the
 * payload, so nurseryEventLabel builds them itself.
 */
const EVENT_WORDS: Partial<Record<BabyEvent['type'], string>> = {
  BABY_CREATED: '来到这个家',
  AUTO_CARE_GIVEN: '安心托管照顾',
  HEALTH_EPISODE_STARTED: '有点不舒服',
  HEALTH_EPISODE_RESOLVED: '恢复精神',
  DAILY_SNAPSHOT_CREATED: '成长日记',
}

/** What happened, as the family would say it. A keepsake is named like its event. */
export const nurseryEventLabel = (
  { type, actorType, payload }: Pick<BabyEvent, 'type' | 'actorType' | 'payload'>,
  coParent: string,
): string => {
  if (type === 'MILESTONE_REACHED') return NURSERY_MILESTONE_WORDS[textOf(payload.flag)] ?? '成长的一刻'
  if (type !== 'CARE_GIVEN') return EVENT_WORDS[type] ?? '宝宝的小记录'
  const action = careActionOf(payload.action)
  // Whoever is not the user is called by the co-parent's name. A hug from the user reads 你 · 抱抱,
  // and an automatic feed by the other reads 共同养育者（自动照顾） · 喂养 when the co-parent has no name.
  const who = `${actorType === 'user' ? '你' : coParent}${payload.auto ? '（自动照顾）' : ''}`
  return `${who} · ${action ? NURSERY_CARE_WORDS[action] : '照顾'}`
}
