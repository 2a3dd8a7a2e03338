import { eachOnce } from '#src/runtime/basics/list-rules'
import { listOf, numberOf, oneOf, recordOf, textOf } from '#src/runtime/basics/value-rules'
import { displayNameOf, nameOf, readList } from '../../server/reply-rules'
import { bySeq, compareSeq } from '../../server/seq-rules'
import type { Moment, MomentBrowseCursor, MomentComment, MomentServerInfo } from '../../types'
import { isForFew } from '../few-readers-rules'
import { removeComment } from '../moment-rules'
import { isOutsider } from '../outsider-rules'

/** Moments of the companion server in the shape of local ones. */

export type Mirror = Moment & { authorName: string; server: MomentServerInfo }

/** The account that fetches. */
export interface Viewer {
  userId: string
  scope: string
}

export const DAILY_BROWSE_CAP = 10

const VISIBILITIES = ['friends', 'public', 'group', 'specific'] as const

const timeOf = (value: unknown): number => Date.parse(textOf(value)) || 0

const readAuthor = (value: unknown, viewer: Viewer) => {
  const author = recordOf(value)
  const userId = textOf(author.userId)
  const characterId = textOf(author.characterId)
  const actor = characterId || 'user'
  return {
    userId,
    characterId,
    id: userId === viewer.userId ? actor : `server:${userId}:${actor}`,
    name: (characterId && nameOf(author.characterName).trim()) || displayNameOf(author, '朋友'),
  }
}

const readComments = (list: unknown, viewer: Viewer): MomentComment[] => {
  const comments = readList(list, recordOf).map((comment) => {
    const author = readAuthor(comment.author, viewer)
    return {
      id: textOf(comment.id),
      authorId: author.id,
      authorName: author.name,
      content: textOf(comment.body),
      createdAt: timeOf(comment.createdAt),
      replyToId: textOf(comment.replyToId),
    }
  })
  return eachOnce(comments).map(({ replyToId, ...comment }) => {
    const replyToName = comments.find(({ id }) => id === replyToId)?.authorName
    return { ...comment, ...(replyToId && { replyToId, ...(replyToName && { replyToName }) }) }
  })
}

/** Null for an answer without a moment in it. */
export const readMirror = (detail: Record<string, unknown>, viewer: Viewer): Mirror | null => {
  const moment = recordOf(detail.moment)
  const id = textOf(moment.id)
  if (!id) return null
  const author = readAuthor(moment.author, viewer)
  const likers = eachOnce(readList(detail.likes, (liker) => readAuthor(liker, viewer)))
  return {
    id: `server_${id}`,
    authorId: author.id,
    authorName: author.name,
    content: textOf(moment.body),
    image: '',
    images: [],
    voice: null,
    createdAt: timeOf(moment.createdAt),
    likes: likers.map((liker) => liker.id),
    likeNames: likers.map((liker) => liker.name),
    comments: readComments(detail.comments, viewer),
    hiddenFromIds: [],
    server: {
      id,
      scope: viewer.scope,
      userId: author.userId,
      characterId: author.characterId,
      seq: textOf(moment.seq),
      visibility: oneOf(moment.visibility, VISIBILITIES) ?? 'friends',
      own: author.userId === viewer.userId,
      likeCount: numberOf(moment.likeCount),
      commentCount: numberOf(moment.commentCount),
    },
  }
}

/** A page of the feed, each moment once, without comments and likes. */
export const readPage = (moments: unknown, viewer: Viewer): Mirror[] =>
  eachOnce(listOf(moments).flatMap((moment) => readMirror({ moment }, viewer) ?? []))

/** Our own older posts, which this page does not show: no refresh would bring them again. */
export const isBeyondPage = (
  { server }: Moment,
  { scope }: Viewer,
  page: { moments: Mirror[]; hasMore: boolean; isPublic: boolean },
): boolean => {
  if (!server?.own || server.scope !== scope) return false
  if (page.isPublic && server.visibility !== 'public') return true
  return page.hasMore && page.moments.every((shown) => compareSeq(server.seq, shown.server.seq) < 0)
}

/** A post of an account that this phone has left: no other account gets it from the server. */
export const asLocalPost = (mirror: Moment, id: string): Moment => {
  const { server: _server, authorName: _name, ...moment } = mirror
  return { ...moment, id: `moment_${id}`, ...(isForFew(mirror) && { forFew: true }) }
}

/** A post that was fetched again may carry another id here, as one of another account or address. */
export const isSamePost = (one: Moment, other: Moment): boolean =>
  one.authorId === other.authorId && one.createdAt === other.createdAt && one.content === other.content

/** Whether the mirror shows all that the post holds; what was said on this phone alone would be lost. */
export const replacesPost = (mirror: Moment, post: Moment): boolean => {
  const isKnown = ({ id }: MomentComment) => mirror.comments.some((comment) => comment.id === id)
  return isSamePost(mirror, post) && post.comments.every((comment) => isOutsider(comment) || isKnown(comment))
}

/** Without what that user wrote or liked under it. */
export const withoutUser = (moment: Moment, userId: string): Moment => {
  const isTheirs = (authorId: string) => authorId.startsWith(`server:${userId}:`)
  const theirs = moment.comments.filter(({ authorId }) => isTheirs(authorId))
  return {
    ...moment,
    comments: theirs.reduce((left, { id }) => removeComment(left, id).comments, moment.comments),
    likes: moment.likes.filter((id) => !isTheirs(id)),
    likeNames: moment.likeNames?.filter((_, at) => !isTheirs(moment.likes[at] ?? '')),
  }
}

/** What the role has not read yet, the oldest first, as far as the day's quota goes. Moves its cursor. */
export const takeBrowseBatch = <Item extends { seq: string }>(
  cursors: Record<string, MomentBrowseCursor>,
  roleId: string,
  items: Item[],
  { day, cap = DAILY_BROWSE_CAP }: { day: string; cap?: number },
): Item[] => {
  const cursor = cursors[roleId] ?? { since: '0', day, count: 0 }
  const used = cursor.day === day ? cursor.count : 0
  const batch = items
    .filter(({ seq }) => compareSeq(seq, cursor.since) > 0)
    .sort(bySeq)
    .slice(0, Math.max(0, cap - used))
  cursors[roleId] = { ...cursor, day, count: used + batch.length, since: batch[batch.length - 1]?.seq ?? cursor.since }
  return batch
}
