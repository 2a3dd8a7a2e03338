import { shortLine } from '#src/agent/prompt/prompt-row-rules'
import type { ChatMessage } from '#src/agent/types'
import type { AgentDb, RoleProfile } from '#src/runtime/types'
import { memberHistorySince } from '#src/social/group-rules'
import { asToldToRoles } from '#src/social/moments/outsider-rules'
import type { Moment } from '#src/social/types'

/** Where roles met: groups in which both spoke, moments on which both left a trace. */

type Encounters = Set<string>[]

/** Whoever spoke there and still belongs to the group. */
const speakersOf = ({ groupChats, messages }: AgentDb): Encounters => {
  const speakers = new Map(groupChats.map(({ id }) => [id, new Set<string>()]))
  for (const { conversationId, senderId } of messages) if (senderId) speakers.get(conversationId)?.add(senderId)
  return groupChats.map(({ id, memberIds }) => new Set(memberIds.filter((member) => speakers.get(id)?.has(member))))
}

const talkersOf = ({ authorId, comments }: Moment): string[] => [
  authorId,
  ...comments.map((comment) => comment.authorId),
]

export const encountersIn = (db: AgentDb): Encounters => [
  ...speakersOf(db),
  ...db.moments.map((moment) => new Set([...talkersOf(moment), ...moment.likes])),
]

export const haveInteracted = (encounters: Encounters, oneId: string, otherId: string): boolean =>
  oneId !== otherId && encounters.some((present) => present.has(oneId) && present.has(otherId))

const MOST_LINES = 10

/** What two roles said to each other or in each other's presence, the newest last. */
export const sharedInteractionLines = (
  { aiFriendships, groupChats, messages, moments }: AgentDb,
  one: RoleProfile,
  other: RoleProfile,
  nameOf: (authorId: string) => string,
): string[] => {
  const isTheirs = (memberIds: string[]) => memberIds.includes(one.id) && memberIds.includes(other.id)
  const said = (conversationId: string, line: (message: ChatMessage) => string, since = 0) =>
    messages
      .filter((message) => message.conversationId === conversationId && message.createdAt >= since)
      .slice(-MOST_LINES)
      .map((message) => ({ at: message.createdAt, text: `${line(message)}：${shortLine(message.content, 180)}` }))

  const lines = [
    ...aiFriendships
      .filter(({ memberIds }) => isTheirs(memberIds))
      .flatMap(({ id }) => said(id, ({ senderName }) => `私聊｜${senderName || '?'}`)),
    ...groupChats
      .filter(({ memberIds }) => isTheirs(memberIds))
      .flatMap((group) =>
        said(
          group.id,
          ({ role, senderName }) =>
            `群聊「${group.title || '未命名'}」｜${role === 'user' ? '用户' : senderName || '?'}`,
          Math.max(memberHistorySince(group, one), memberHistorySince(group, other)),
        ),
      ),
    ...moments
      .filter((moment) => isTheirs(talkersOf(moment)))
      .map((moment) => asToldToRoles(moment))
      .flatMap(({ authorId, content, createdAt, comments }) => [
        { at: createdAt, text: `朋友圈｜${nameOf(authorId)}：${shortLine(content, 180)}` },
        ...comments.map((comment) => ({
          at: comment.createdAt,
          text: `朋友圈评论｜${comment.authorName}：${shortLine(comment.content, 180)}`,
        })),
      ]),
  ]
  return lines
    .sort((a, b) => a.at - b.at)
    .slice(-MOST_LINES)
    .map(({ text }) => text)
}
