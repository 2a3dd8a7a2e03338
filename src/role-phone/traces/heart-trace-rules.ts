import { writtenOn } from '#src/agent/history/message-text-rules'
import { isSilence } from '#src/agent/model/silence-rules'
import { parseModelJson, withoutFence } from '#src/runtime/basics/loose-json-rules'
import { cutText, oneLine } from '#src/runtime/basics/text-rules'
import { clamp, isRecord, numberOf, recordOf, shortText, textOf } from '#src/runtime/basics/value-rules'
import type { Character, Settings } from '#src/runtime/types'
import type { HeartTraceMemo, HeartTraceSettings } from '../types'

export const MAX_MEMOS = 500
export const MAX_MEMO_CHARS = 3000

const DEFAULT_HEART_TRACE_SETTINGS: HeartTraceSettings = {
  daily: true,
  emotion: true,
  time: '22:00',
  idleMinutes: 120,
  cooldownMinutes: 120,
}

/** An emptied field counts as 0. */
const minutes = (value: unknown, least: number, usual: number): number =>
  clamp(Math.round(value === '' ? 0 : numberOf(value, usual)), least, 1440)

export const normalizeHeartTraceSettings = (value: unknown): HeartTraceSettings => {
  const stored = recordOf(value)
  const usual = DEFAULT_HEART_TRACE_SETTINGS
  const time = textOf(stored.time)
  return {
    ...stored,
    daily: stored.daily !== false,
    emotion: stored.emotion !== false,
    time: /^(?:[01]\d|2[0-3]):[0-5]\d$/.test(time) ? time : usual.time,
    idleMinutes: minutes(stored.idleMinutes, 15, usual.idleMinutes),
    cooldownMinutes: minutes(stored.cooldownMinutes, 30, usual.cooldownMinutes),
  }
}

export const heartTracePreview = (content: string): string => cutText(oneLine(content.replace(/~~/g, '')), 70)

export const makeHeartTraceMemo = (
  input: { title?: unknown; content?: unknown },
  id: string,
  createdAt: number,
): HeartTraceMemo => {
  const content = textOf(input.content).trim()
  if (!content) throw new Error('心痕内容不能为空')
  if (content.length > MAX_MEMO_CHARS) throw new Error('一条心痕最多3000字，请分成几条写')
  const title = shortText(input.title, 30) || cutText(heartTracePreview(content), 12) || '未命名'
  return { id, title, content, createdAt }
}

/** Whoever refuses, or says what is to come, speaks of the task. A memo that does so as well is only written again. */
const SPEAKS_OF_TASK = [
  /^好的|[能法来想]写|写(?:好|入|这|一)|心痕|内容|请求|要求|角色|用户|模型|生成|协助|无法|JSON|\bAI\b/i,
  /^(?:很?抱歉|对不起)，[^。\n]*(?:不能|不了|不到|没办法)/,
  /^(?:I['’]m )?sorry, (?:but )?I\b|\b(?:can(?:no|['’])t|unable to) (?:help|assist|write|create|continue)/i,
]

/** The two fields as smaller models write them. */
const IN_LINES = /^\**(?:title|标题)\**[:：]\**(.*)\n+\**(?:content|内容|正文)\**[:：]\**([\s\S]+)$/i

/** What a model wrote as a memo. Smaller ones forget its form; then the words themselves are one, if they are any. */
export const readMemo = (answer: string): { title?: unknown; content?: unknown } => {
  const [json] = /\{[\s\S]*\}/.exec(answer) ?? []
  if (json) {
    const memo = parseModelJson(json)
    if (!isRecord(memo)) throw new SyntaxError('格式未完成')
    return memo
  }
  const words = withoutFence(answer)
  const [, title, content] = IN_LINES.exec(words) ?? []
  if (content) return { title, content }
  const isNone = isSilence(words) || words.includes('{') || SPEAKS_OF_TASK.some((sign) => sign.test(words))
  if (isNone) throw new Error('格式未完成')
  return { content: words }
}

/** What the role wrote last, as its model reads it. It may tell of desire. */
export const lastMemos = ({ phoneMemos = [] }: Character, innocent: boolean): string[] =>
  (innocent ? [] : phoneMemos).slice(-4).map(({ title, content, createdAt }) => {
    const words = cutText(content, 600) + writtenOn(createdAt)
    return heartTracePreview(content).startsWith(title) ? words : `${title}：${words}`
  })

export const MEMO_TOOL = 'write_phone_memo'

export const MEMOS_CHANGED = 'vemo-phone-memos-changed'

const HEART_TRACE_PERSONA =
  '这个心痕只属于你，user看不到，你可以在这里随便写，写你不敢对ta说的话，写你的占有欲、你的不安、你的嫉妒、（有这种心思才写）你对ta身体的渴望、你怀疑ta是不是敷衍你、你计算了ta多久没回消息。语法不需要完整，可以是碎片，几个字，像脑子里闪过的念头来不及组织就记下来了，可以有划掉的内容（用删除线），代表你写了又后悔但没撕掉'

/** Where the role or the user is a minor, or a child is spoken of, nobody is invited to write of bodies. */
export const heartTracePersona = (innocent: boolean): string =>
  innocent ? HEART_TRACE_PERSONA.replace('（有这种心思才写）你对ta身体的渴望、', '') : HEART_TRACE_PERSONA

export const mayWriteMemos = ({ aiPhoneEnabled, tools }: Settings): boolean =>
  aiPhoneEnabled && tools[MEMO_TOOL] !== 'deny'
