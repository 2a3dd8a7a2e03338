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

const CONSENT = /^(?:[好嗯行要来成快]|可以|ok|yes)|[吧呗]$/i
const OFFER = /[?？]|[给帮替]你|那我/

/** "好呀" says nothing by itself: what it takes up is the role's offer right before it. */
const acceptedOffer = (messages: CallMessage[]): string => {
  const answer = lastUserText(messages)
  const before = messages[messages.map(({ role }) => role).lastIndexOf('user') - 1]?.content ?? ''
  return answer.length <= 8 && CONSENT.test(answer) && OFFER.test(before) ? before.slice(-200) : ''
}

/** The tools that matter in every exchange, those the talk is about, and those the user names. */
export const selectTools = (messages: CallMessage[], tools: LocalTool[], context: ToolContext): LocalTool[] => {
  const words = `${acceptedOffer(messages)}\n${recentUserText(messages)}`.trim()
  return tools.filter(({ name, title, inTurn }) => {
    if (inTurn === 'always' || words.toLowerCase().includes(name) || words.includes(title)) return true
    return typeof inTurn === 'function' ? inTurn(words, messages, context) : inTurn?.test(words)
  })
}

/** Speech stands in quotation marks, what somebody does in brackets or asterisks. */
const TELLS_STORY = /[「“"（(*]/

/**
 * The tool without which the user's last message cannot be answered. A long text asks nothing so plainly, and who wakes
 * up in a story and asks where he is means no place on a map.
 */
export const demandedTool = (messages: CallMessage[], tools: LocalTool[]): LocalTool | undefined => {
  const text = lastUserText(messages)
  const isStory = messages.slice(-2).some(({ content }) => TELLS_STORY.test(content))
  return text.length > 500 || isStory ? undefined : tools.find(({ demandedBy }) => demandedBy?.(text))
}
