import { parseModelJson } from '#src/runtime/basics/loose-json-rules'
import { shortText } from '#src/runtime/basics/value-rules'
import { LINE_LENGTH } from './memory-rules'

/** The facts of a model's answer that was to be a JSON list of texts and nothing else. */
export const parseMemoryList = (reply: string): string[] => {
  const text = reply.replace(/```\w*/g, '')
  const start = text.indexOf('[')
  const end = text.lastIndexOf(']')
  if (start < 0 || end < start) throw new Error('模型没有返回记忆 JSON 数组')
  const list = parseModelJson(text.slice(start, end + 1))
  if (!Array.isArray(list) || list.some((fact) => typeof fact !== 'string')) {
    throw new Error('模型返回的记忆格式不正确')
  }
  return [...new Set(list.map((fact) => shortText(fact, LINE_LENGTH)).filter(Boolean))]
}
