import { normalizeBaby } from '../baby-rules'
import { seededId, seededPick } from '../seed-rules'
import type { Baby, BabyEvent } from '../types'
import { babyEvent } from './event-rules'

const BABY_APPEARANCE_POOLS: Record<string, string[]> = {
  hair: ['软黑发', '自然卷', '呆毛', '浅棕发'],
  eyes: ['圆眼睛', '杏眼', '亮亮的眼睛', '弯弯的笑眼'],
  cheek: ['苹果肌', '婴儿肥', '小酒窝'],
}

const BABY_TEMPERAMENT_POOLS: Record<string, string[]> = {
  appetite: ['胃口小', '胃口一般', '胃口好'],
  sleep: ['睡得浅', '睡得安稳', '嗜睡'],
  activity: ['安静', '活泼', '精力旺盛'],
}

const traitsOf = (seed: string, pools: Record<string, string[]>): string[] =>
  Object.entries(pools).map(([key, words]) => seededPick(seed, key, words))

export interface Birth extends Pick<Baby, 'coParentCharacterId' | 'name' | 'origin' | 'timezone'> {
  now: number
}

/** The same parent, name and moment always give the same baby. Nothing is stored yet. */
export const createBaby = ({ now, ...given }: Birth): { baby: Baby; event: BabyEvent } => {
  const { id, name, origin } = normalizeBaby({ ...given, bornAt: now }, { now, timeZone: given.timezone })
  const appearanceSeed = seededId('aseed', `${id}:appearance`)
  const temperamentSeed = seededId('tseed', `${id}:temperament`)
  const baby = normalizeBaby(
    {
      ...given,
      id,
      bornAt: now,
      appearanceSeed,
      temperamentSeed,
      appearanceTraits: traitsOf(appearanceSeed, BABY_APPEARANCE_POOLS),
      temperamentTraits: traitsOf(temperamentSeed, BABY_TEMPERAMENT_POOLS),
    },
    { now, timeZone: given.timezone },
  )
  const event = babyEvent(baby, {
    type: 'BABY_CREATED',
    actorType: 'user',
    at: now,
    key: 'created',
    payload: { name, origin },
  })
  return { baby, event }
}
