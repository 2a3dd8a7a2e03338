import { localToday } from '#src/runtime/basics/date-rules'
import { textHash } from '#src/runtime/basics/text-rules'
import { recordOf, textOf } from '#src/runtime/basics/value-rules'
import { logFailure } from '#src/runtime/log-failure'
import { createQueue } from '#src/runtime/queue'
import type { Runtime } from '#src/runtime/runtime'
import { displayNameOf, readFriend, readGroupName, readList } from '../../server/reply-rules'
import { compareSeq } from '../../server/seq-rules'
import { isRefusedForGood, type SocialMethod, socialPath, statusOf } from '../../server/social-wire'
import type {
  HiddenServerMoment,
  Moment,
  MomentComment,
  MomentVisibility,
  ServerFriend,
  ServerGroupName,
} from '../../types'
import { FEW_READERS_NOTE, isForFew, isKeptFromSome } from '../few-readers-rules'
import { beyondLimit } from '../moment-rules'
import { asToldToRoles, momentExcerpt } from '../outsider-rules'
import {
  asLocalPost,
  DAILY_BROWSE_CAP,
  isBeyondPage,
  isSamePost,
  type Mirror,
  readMirror,
  readPage,
  replacesPost,
  takeBrowseBatch,
  type Viewer,
  withoutUser,
} from './mirror-rules'

export interface BrowsedMoment {
  id: string
  author: string
  userId: string
  characterId: string
  content: string
  /** ISO time. */
  at: string
  /** Set when it was not meant for everybody. */
  readers?: string
}

type SentComment = Pick<MomentComment, 'id' | 'authorName'>

/** The moments of the companion server, mirrored among the local ones. An author is "user" or a role's id. */
export interface ServerMoments {
  /** A mirror is visible only to the account that fetched it. */
  visible(moment: Moment): boolean
  /** Fails with what the person can do about a mirror that cannot be changed now. */
  requireVisible(moment: Moment): void
  /**
   * Replaces the mirrors, but for our own posts that are older than the page. Of refreshes that overlap only the
   * newest writes; the others bring nothing.
   */
  refresh(options?: { source?: 'feed' | 'square' }): Promise<{ hasMore: boolean; moments: Moment[] }>
  /** The server never learns which roles the post is hidden from. */
  post(authorId: string, text: string, audience?: MomentVisibility, hiddenFromIds?: string[]): Promise<Moment>
  /**
   * These three change nothing in the mirror. The comment's id is empty when the server names none; its author's name
   * is the one that other people read.
   */
  comment(moment: Moment, authorId: string, text: string, replyToId?: string): Promise<SentComment>
  like(moment: Moment, authorId: string, on: boolean): Promise<void>
  remove(moment: Moment): Promise<void>
  block(userId: string, blocked?: boolean): Promise<void>
  blocked(): string[]
  /** Empty when none was on a card. */
  nameOfBlocked(userId: string): string
  groups(): Promise<ServerGroupName[]>
  friends(): Promise<ServerFriend[]>
  /** The role's next few of the feed, or the latest of one user. */
  browse(roleId: string, ofUserId?: string): Promise<BrowsedMoment[]>
}

const MOMENTS = '/v1/social/moments'

/** Of other people's posts for few, for each reader. */
const MOST_KEPT_TEXTS = 50

const browsed = (mirror: Mirror): BrowsedMoment => ({
  id: mirror.server.id,
  author: asToldToRoles(mirror).authorName ?? '',
  userId: mirror.server.userId,
  characterId: mirror.server.characterId,
  content: momentExcerpt(mirror.content),
  at: new Date(mirror.createdAt).toISOString(),
  ...(isKeptFromSome(mirror) && { readers: FEW_READERS_NOTE }),
})

