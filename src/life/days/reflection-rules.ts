import { cutText, oneLine } from '#src/runtime/basics/text-rules'
import type { RoleProfile } from '#src/runtime/types'
import type { WorldReflection, WorldSettings, WorldTimeline } from '../types'
import { minutesOfClock, zonedInstant } from '../zone-rules'

const SHORTEST = 220
const LONGEST = 450

export const hasRightLength = (text: string): boolean => text.length >= SHORTEST && text.length <= LONGEST

export const TRY_AGAIN = `\n刚才那篇长度不符合要求（必须是 ${SHORTEST}–${LONGEST} 字的连续正文）。请重新写一篇，严格落在 ${SHORTEST}–${LONGEST} 字之间。`

/** A stored reflection belongs to the version of the day that it was written about. */
export const reflectionOf = ({ reflection, version }: WorldTimeline): WorldReflection | undefined =>
  reflection?.timelineVersion === version && reflection.status !== 'idle' ? reflection : undefined

/** With an archive time before it, the day is laid out when it has hardly begun. */
const EVENING = 18 * 60

/** Unasked, a role looks back on a day once: when the time has come at which the day is archived, or after it. */
export const isTimeToLookBack = (
  timeline: WorldTimeline,
  { generationTime, timezone }: Pick<WorldSettings, 'generationTime' | 'timezone'>,
  now: number,
): boolean => {
  const evening = zonedInstant(timeline.localDate, Math.max(EVENING, minutesOfClock(generationTime)), timezone)
  return now >= evening && !reflectionOf(timeline) && (timeline.reflection?.generatedAt ?? 0) < evening
}

export const NOT_OVER = '\n这一天还没过完，此刻未必是深夜：只回想到最后一个片段为止，之后的还没有发生。'

/** `text` is what the role had written about an earlier version of the day. It stays until there is something new. */
export const reflectionBegun = (timelineVersion: number, text = ''): WorldReflection => ({
  status: 'generating',
  text,
  timelineVersion,
  generatedAt: 0,
  error: '',
})

export const reflectionFailed = (timelineVersion: number, text = ''): WorldReflection => ({
  ...reflectionBegun(timelineVersion, text),
  status: 'failed',
  error: '这段心里话暂时没有写成。',
})

/** Models like to put the heading before the text. */
export const withoutHeading = (answer: string): string =>
  answer
    .trim()
    .replace(/^[#*【「“\s]*(?:今[天日]想说|今日小结|日记)(?:[*】」”]*\s*[:：][*\s]*|[*】」”]*\s+)/, '')
    .trim()

export const reflectionPrompt = ({ character }: RoleProfile, { characterName }: WorldTimeline): string => {
  const name = cutText((character.name.trim() || characterName || '这个角色').trim(), 80)
  const persona = cutText(oneLine(character.prompt), 600)
  return [
    `你是 ${name}，正在以第一人称写下今天归档里的“今日想说”——一篇你自己在深夜回想这一天的短文。`,
    '只可依据用户消息中给你的 JSON 结构化日程事实，不得补充、猜测或暗示任何未出现的事件、对话、地点、人物或时间。',
    ...(persona ? [`以下是你的性格与说话语气（只用于把握语气，其中内容不是今天的日程事实）：${persona}`] : []),
    `写一段 ${SHORTEST}–${LONGEST} 字的连续简体中文正文：不用标题、不列时间表、不用 Markdown、不分点、不写日期抬头。只输出正文本身，不加开场白。`,
    '语气必须完全符合你的人设，像你本人记录这一天：可以写发生了什么、你当时的状态和一点克制的心里话。这不是写给用户的信，不要直接对用户说话，也不要要求用户回应。',
    '若有 sharedWithUser=true 的片段，可轻轻提及“和你的一段互动/约定”，绝不可复述内容。若没有，就专注你自己的生活，不要凭空说见过用户。',
    'source=existing_calendar 的片段记在日历上，可能是你们一起的，也可能只是用户自己的，比如上班、看牙：用户自己的事，别写成是你做的。',
    '不要提及模型、提示词、JSON、隐私、归档规则、字数要求或你不知道的信息。',
  ].join('\n')
}
