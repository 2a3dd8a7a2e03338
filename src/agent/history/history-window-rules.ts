import type { PlatformName } from '#src/platform/types'
import { songPromptBlock } from '#src/voice/music/song-card-rules'
import type { CallMessage } from '../types'
import { journalInstruction, renderAffectionMarkers } from './message-text-rules'
import { estimateTokens } from './token-rules'

const HISTORY_MAX_MESSAGES = 16
export const HISTORY_MAX_TOKENS = 3500
export const IMAGE_TOKENS = 1200

/** Stands for the user where a service expects a word of theirs. */
export const CHAT_GOES_ON: CallMessage = {
  role: 'user',
  content: '（这是一条系统事件，不是用户说的话：对话从这里继续。）',
}

/** After its own last message a role would only finish that one, and many services refuse. */
export const endWithUser = (messages: CallMessage[]): CallMessage[] =>
  messages.at(-1)?.role === 'user' ? messages : [...messages, CHAT_GOES_ON]

/** Services expect the user to begin; what is left always holds the newest message. */
export const dropLeadingReplies = <Message extends CallMessage>(messages: readonly Message[]): Message[] => {
  const firstOfUser = messages.findIndex((message) => message.role === 'user')
  return messages.slice(firstOfUser < 0 ? -1 : firstOfUser)
}

/** The newest messages that fit into a request; it begins with the user and always holds the newest one. */
export const historyWindow = <Message extends CallMessage>(
  messages: readonly Message[],
  platform: PlatformName,
): Message[] => {
  const window: Message[] = []
  let total = 0
  for (let at = messages.length - 1; at >= 0 && window.length < HISTORY_MAX_MESSAGES; at--) {
    const message = messages[at] as Message
    let cost = estimateTokens(message.content)
    if (platform === 'ios' && message.music) cost += estimateTokens(songPromptBlock(message.music))
    if (platform !== 'web' && message.journal) cost += estimateTokens(journalInstruction(message.journal))
    if (message.image && !window.length) cost += IMAGE_TOKENS
    if (window.length && total + cost > HISTORY_MAX_TOKENS) break
    window.unshift(message)
    total += cost
  }
  // A few words after a long text are about it, and without it they mean nothing.
  const isAlone = window.length === 1 && total <= HISTORY_MAX_TOKENS / 2
  const followsLongText = total + estimateTokens(messages.at(-2)?.content) > HISTORY_MAX_TOKENS
  return dropLeadingReplies(isAlone && followsLongText ? messages.slice(-3) : window)
}

/** The phone chat: journal pages live in the journal, hand-written markers read as words. Only what differs is copied. */
export const chatViewMessages = <Message extends CallMessage>(messages: readonly Message[]): Message[] =>
  messages
    .filter((message) => message.role !== 'user' || !message.journal)
    .map((message) => {
      if (message.role !== 'assistant') return message
      const content = renderAffectionMarkers(message.content)
      const voiceFollowup = message.voiceFollowup && renderAffectionMarkers(message.voiceFollowup)
      const same = content === message.content && voiceFollowup === message.voiceFollowup
      return same ? message : { ...message, content, voiceFollowup }
    })

/** One of the user's last two messages is about the shared journal. */
export const hasJournalIntent = (messages: CallMessage[]): boolean =>
  messages
    .filter((message) => message.role === 'user')
    .slice(-2)
    .some((message) => message.journal || /手[帐账]|共同日记|写[\s\S]{0,8}日记/.test(message.content))