export const createServerMoments = (rt: Runtime): ServerMoments => {
  const inTurn = createQueue()
  let refreshes = 0
  let writes = 0

  const db = () => rt.records.db()
  const visible = ({ server }: Moment) => !server || server.scope === rt.socialApi.scope()

  const signIn = async (): Promise<Viewer> => {
    const { userId } = await rt.socialApi.me()
    return { userId, scope: rt.socialApi.scope() }
  }

  const write = async (path: string, method: SocialMethod, body: object = {}, authorId = 'user') => {
    const asRole = authorId !== 'user'
    if (asRole) await rt.socialApi.syncCharacter(authorId)
    try {
      return await rt.socialApi.request(path, method, { ...body, ...(asRole && { characterId: authorId }) })
    } finally {
      writes += 1
    }
  }

  const requireVisible = (moment: Moment) => {
    if (visible(moment)) return
    throw new Error(rt.socialApi.configured() ? '请刷新当前账号的朋友圈' : '这条在服务器上，连上以后才能改')
  }

  const pathOf = (moment: Moment): string => {
    requireVisible(moment)
    return MOMENTS + socialPath`/${moment.server!.id}`
  }

  /** Our own posts of another account stay on the phone, in front, where the limit takes the roles' first. */
  const replaceMirrors = (scope: string, kept: Moment[], mirrors: Moment[] = []) => {
    const left = db().moments.filter(({ server }) => server?.own && server.scope !== scope)
    const dropped = beyondLimit(kept)
    const local = [
      ...left.map((moment) => asLocalPost(moment, rt.newId())),
      ...kept.filter((moment) => !dropped.includes(moment)),
      ...db().moments.filter(({ server }) => !server),
    ]
    db().moments = [...local.filter((post) => !mirrors.some((mirror) => replacesPost(mirror, post))), ...mirrors]
    return rt.moments.saveMoments()
  }

  const hiddenPosts = () => db().hiddenServerMoments ?? []

  const hiddenFrom = (mirror: Mirror): string[] => {
    const { server, content } = mirror
    const isThis = (hidden: HiddenServerMoment) =>
      hidden.id ? hidden.id === server.id : server.own && hidden.textHash === textHash(content.trim())
    const notes = hiddenPosts().filter((hidden) => hidden.baseUrl === rt.socialApi.baseUrl() && isThis(hidden))
    const known = db().moments.filter((moment) => isSamePost(moment, mirror))
    const roleIds = [...notes.map((note) => note.roleIds), ...known.map(({ hiddenFromIds }) => hiddenFromIds)]
    return [...new Set(roleIds.flat())]
  }

  const withHidden = (mirror: Mirror): Mirror => ({ ...mirror, hiddenFromIds: hiddenFrom(mirror) })

  /** The note is saved first: the server may take the post although its answer never comes. */
  const postHidden = async (text: string, roleIds: string[], send: () => Promise<Mirror>): Promise<Mirror> => {
    const note = { baseUrl: rt.socialApi.baseUrl(), id: '', textHash: textHash(text.trim()), roleIds }
    db().hiddenServerMoments = [...hiddenPosts(), note]
    await rt.records.persistDb()
    try {
      const mirror = await send()
      note.id = mirror.server.id
      return mirror
    } catch (error) {
      if (isRefusedForGood(error)) db().hiddenServerMoments = hiddenPosts().filter((other) => other !== note)
      throw error
    }
  }

  const fetchDetail = async ({ server }: Mirror, viewer: Viewer): Promise<Mirror[]> => {
    try {
      const mirror = readMirror(await rt.socialApi.request(MOMENTS + socialPath`/${server.id}`), viewer)
      return mirror?.server.id === server.id ? [mirror] : []
    } catch (error) {
      if (statusOf(error) === 403 || statusOf(error) === 404) return []
      throw error
    }
  }

  const refresh: ServerMoments['refresh'] = async ({ source } = {}) => {
    const nothing = { hasMore: false, moments: [] }
    if (!rt.socialApi.configured()) return nothing
    const own = ++refreshes
    const writesBefore = writes
    const viewer = await signIn()
    const isPublic = source === 'square'
    const reply = await rt.socialApi.request(`${MOMENTS}/${isPublic ? 'square' : 'feed'}?limit=20`)
    const page = { moments: readPage(reply.moments, viewer), hasMore: reply.hasMore === true, isPublic }
    const details = await Promise.all(page.moments.map((listed) => fetchDetail(listed, viewer)))
    if (own !== refreshes) return nothing
    // These answers may be older than what was written meanwhile.
    if (writes !== writesBefore) return refresh({ source })
    const moments = details
      .flat()
      .map(withHidden)
      .sort((a, b) => compareSeq(a.server.seq, b.server.seq))
    noteForFew('user', viewer, moments)
    const older = db().moments.filter((moment) => isBeyondPage(moment, viewer, page))
    await replaceMirrors(viewer.scope, older, moments)
    return { hasMore: page.hasMore, moments }
  }

  const nextOfFeed = async (roleId: string, viewer: Viewer): Promise<Mirror[]> => {
    const day = localToday(rt.phone.clock.now())
    const cursors = { ...db().momentBrowse?.[viewer.scope] }
    const cursor = cursors[roleId]
    if (cursor?.day === day && cursor.count >= DAILY_BROWSE_CAP) return []
    const page = await rt.socialApi.request(MOMENTS + socialPath`/feed?limit=10&since=${cursor?.since ?? '0'}`)
    const items = readPage(page.moments, viewer).map((mirror) => ({ mirror, seq: mirror.server.seq }))
    const batch = takeBrowseBatch(cursors, roleId, items, { day })
    db().momentBrowse = { ...db().momentBrowse, [viewer.scope]: cursors }
    return batch.map(({ mirror }) => mirror)
  }

  const latestOfUser = async (userId: string, viewer: Viewer): Promise<Mirror[]> =>
    readPage((await rt.socialApi.request(MOMENTS + socialPath`/users/${userId}?limit=10`)).moments, viewer)

  /** Their mirrors go, or never come; the roles must go on keeping to themselves what they read there. */
  const noteForFew = (readerId: string, { scope }: Viewer, mirrors: Mirror[]) => {
    const met = mirrors.filter((mirror) => isForFew(mirror) && !mirror.server.own)
    if (!met.length) return
    const cursors = db().momentBrowse?.[scope]
    const cursor = cursors?.[readerId] ?? { day: '', count: 0, since: '0' }
    const words = [...(cursor.forFew ?? []), ...met.map(({ content }) => momentExcerpt(content))]
    const forFew = [...new Set(words)].slice(-MOST_KEPT_TEXTS)
    db().momentBrowse = { ...db().momentBrowse, [scope]: { ...cursors, [readerId]: { ...cursor, forFew } } }
  }

  const listed = async <Entry>(name: 'groups' | 'friends', read: (value: unknown) => Entry): Promise<Entry[]> =>
    rt.socialApi.configured() ? readList((await rt.socialApi.request(`/v1/social/${name}`))[name], read) : []

  return {
    visible,
    requireVisible,
    refresh,

    async post(authorId, text, { visibility = 'friends', groupId, audience } = {}, hiddenFromIds = []) {
      const viewer = await signIn()
      const body = {
        body: text,
        visibility,
        ...(visibility === 'group' && { groupId }),
        ...(visibility === 'specific' && { audience }),
      }
      const send = async () => {
        const mirror = readMirror(await write(MOMENTS, 'POST', body, authorId), viewer)
        if (!mirror) throw new Error('服务器返回无效结果')
        return mirror
      }
      const moment = withHidden(await (hiddenFromIds.length ? postHidden(text, hiddenFromIds, send) : send()))
      db().moments = [...db().moments.filter(({ id }) => id !== moment.id), moment]
      await rt.moments.saveAccepted()
      return moment
    },

    async comment(moment, authorId, text, replyToId) {
      const body = { body: text, ...(replyToId && { replyToId }) }
      const comment = recordOf((await write(`${pathOf(moment)}/comments`, 'POST', body, authorId)).comment)
      return { id: textOf(comment.id), authorName: displayNameOf(recordOf(comment.author)) }
    },

    async like(moment, authorId, on) {
      await write(`${pathOf(moment)}/like`, on ? 'PUT' : 'DELETE', {}, authorId)
    },

    async remove(moment) {
      try {
        await write(pathOf(moment), 'DELETE')
      } catch (error) {
        // An older post of ours may have been deleted from another phone.
        if (statusOf(error) !== 404) throw error
      }
    },

    async block(userId, blocked = true) {
      const { scope } = await signIn()
      const name = db().moments.find(({ server }) => server?.userId === userId)?.authorName
      await write(socialPath`/v1/social/moment-blocks/${userId}`, blocked ? 'PUT' : 'DELETE')
      const others = (db().momentBlocks?.[scope] ?? []).filter((id) => id !== userId)
      db().momentBlocks = { ...db().momentBlocks, [scope]: blocked ? [...others, userId] : others }
      if (blocked && name) db().momentBlockNames = { ...db().momentBlockNames, [userId]: name }
      const own = db().moments.filter(({ server }) => server?.own && server.scope === scope)
      const kept = own.map((moment) => withoutUser(moment, userId))
      await replaceMirrors(scope, kept)
    },

    nameOfBlocked: (userId) => db().momentBlockNames?.[userId] ?? '',
    blocked: () => [...(db().momentBlocks?.[rt.socialApi.scope()] ?? [])],
    groups: () => listed('groups', readGroupName),
    friends: () => listed('friends', readFriend),

    browse: (roleId, ofUserId) =>
      inTurn('browse', async () => {
        const character = rt.roles.findRole(roleId)?.character
        if (!rt.socialApi.configured() || !character || character.dormant || character.momentsMuted) return []
        const viewer = await signIn()
        const found = await (ofUserId ? latestOfUser(ofUserId, viewer) : nextOfFeed(roleId, viewer))
        const mirrors = found.map(withHidden).filter(({ hiddenFromIds }) => !hiddenFromIds.includes(roleId))
        noteForFew(roleId, viewer, mirrors)
        // The cursor has moved; the batch would not come again.
        await logFailure('[moment-browse]', rt.records.persistDb)
        return mirrors.map(browsed)
      }),
  }
}
