import { withoutFiles } from '#src/chat/text/file-text-rules'
import { oneLine } from '#src/runtime/basics/text-rules'
import type { CallMessage, ToolContext } from '../types'
import type { LocalTool } from './local-tool-rules'

export const lastUserText = (messages: CallMessage[]): string =>
  oneLine(withoutFiles(messages.filter(({ role }) => role === 'user').pop()?.content ?? ''))

/** What the user's last two messages say. */
const recentUserText = (messages: CallMessage[]): string =>
  messages
    .filter(({ role }) => role === 'user')
    .slice(-2)
    .map(({ content }) => withoutFiles(content))
    .join('\n')
    .trim()
    .slice(-1200)

/** The tools that matter in every exchange, those the talk is about, and those the user names. */
export const selectTools = (messages: CallMessage[], tools: LocalTool[], context: ToolContext): LocalTool[] => {
  const words = recentUserText(messages)
  return tools.filter(({ name, title, inTurn }) => {
    if (inTurn === 'always' || words.toLowerCase().includes(name) || words.includes(title)) return true
    return typeof inTurn === 'function' ? inTurn(words, messages, context) : inTurn?.test(words)
  })
}

/** The tool without which the user's last message cannot be answered. A long text asks nothing so plainly. */
export const demandedTool = (messages: CallMessage[], tools: LocalTool[]): LocalTool | undefined => {
  const text = lastUserText(messages)
  return text.length > 500 ? undefined : tools.find(({ demandedBy }) => demandedBy?.(text))
}
