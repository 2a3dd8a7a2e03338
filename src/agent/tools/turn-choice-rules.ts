import { withoutFiles } from '#src/chat/text/file-text-rules'
import { oneLine } from '#src/runtime/basics/text-rules'
import { countUnanswered } from '../history/history-window-rules'
import type { CallMessage, ToolContext } from '../types'
import type { LocalTool } from './local-tool-rules'
import { acceptedOffer } from './request-rules'

const newestOfUser = (messages: CallMessage[]): CallMessage | undefined =>
  messages.filter(({ role }) => role === 'user').pop()

export const lastUserText = (messages: CallMessage[]): string =>
  oneLine(withoutFiles(newestOfUser(messages)?.content ?? ''))

const wordsOf = ({ content }: CallMessage): string => withoutFiles(content)

/**
 * So many of the user's last messages, and all that the role has not answered yet. What the app tells a role stands
 * among them, and asks for nothing.
 */
const saidLately = (messages: CallMessage[], least: number): CallMessage[] => {
  const saidIn = (part: CallMessage[]) => part.filter(({ role, event }) => role === 'user' && !event)
  const unanswered = saidIn(messages.slice(messages.length - countUnanswered(messages)))
  return saidIn(messages).slice(-Math.max(least, unanswered.length))
}

const joined = (texts: string[]): string => texts.join('\n').trim().slice(-1200)

export const recentUserText = (messages: CallMessage[]): string => joined(saidLately(messages, 2).map(wordsOf))

/** What the role had said when the user wrote last. */
const answeredReply = (messages: CallMessage[]): string => {
  const roles = messages.map(({ role }) => role)
  const end = roles.lastIndexOf('assistant', roles.lastIndexOf('user'))
  const begin = roles.lastIndexOf('user', end) + 1
  return end < 0 ? '' : joined(messages.slice(begin, end + 1).map(({ content }) => content))
}

/** What the user wants of the role: by a last message, or by taking up an offer. A role that goes on by itself may, too. */
const wishes = (messages: CallMessage[]): string => {
  const answers = newestOfUser(messages)?.event ? [] : saidLately(messages, 1).map((one) => oneLine(wordsOf(one)))
  const accepted = (answers.length ? answers : ['']).map((answer) => acceptedOffer(answeredReply(messages), answer))
  return joined([...saidLately(messages, 2).map(wordsOf), ...accepted])
}

/**
 * The tools that matter in every exchange, those that the user may want, and those that the user names. What a role
 * that speaks first is told to do counts like a wish.
 */
export const selectTools = (messages: CallMessage[], tools: LocalTool[], context: ToolContext): LocalTool[] => {
  const { instruction = '' } = context
  const said = recentUserText(messages) + instruction
  const wanted = joined([wishes(messages), instruction])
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
  const isStory = TELLS_STORY.test(answeredReply(messages) + recentUserText(messages))
  return text.length > 500 || isStory ? undefined : tools.find(({ demandedBy }) => demandedBy?.(text))
}
