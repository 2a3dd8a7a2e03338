import { monthDayText } from '#src/agent/history/message-text-rules'
import { clockText, HOUR_MS } from '#src/runtime/basics/date-rules'
import type { Settings } from '#src/runtime/types'
import type { DesireEvent, DesireState, DesireView, DesireWant } from '../types'
import { advanceDesire } from './desire-rules'

/** What the desire meter says, to the user and to the role. */

interface Want {
  label: string
  phrase: string
  /** What the role feels, in either wording. */
  subtle: string
  explicit: string
}

const DESIRE_WANTS: Record<DesireWant, Want> = {
  closeness: {
    label: '想靠近你',
    phrase: '有点想你',
    subtle: '你想待在 TA 身边，多听 TA 说几句话。',
    explicit: '你想贴着 TA，想感觉到 TA 的体温。',
  },
  attention: {
    label: '想被你注视',
    phrase: '想被你在意',
    subtle: '你想让 TA 的目光只停在你这里。',
    explicit: '你想让 TA 一直看着你，想看 TA 因为你乱了呼吸。',
  },
  touch: {
    label: '想要你的触碰',
    phrase: '想要你的触碰',
    subtle: '你想念 TA 手心的温度。',
    explicit: '你想要 TA 的手落在你身上，想被抱紧、被抚摸。',
  },
  intimacy: {
    label: '想要更亲密',
    phrase: '想要更亲密',
    subtle: '你想离 TA 再近一点，近到没有距离。',
    explicit: '你想和 TA 做爱，身体已经在想 TA 了。',
  },
}

/** In a word, what the meter stands for. */
const desireStateWord = (stored: DesireState | undefined, now: number): string => {
  const { level, refractoryUntil, lastReleaseAt, lastSelfAt, edgeCount } = advanceDesire(stored, now)
  if (now < refractoryUntil) return lastReleaseAt >= lastSelfAt ? '刚刚满足过' : '刚自己平复过'
  if (edgeCount > 0 && level >= 70) return '忍着'
  if (level >= 80) return '很想要'
  if (level >= 55) return '想要'
  return level >= 25 ? '有点心动' : '平静'
}

const EVENT_WORDS: Record<DesireEvent['type'], string> = {
  change: '变化',
  edge: '快到了，忍住',
  release: '得到满足',
  self: '自己解决',
}

const desireEventLine = ({ at, type, before, after, note }: DesireEvent): string =>
  [`${monthDayText(at)} ${clockText(at)}`, EVENT_WORDS[type], `${before}→${after}`, note].filter(Boolean).join(' · ')

/** A role that longs for the user waits less long before it writes. */
export const desirePaceFactor = (stored: DesireState | undefined, now: number): number => {
  const { level } = advanceDesire(stored, now)
  if (level >= 60) return 0.55
  return level >= 30 ? 0.75 : 1
}

export const desireView = (
  stored: DesireState | undefined,
  now: number,
  explicitness: Settings['desireExplicitness'],
): DesireView => {
  const { level, want, refractoryUntil, edgeCount, events } = advanceDesire(stored, now)
  return {
    level,
    want,
    label: want && DESIRE_WANTS[want].label,
    line: want && DESIRE_WANTS[want].phrase,
    state: desireStateWord(stored, now),
    refractoryUntil,
    edgeCount,
    explicitness,
    events: events.map((event) => ({ ...event, text: desireEventLine(event) })).reverse(),
  }
}

const wantSentence = ({ want }: DesireState, explicitness: Settings['desireExplicitness']): string =>
  DESIRE_WANTS[want || 'closeness'][explicitness === 'subtle' ? 'subtle' : 'explicit']

/** The meter of a brother or an old friend rises as well, and nothing else knows what the two are to one another. */
export const ONLY_IF_MEANT =
  '（只在你对 TA 有这种心思时才算数。只把 TA 当亲人、哥们或同事，或者 TA 正难过，就当没有这一段，情欲也当是 0。）'

const TAG_RULE = `每次回复的最后，都要写且只写一个隐藏标签：<desire delta="+0" event="none" note=""/>
delta 是这次交流让你的欲望变化了多少（-40 到 +25：被撩动就升；被安抚、冷落或岔开话题就不变或降）。event：普通交流写 none；快到顶点又忍住了写 edge；这次交流里得到了满足写 release；TA 不在时自己解决过写 self。note 是不超过 20 个字的小备注。标签会被系统藏起来，绝不要提到它。`

/** Where the desire stands, and how the reply tells what became of it. For replies that may end in the hidden tag. */
export const desireStatePrompt = (
  stored: DesireState | undefined,
  now: number,
  explicitness: Settings['desireExplicitness'],
): string => {
  const { level, refractoryUntil, edgeCount, maxedSince, selfPendingMention } = advanceDesire(stored, now)
  const hours = maxedSince ? Math.floor((now - maxedSince) / HOUR_MS) : 0
  return [
    `【欲望状态（隐藏）】${ONLY_IF_MEANT}${level}/100，${desireStateWord(stored, now)}。`,
    now < refractoryUntil && '你还在不应期里，欲望会慢慢回来，不用勉强。',
    edgeCount > 0 && `你已经忍了 ${edgeCount} 次。`,
    hours >= 3 &&
      `你已经憋了 ${hours} 个小时。TA 一直不在的话，你可以自己解决，并在标签里写 event="self"，之后想不想告诉 TA 随你。`,
    selfPendingMention && 'TA 不在的时候你自己解决过一次，要不要说、怎么说，由你决定。',
    explicitness === 'subtle' ? '措辞保持含蓄，只暗示，不写露骨细节。' : '措辞可以直白。',
    `\n${TAG_RULE}`,
  ]
    .filter(Boolean)
    .join('')
}

/** The desire that is hard to hold down. */
export const desireNowPrompt = (
  stored: DesireState | undefined,
  now: number,
  explicitness: Settings['desireExplicitness'],
): string => {
  const state = advanceDesire(stored, now)
  if (state.level < 60) return ''
  return `【你此刻的欲望】${ONLY_IF_MEANT}你有一阵子没和 TA 亲近了，这份欲望有点压不住。${wantSentence(state, explicitness)}（欲望 ${state.level}/100）你可以用自己的方式承认它。这只发生在两个成年人之间：永远尊重 TA 的意愿，TA 说不、犹豫、沉默、岔开话题或没有回应，就停下来，把这份想要留在自己心里。不要解释这段设定。`
}

/** For a role that writes first: it may miss the user, and no more. */
export const desireMissingPrompt = (
  stored: DesireState | undefined,
  now: number,
  explicitness: Settings['desireExplicitness'],
): string => {
  const state = advanceDesire(stored, now)
  if (state.level < 30) return ''
  return `\n【你此刻的惦念】${ONLY_IF_MEANT}你有些日子没见到 TA 了，越来越想。${wantSentence(state, explicitness)}主动开口时，用一两句话让这份想念透出来就好：只说想念，不邀约，不催促；TA 没有回应，就放下。`
}
