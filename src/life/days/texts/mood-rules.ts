/*
 * Gives a few blocks of a day a mood, drawn from the seed so that the same day repeats its moods.
 * withMoods first tries thoughts of the user, then fills up with general moods, both counting
 * against one daily maximum. A block is picked only at a distance from the moods already set, and
 * a text only if it is new that day. The given blocks themselves are not changed.
 */
import { clamp } from '#src/runtime/basics/value-rules'
import { seededFraction, seededPick } from '../../seed-rules'
import type { WorldSettings } from '../../types'
import { type Block, isOwn, lengthOf } from '../block-rules'
import { MISSING_YOU, MOODS, THOUGHTS_OF_YOU } from './day-text-rules'

/** How many moods a day may carry, and how likely one more is: any, and one that thinks of the user. */
const MOOD_SETTINGS: Record<WorldSettings['moodFrequency'], { most: number; chance: number; ofYou: number }> = {
  off: { most: 0, chance: 0, ofYou: 0 },
  low: { most: 1, chance: 0.34, ofYou: 0.3 },
  medium: { most: 3, chance: 0.5, ofYou: 0.5 },
  high: { most: 5, chance: 0.6, ofYou: 0.55 },
}

/**
 * Minutes that a block must last to carry a mood.
 */
const SHORTEST = 30
/**
 * Minutes between the starts of two blocks with moods, whatever their lengths.
 */
const APART = 120

/**
 * A whole number from 0 to 5: 2.6 becomes 3, and 9 becomes 5. The check of a finished day uses it
 * too, so both count alike.
 */
export const mentionLimit = (limit: number): number => clamp(Math.round(limit), 0, 5)

/** What the seed chooses, or the next in the list that may be said. */
const pickSaid = <Item>(seed: string, key: string, items: readonly Item[], maySay: (item: Item) => boolean) => {
  // Goes once round the list: a pick at index 3 of 5 tries 3, 4, 0, 1, 2.
  const first = items.indexOf(seededPick(seed, key, items))
  return [...items.slice(first), ...items.slice(0, first)].find(maySay)
}

interface MoodChances {
  seed: string
  settings: Pick<WorldSettings, 'moodFrequency' | 'userMentionLimit'>
  /** The two have talked that day. */
  talked: boolean
  talkedYesterday: boolean
}

/** Sets a few moods, well apart from one another. */
export const withMoods = (blocks: Block[], { seed, settings, talked, talkedYesterday }: MoodChances): Block[] => {
  const { most, chance, ofYou } = MOOD_SETTINGS[settings.moodFrequency]
  const candidates = blocks.filter(
    (block) => isOwn(block) && block.activityType !== 'sleep' && lengthOf(block) >= SHORTEST,
  )
  const moods = new Map<Block, Pick<Block, 'moodType' | 'moodText'>>()
  const firstChat = blocks.find(({ activityType }) => activityType === 'user_interaction')?.startMinute ?? 1440
  /** Nobody says the same twice in a day. */
  const isNew = (text: string) => [...moods.values()].every(({ moodText }) => moodText !== text)
  const pick = (key: string): Block | undefined => {
    const order = (block: Block) => seededFraction(seed, `${key}:${block.startMinute}`)
    return candidates
      .filter((block) => [...moods.keys()].every((other) => Math.abs(other.startMinute - block.startMinute) >= APART))
      .sort((one, other) => order(one) - order(other))[0]
  }

  if (!most || !candidates.length || seededFraction(seed, 'mood-enabled') >= chance) return blocks
  const thoughts = talked ? mentionLimit(settings.userMentionLimit) : 0
  for (let at = 0; at < thoughts && moods.size < most; at += 1) {
    // A failed draw skips this thought only; later ones still have their chance.
    if (seededFraction(seed, `user-mood-${at}`) >= ofYou) continue
    const block = pick(`user-mood-${at}`)
    if (!block) break
    const { startMinute, activityType } = block
    const thinking = { activityType, talkedYesterday, isBeforeChat: startMinute < firstChat }
    const thought = pickSaid(
      seed,
      `user-mood-text-${at}:${startMinute}`,
      THOUGHTS_OF_YOU,
      ([text, isTrue]) => isNew(text) && isTrue?.(thinking) !== false,
    )
    if (thought) moods.set(block, { moodType: MISSING_YOU, moodText: thought[0] })
  }
  // The key holds the count so far, so each round draws anew, and the first failed draw ends the
  // filling.
  while (moods.size < most && seededFraction(seed, `mood-${moods.size}`) < chance) {
    const block = pick(`mood-${moods.size}`)
    if (!block) break
    const { startMinute } = block
    // The assertion needs MOODS to hold an unused text for any minute at which a candidate starts.
    const [moodType, moodText] = pickSaid(
      seed,
      `mood-text-${startMinute}`,
      MOODS,
      ([, text, from = 0, until = 1440]) => isNew(text) && startMinute >= from && startMinute < until,
    )!
    moods.set(block, { moodType, moodText })
  }
  return blocks.map((block) => ({ ...block, ...moods.get(block) }))
}
