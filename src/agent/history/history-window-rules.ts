import type { PlatformName } from '#src/platform/types'
import { songPromptBlock } from '#src/voice/music/song-card-rules'
import type { CallMessage } from '../types'
import { journalInstruction, renderAffectionMarkers } from './message-text-rules'
import { estimateTokens } from './token-rules'

const HISTORY_MAX_MESSAGES = 16
export const HISTORY_MAX_TOKENS = 3500
export const IMAGE_TOKENS = 1200

/** Stands for the user where a service expects a word of theirs. */
const CHAT_GOES_ON: CallMessage = {
  role: 'user',
  event: true,
  content: '（这是一条系统事件，不是用户说的话：对话从这里继续。）',
}

/** Many services take no chat that the assistant begins, as one opened by the role's own message. */
export const beginWithUser = (messages: CallMessage[]): CallMessage[] =>
  messages[0]?.role === 'user' ? messages : [CHAT_GOES_ON, ...messages]

/** After its own last message a role would only finish that one, and many services refuse. */
export const endWithUser = (messages: CallMessage[]): CallMessage[] =>
  messages.at(-1)?.role === 'user' ? messages : [...messages, CHAT_GOES_ON]

/**
 * The messages whose pictures the role sees: people compare two, and ask on about them. One that has got no answer yet
 * is seen with their next words only, or a refused one bars the chat.
 */
export const picturesInSight = (messages: CallMessage[]): CallMessage[] => {
  const saidIn = (part: CallMessage[]) => part.filter(({ role, event }) => role === 'user' && !event)
  /** An answer that came only when it was out of sight says nothing of it. */
  const isAnswered = (message: CallMessage): boolean => {
    const later = messages.slice(messages.indexOf(message) + 1)
    const answer = later.findIndex(({ role }) => role === 'assistant')
    return answer >= 0 && saidIn(later.slice(0, answer)).length < 2
  }
  const lately = saidIn(messages).slice(-4)
  return lately.filter((message, at) => message.image && (at >= lately.length - 2 || isAnswered(message))).slice(-2)
}

/** How many stand behind the role's last one. Whoever says much in short messages is heard from the first word on. */
export const countUnanswered = (messages: readonly Pick<CallMessage, 'role'>[]): number =>
  messages.length - 1 - messages.map(({ role }) => role).lastIndexOf('assistant')

/** An answer means little without its question. What a role has written unasked is none. */
const isAnswer = ({ role, proactive }: CallMessage): boolean => role === 'assistant' && !proactive

/** What is left always holds the newest message. */
export const dropLeadingAnswers = <Message extends CallMessage>(messages: readonly Message[]): Message[] =>
  messages.slice(messages.findIndex((message) => !isAnswer(message)))

/** While a song plays, each message brings its lyrics along. Those of the newest are enough. */
const withLyricsOnce = <Message extends CallMessage>(messages: readonly Message[]): Message[] =>
  messages.map((message, at) => {
    const { music } = message
    const isRepeated = music?.lyrics && messages.slice(at + 1).some((later) => later.music?.lyrics === music.lyrics)
    return isRepeated ? { ...message, music: { ...music, lyrics: '见后面的消息' } } : message
  })

/**
 * The newest messages that fit into a request, but at least half of what it holds, and none of them cut: a few words
 * about a long text mean nothing without it.
 */
export const historyWindow = <Message extends CallMessage>(
  messages: readonly Message[],
  platform: PlatformName,
  mostTokens = HISTORY_MAX_TOKENS,
): Message[] => {
  // What made a role speak unasked takes no place beside its words, or a few of them push out the talk.
  const counted = messages.flatMap(({ event }, at) => (event && messages[at + 1]?.proactive ? [] : at))
  const most = Math.max(HISTORY_MAX_MESSAGES, countUnanswered(messages))
  const newest = withLyricsOnce(messages.slice(counted.at(-most)))
  let start = newest.length
  let taken = 0
  let total = 0
  for (let at = newest.length - 1; at >= 0; at--) {
    const message = newest[at] as Message
    const isNewest = at === newest.length - 1
    total += estimateTokens(message.content)
    if (platform === 'ios' && message.music) total += estimateTokens(songPromptBlock(message.music))
    if (platform !== 'web' && message.journal) total += estimateTokens(journalInstruction(message.journal))
    if (message.image && isNewest) total += IMAGE_TOKENS
    if (isAnswer(message) && !isNewest) continue
    if (total > mostTokens && taken >= mostTokens / 2) break
    start = at
    taken = total
  }
  return newest.slice(start)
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
