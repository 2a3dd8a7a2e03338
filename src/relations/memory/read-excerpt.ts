import { EMPTY_REPLY } from '#src/agent/types'
import { oneLine } from '#src/runtime/basics/text-rules'
import { parseMemoryList } from './memory-list-rules'
import { type FoundFacts, FULL, NOT_TEXT } from './read-file'

const EXCERPT = 20_000
const MOST_FACTS = 30

const SYSTEM =
  '你在帮用户把一份导入的资料整理进用户的长期记忆。从下面用户提供的内容里，提炼值得长期记住的事实（用户的喜好、经历、关系、约定、人设设定等），每条精炼成一两句话的陈述句。最多 30 条。你的全部输出必须只有一个严格的 JSON 字符串数组（形如 ["……","……"]），不要输出标题、解释、Markdown 代码围栏或任何其他内容，也不要调用工具。'
const REMINDER =
  '\n补充：上一次回复没有只输出 JSON 数组。请重新处理同一份资料，你的全部输出必须只有一个 JSON 字符串数组。'

export interface ExcerptOptions {
  /** Asks the model; the two tries are told apart by their names. */
  request(system: string, text: string, tryName: '' | ':retry'): Promise<string>
  capacity: number
}

const factsOf = (reply: string): string[] | undefined => {
  try {
    return parseMemoryList(reply)
  } catch {
    return undefined
  }
}

/** Reads the beginning of a text, in one question to the model. */
export const readExcerpt = async (text: string, { request, capacity }: ExcerptOptions): Promise<FoundFacts> => {
  const whole = text.trim()
  if (!whole) throw new Error(NOT_TEXT)
  if (capacity < 1) throw new Error(FULL)
  const excerpt = whole.slice(0, EXCERPT)

  let reply = await request(SYSTEM, excerpt, '')
  let facts = factsOf(reply)
  if (!facts) {
    reply = await request(SYSTEM + REMINDER, excerpt, ':retry')
    facts = factsOf(reply)
  }
  if (!facts) {
    const opening = oneLine(reply.replace(EMPTY_REPLY, '')).slice(0, 80) || '空'
    throw new Error(`没能从这个文件整理出记忆条目（模型回复开头：${opening}）。可以再试一次，或换个更小的纯文本文件`)
  }
  if (!facts.length) throw new Error('文件里没有找到值得记住的内容')
  return { items: facts.slice(0, MOST_FACTS), condensed: false, truncated: whole.length > EXCERPT }
}
