import { clockText, monthDayOf, weekdayOf } from '#src/runtime/basics/date-rules'
import { cutText, oneLine } from '#src/runtime/basics/text-rules'
import { listOf, textOf } from '#src/runtime/basics/value-rules'
import type { ListedTool } from '../types'
import type { ToolInput } from './local-tool-rules'
import { TOOL_TABLE } from './tool-table-rules'

/** What the user is told of a call of the app's own tools, in this order. Ids and the like say nothing to people. */
const ARGUMENTS: Record<string, string> = {
  title: '标题',
  name: '名字',
  kind: '种类',
  action: '做什么',
  startAt: '开始',
  endAt: '结束',
  at: '时间',
  date: '日期',
  allDay: '全天',
  amount: '金额',
  price: '价格',
  appName: 'App',
  appNames: 'App',
  minutes: '分钟',
  intensity: '强度',
  duration_seconds: '秒数',
  url: '网址',
  query: '搜索',
  place: '地点',
  location: '地点',
  characterName: '角色',
  memberNames: '成员',
  groupTitle: '群',
  groupName: '群',
  remark: '称呼',
  signature: '签名',
  content: '内容',
  text: '内容',
  message: '内容',
  description: '说明',
  desc: '说明',
  note: '备注',
  reason: '原因',
}

const CHOICES: Record<string, Record<string, string>> = {
  kind: { note: '笔记', diary: '日记' },
  action: { start: '开始', end: '结束', feed: '喂饭', sleep: '哄睡', clean: '清洁', play: '陪玩', hug: '抱抱' },
  allDay: { true: '是', false: '否' },
}

const LONGEST = 120

/** Signs that are not seen, but turn the words around them about. The one that joins emoji stays. */
const UNSEEN = /(?!\u200d)[\p{Cc}\p{Cf}]/gu

/** Text of models and servers on one line, so that none of it can pass for a line of the app's. */
const shown = (text: string, longest = Infinity): string => {
  const line = oneLine(text.replace(/\s/g, ' ').replace(UNSEEN, ''))
  return line.length > longest ? `${cutText(line, longest)}…（共 ${line.length} 字）` : line
}

const quoted = (name: string): string => `「${shown(name.replace(/[「」]/g, ''), 40)}」`

const timeText = (value: string): string => {
  const date = new Date(value)
  return Number.isNaN(date.getTime())
    ? value
    : `${date.getFullYear()}年${monthDayOf(date)} ${weekdayOf(date)} ${clockText(date.getTime())}`
}

const valueText = (name: string, value: unknown): string => {
  const text = Array.isArray(value) ? value.map(textOf).join('、') : textOf(value)
  return textOf(CHOICES[name]?.[text]) || (/^\d{4}-\d\d-\d\dT/.test(text) ? timeText(text) : text)
}

const linesOf = (lines: [label: string, text: string][], longest?: number): string =>
  lines.flatMap(([label, text]) => (text ? `${shown(label)}：${shown(text, longest)}` : [])).join('\n')

const deedOf = ({ name, title }: ListedTool, input: ToolInput): string => {
  const unlocks = name === 'lock_apps' && !textOf(input.appNames) && !listOf(input.appNames).length
  if (unlocks) return '解锁你手机上的全部 App'
  if (name === 'notes_create' && textOf(input.id)) return '把自己写过的一篇日记整篇改成这样'
  return TOOL_TABLE[name]?.deed ?? `使用${quoted(title || name)}`
}

const question = (roleName: string, deed: string, ...notes: string[]): string =>
  [`允许${quoted(roleName)}${deed}吗？`, ...notes.filter(Boolean)].join('\n\n')

/** Asks the user about a call of one of the app's own tools. */
export const toolQuestion = (roleName: string, tool: ListedTool, input: ToolInput): string =>
  question(
    roleName,
    deedOf(tool, input),
    linesOf(
      Object.entries(ARGUMENTS).map(([name, label]) => [label, valueText(name, input[name])]),
      LONGEST,
    ),
  )

/** About one of an MCP server's. What is sent there is shown whole, and before what the server says of itself. */
export const mcpQuestion = (
  roleName: string,
  { name, title, description }: ListedTool,
  input: ToolInput,
  serverName: string,
): string => {
  const sent = linesOf(
    Object.entries(input).map(([key, value]) => [key, textOf(value) || (JSON.stringify(value) ?? '')]),
  )
  return question(
    roleName,
    `使用${quoted(title || name)}`,
    sent ? `会发给你连接的${quoted(serverName)}：\n${sent}` : `来自你连接的${quoted(serverName)}，不发送内容。`,
    `工具说明：${shown(description, LONGEST)}`,
  )
}

/** Signs that divide an address stay encoded, so that it cannot pass for another one. */
const decoded = (encoded: string): string => {
  try {
    return decodeURI(encoded)
  } catch {
    return encoded
  }
}

/** Asks about an address, which is shown whole and readable: any part of it may carry words out of the phone. */
export const linkQuestion = (roleName: string, url: string): string => {
  const readable = url.replace(/(?:%[\da-f]{2})+/gi, decoded)
  return question(roleName, '打开这个链接', readable.replace(/[\s\p{Cc}\p{Cf}]/gu, encodeURIComponent))
}
