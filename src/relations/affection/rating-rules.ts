import type { ChatMessage } from '#src/agent/types'
import { eventText } from '#src/chat/history/history-view-rules'
import { wordsWithTransfer } from '#src/role-phone/wallet/wallet-rules'
import { parseLooseJson } from '#src/runtime/basics/loose-json-rules'
import { cutText, oneLine } from '#src/runtime/basics/text-rules'
import { clamp, isRecord, numberOf, recordOf, shortText, textOf } from '#src/runtime/basics/value-rules'
import type { RoleProfile } from '#src/runtime/types'
import type { AffectionHistoryEntry } from '../types'
import { AFFECTION_ERROR_LENGTH, safeIntOr, shortReason } from './affection-rules'

/** How a role is asked for its scores, and how its answers are read. */

/** Milliseconds between two attempts at a first rating. */
export const INITIAL_RATING_ATTEMPT_GAP = 10 * 60_000

/** A role whose last attempt followed older rules is asked at once. */
export const CURRENT_RATING_VERSION = 2

export const ratingFailure = (error: unknown, otherwise: string): string =>
  shortText((error as Error).message, AFFECTION_ERROR_LENGTH) || otherwise

/** What a role answers: its first score, or by how much the score changes. */
export interface Rating {
  value: number
  major: boolean
  reason: string
}

const finite = (value: unknown): number | undefined => {
  const number = numberOf(value, Number.NaN)
  return Number.isNaN(number) ? undefined : number
}

/** Ordinary changes are 5 or 10; a small one is none. */
const dailyStep = (change: number): number => Math.sign(change) * clamp(Math.round(Math.abs(change) / 5) * 5, 0, 10)

/** `current` is the score the role was told, null when it has none yet. An answer that makes no sense fails. */
export const parseAffectionRating = (answer: string, current: number | null): Rating => {
  const { score, delta, major, reason } = recordOf(parseLooseJson(answer))
  const total = finite(score)
  const change = current === null ? total : (finite(delta) ?? (total === undefined ? undefined : total - current))
  if (change === undefined) throw new Error(current === null ? '首次好感度评分格式无效' : '好感度评分格式无效')
  const isMajor = current !== null && major === true
  const rating = {
    value: current === null || isMajor ? safeIntOr(change, 0) : dailyStep(change),
    major: isMajor,
    reason: shortReason(reason),
  }
  if (!rating.reason) throw new Error('每次好感度评分都必须留一小句原因')
  return rating
}

export interface PeerRating {
  targetId: string
  score: number
  reason: string
}

const itemsIn = (answer: string): unknown[] => {
  const value = parseLooseJson(answer)
  if (Array.isArray(value)) return value
  if (!isRecord(value)) return (answer.match(/\{[^{}]*\}/g) ?? []).map(parseLooseJson)
  return [value.ratings, value.scores, value.items, value.data].find(Array.isArray) ?? [value]
}

/** The first scores of other roles. Items that make no sense are left out; none at all fails. */
export const parsePeerRatings = (answer: string, targets: RoleProfile[]): PeerRating[] => {
  const nameKey = (name: unknown) => textOf(name).trim().toLowerCase()
  const ratings = new Map<string, PeerRating>()
  for (const item of itemsIn(answer).map(recordOf)) {
    const id = textOf(item.characterId || item.profileId || item.id).trim()
    const name = nameKey(item.characterName || item.name)
    const target =
      targets.find((role) => role.id === id) ?? targets.find((role) => name && nameKey(role.character.name) === name)
    const score = finite(item.score)
    const reason = shortReason(item.reason || item.why || item.note)
    if (!target || ratings.has(target.id) || score === undefined || !reason) continue
    ratings.set(target.id, { targetId: target.id, score: safeIntOr(score, 0), reason })
  }
  if (!ratings.size) throw new Error('其他角色首次评分格式无效')
  return [...ratings.values()]
}

/** The role's last chat lines, the newest last. */
export const ratingChatLines = (messages: readonly ChatMessage[], roleId: string): string =>
  messages
    .filter(({ characterId }) => characterId === roleId)
    .sort((a, b) => a.createdAt - b.createdAt)
    .slice(-36)
    .map((message) => {
      const { role, image, event, eventLabel } = message
      // What the model reads of an event is nobody's words.
      if (event) return `（${eventText(eventLabel)}）`
      const text = oneLine(wordsWithTransfer(message)) || (image ? '[图片]' : '')
      return `${role === 'user' ? 'TA' : '你'}：${cutText(text, 240)}`
    })
    .join('\n')

const FIRST_RULES = `这是第一次评分：没有默认分，也没有可以沿用的基线。任何整数都可以，不设上下限；50 左右是普通，越高越亲近，负数也可以。不要机械地选 50。`

