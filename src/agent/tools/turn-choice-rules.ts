import { withoutFiles } from '#src/chat/text/file-text-rules'
import { oneLine } from '#src/runtime/basics/text-rules'
import type { CallMessage, ToolContext } from '../types'
import type { LocalTool } from './local-tool-rules'
import { acceptedOffer, asksForSomething } from './request-rules'

const saidByUser = (messages: CallMessage[]): string[] =>
  messages.filter(({ role }) => role === 'user').map(({ content }) => withoutFiles(content))

export const lastUserText = (messages: CallMessage[]): string => oneLine(saidByUser(messages).pop() ?? '')

const joined = (texts: string[]): string => texts.join('\n').trim().slice(-1200)

/** What the user's last two messages say. */
export const recentUserText = (messages: CallMessage[]): string => joined(saidByUser(messages).slice(-2))

/** What the role had said when the user wrote last. */
const answeredReply = (messages: CallMessage[]): string => {
  const roles = messages.map(({ role }) => role)
  const end = roles.lastIndexOf('assistant', roles.lastIndexOf('user'))
  const begin = roles.lastIndexOf('user', end) + 1
  return end < 0 ? '' : joined(messages.slice(begin, end + 1).map(({ content }) => content))
}

/** What the user wants of the role: by a last message, or by taking up an offer. */
const wishes = (messages: CallMessage[]): string => {
  const asked = saidByUser(messages).slice(-2).filter(asksForSomething)
  return joined([acceptedOffer(answeredReply(messages), lastUserText(messages)), ...asked])
}

/** The tools that matter in every exchange, those that the user may want, and those that the user names. */
export const selectTools = (messages: CallMessage[], tools: LocalTool[], context: ToolContext): LocalTool[] => {
  const said = recentUserText(messages)
  const wanted = wishes(messages)
  return tools.filter(({ name, title, inTurn }) => {
    if (inTurn === 'always' || said.toLowerCase().includes(name) || said.includes(title)) return true
    return typeof inTurn === 'function' ? inTurn(wanted, messages, context) : inTurn?.test(wanted)
  })
}

/** Speech stands in quotation marks, what somebody does in brackets or asterisks. */
const TELLS_STORY = /[「『“"（(【*]/

/**
 * The tool without which the user's last message cannot be answered. A long text asks nothing so plainly, and who wakes
 * up in a story and asks where he is means no place on a map.
 */
export const demandedTool = (messages: CallMessage[], tools: LocalTool[]): LocalTool | undefined => {
  const text = lastUserText(messages)
  const isStory = TELLS_STORY.test(answeredReply(messages) + text)
  return text.length > 500 || isStory ? undefined : tools.find(({ demandedBy }) => demandedBy?.(text))
}
