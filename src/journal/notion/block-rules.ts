import { cutText, oneLine } from '#src/runtime/basics/text-rules'
import { listOf, recordOf, textOf } from '#src/runtime/basics/value-rules'
import { splitUtf16Chunks, utf8ByteLength } from '#src/runtime/storage/text-rules'
import { type ArchiveMemory, type ArchiveThread, UNKNOWN_ROLE } from '../backup/archive-rules'
import { timeInBrackets } from '../backup/markdown-rules'

const TEXT_CHARS = 2000
const REQUEST_BLOCKS = 100
/** Notion takes 500 KB in a request; a hundred long paragraphs in Chinese are more. */
const REQUEST_BYTES = 450_000

const textItem = (text: string) => ({ type: 'text', text: { content: cutText(text, TEXT_CHARS) } })

export const notionText = (text: string) => [textItem(text)]

const splitForNotion = (text: string): string[] => (text ? splitUtf16Chunks(text, TEXT_CHARS) : [''])

/** The speaker opens the first of them, in bold. */
export const paragraphsOf = (text: string, speaker = ''): object[] =>
  splitForNotion(text).map((piece, at) => {
    const opening = speaker && at === 0 ? [{ ...textItem(speaker), annotations: { bold: true } }] : []
    return { object: 'block', type: 'paragraph', paragraph: { rich_text: [...opening, textItem(piece)] } }
  })

/** The thread's blocks, in as few requests as Notion takes. */
export const threadBlocks = ({ messages }: ArchiveThread): object[][] => {
  const slices: object[][] = [[]]
  let bytes = 0
  for (const { who, time, text } of messages) {
    for (const block of paragraphsOf(text, `${who}${timeInBrackets(time)}：`)) {
      const size = utf8ByteLength(JSON.stringify(block))
      if (slices[slices.length - 1]!.length === REQUEST_BLOCKS || bytes + size > REQUEST_BYTES) {
        slices.push([])
        bytes = 0
      }
      slices[slices.length - 1]!.push(block)
      bytes += size
    }
  }
  return slices
}

/** Notion refuses a comma here. */
const select = (name: string) => ({ select: { name: cutText(name.replace(/,/g, '，'), 100) || UNKNOWN_ROLE } })
const date = (at: number) => ({ date: at > 0 ? { start: new Date(at).toISOString() } : null })

const lastLineSummary = ({ messages }: ArchiveThread): string => {
  const last = messages[messages.length - 1]
  return last ? cutText(oneLine(`${last.who}：${last.text}`), 180) : '（空对话）'
}

export const NOTION_CHAT_DB = {
  title: 'vemo · 聊天记录',
  properties: {
    标题: { title: {} },
    角色: { select: {} },
    类型: { select: {} },
    消息数: { number: {} },
    最后更新: { date: {} },
    摘要: { rich_text: {} },
    记录ID: { rich_text: {} },
  },
}

export const threadProperties = (thread: ArchiveThread) => ({
  标题: { title: notionText(thread.title) },
  角色: select(thread.characterName),
  类型: select(thread.kind),
  消息数: { number: thread.messages.length },
  最后更新: date(thread.updatedAt),
  摘要: { rich_text: notionText(lastLineSummary(thread)) },
  记录ID: { rich_text: notionText(thread.id) },
})

export const NOTION_MEMORY_DB = {
  title: 'vemo · 长期记忆',
  properties: { 内容: { title: {} }, 角色: { select: {} }, 来源: { select: {} }, 记录时间: { date: {} } },
}

export const memoryProperties = (memory: ArchiveMemory) => ({
  内容: { title: notionText(memory.content) },
  角色: select(memory.characterName),
  来源: select(memory.source),
  记录时间: date(memory.createdAt),
})

const plainText = (items: unknown): string =>
  listOf(items)
    .map(recordOf)
    .map((item) => textOf(item.plain_text) || textOf(recordOf(item.text).content))
    .join('')

/** Equal for two pages of the memory database that say the same. Notion keeps the minute of a time. */
export const memoryTextOf = (properties: unknown): string => {
  const { 内容, 角色, 来源, 记录时间 } = recordOf(properties)
  const [role, source] = [角色, 来源].map((property) => recordOf(recordOf(property).select).name)
  const minute = Math.floor(Date.parse(textOf(recordOf(recordOf(记录时间).date).start)) / 60_000)
  return JSON.stringify([plainText(recordOf(内容).title), role, source, minute])
}

export const resultsOf = (answer: Record<string, unknown>) =>
  listOf(answer.results)
    .map(recordOf)
    .filter(({ in_trash }) => !in_trash)

export const threadIdOf = (page: Record<string, unknown>): string =>
  plainText(recordOf(recordOf(page.properties).记录ID).rich_text)

/** Told by its columns: the ids of its databases stay on the phone that made them. */
export const isOfArchive = (page: Record<string, unknown>): boolean => {
  const columns = recordOf(page.properties)
  return '记录ID' in columns || ['角色', '来源', '记录时间'].every((name) => name in columns)
}

export const notionPageTitle = (page: Record<string, unknown>): string => {
  const property = Object.values(recordOf(page.properties))
    .map(recordOf)
    .find(({ title }) => Array.isArray(title))
  return plainText(property?.title).trim() || textOf(recordOf(page.child_page).title) || '未命名页面'
}

export const notionBlockText = (block: Record<string, unknown>): string => {
  const { rich_text, checked, title } = recordOf(block[textOf(block.type)])
  if (block.type === 'child_page') return `子页面：${textOf(title) || '未命名'}`
  const text = plainText(rich_text)
  if (!text) return ''
  if (block.type === 'to_do') return `${checked ? '☑' : '☐'} ${text}`
  if (block.type === 'bulleted_list_item') return `• ${text}`
  return block.type === 'numbered_list_item' ? `1. ${text}` : text
}