const laterRules = (score: number): string => `当前分数：${score}。
平常的变化只能从 -10、-5、0、+5、+10 里选一个，major 为 false；没有足够新的、独立的信息就选 0。重复的聊天内容、反复提起的同一件事、一再的哄、道歉、夸奖或承诺，都不会再次加分。只有对你们的关系分量极重的新事件（重大的靠近、伤害、背叛、承诺），才可以让 major 为 true，并给出任意整数的 delta；不要滥用。`

const personaText = ({ character }: RoleProfile, heading: string): string => {
  const persona = cutText(character.prompt.trim(), 5000)
  return persona && `${heading}\n${persona}`
}

const roleName = ({ character }: RoleProfile): string => {
  const name = character.name.trim()
  return name ? `「${name}」` : '这个角色'
}

const joined = (...parts: string[]): string => parts.filter(Boolean).join('\n\n')

const STRICT = '只输出严格的 JSON，不要代码块，也不要任何其他文字，格式如下：'

export interface DailyQuestion {
  role: RoleProfile
  /** Empty while the user has told no name. */
  userName: string
  userContext: string
  /** Null before the first rating. */
  score: number | null
  history: AffectionHistoryEntry[]
}

export const dailyRatingPrompt = ({ role, userName, userContext, score, history }: DailyQuestion): string => {
  const reasons = history
    .slice(-5)
    .filter(({ reason }) => reason)
    .map(({ reason }) => `- ${reason}`)
  return joined(
    `你现在只做一件事：站在${roleName(role)}的真实位置，更新一个私人的关系评分。这不是聊天。`,
    personaText(role, '你的人设与关系基线：'),
    userContext,
    `这是你对${userName ? `「${userName}」` : ' TA '}的私人评分，没有上下限，可以是负数，也可以超过 100，50 左右是普通。TA 看不到这个后台，所以完全按你真实的感受打分：不讨好，不为了让谁高兴给高分，也不写给 TA 看的话。`,
    reasons.length ? ['你过去给自己留下的最近理由：', ...reasons].join('\n') : '',
    score === null ? FIRST_RULES : laterRules(score),
    `加分、减分或不变，都要留一小句第一人称的原因。${STRICT}\n${
      score === null ? '{"score":0,"reason":"一小句原因"}' : '{"delta":0,"major":false,"reason":"一小句原因"}'
    }`,
  )
}

export const dailyRatingText = (chatLines: string, isFirst: boolean): string => {
  if (chatLines) return `最近互动（越靠后越新）：\n${chatLines}`
  return isFirst
    ? '最近没有可供参考的新对话。请按你的人设与已有关系背景自由决定首次基础分。'
    : '最近没有可供参考的新对话。按你已有的关系感受判断，通常保持原分。'
}

/** Goes behind the prompt when an answer made no sense. */
export const correctionText = (error: Error): string =>
  `\n\n上一次你的输出无法被解析，问题是：${cutText(error.message, 80)}。这一次只输出上面那一行 JSON 本身，不要加代码块、前后说明或任何多余文字，数字必须是阿拉伯数字。`

export const peerRatingPrompt = (role: RoleProfile): string =>
  joined(
    `你现在只站在${roleName(role)}的真实位置，为刚刚得到的一项能力做初始化。这不是聊天。`,
    personaText(role, '你的人设：'),
    '你刚刚在群聊或朋友圈里真正接触了其他 AI 角色，现在为这第一次接触各建立一个私人的关系评分。它只有你自己看得见；不要给每个人同样的分数。',
    '规则：列出的每个角色现在评一次；没有默认分，也没有上下限，可以是负数、0、正数或超过 100；各自独立地按你的人设、对方给你的印象和你们的互动来判断；每个原因都是一小句真实的第一人称的话，不能为空；这是一次性的基础分，不会每天重评，以后只有特别的互动真的改变了感受才会变。',
    `${STRICT}characterId 原样返回。\n{"ratings":[{"characterId":"原样ID","characterName":"角色名","score":0,"reason":"一小句原因"}]}`,
  )

export const peerRatingText = (targets: { role: RoleProfile; lines: string[] }[]): string =>
  [
    '尚未评分的角色：',
    ...targets.flatMap(({ role, lines }) => [
      `- characterId: ${role.id}`,
      `  characterName: ${role.character.name.trim() || '未命名'}`,
      '  你们已有的互动：',
      ...(lines.length ? lines : ['（目前没有直接互动，按你的人设和对方在名册中的存在感自由判断）']).map(
        (line) => `    ${line}`,
      ),
    ]),
  ].join('\n')
