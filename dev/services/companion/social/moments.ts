/*
 * Keeps posts in memory together with their comments, likes and blocks, and decides who may read
 * them. A request's visibility becomes an Audience, a test stored on the post itself, and maySee
 * joins that test with authorship and blocks at each reading. Routes reach a single post through
 * seenBy, which refuses a hidden one. The post and comment functions are also handed out for
 * direct use; they take the speaker as given, so checking the speaker and the right to see is left
 * to the caller.
 */
import { invalid, numberIn, type SocialRoutes, textField } from './conventions'
import {
  characterOf,
  forbidden,
  notFound,
  type Person,
  type Speaker,
  speakerKey,
  speakerView,
  type World,
} from './world'

interface Written extends Speaker {
  id: string
  body: string
  at: number
}

interface Audience {
  visibility: 'friends' | 'public' | 'group' | 'specific'
  /** Asked at every reading: friends and members change. */
  includes(reader: Person): boolean
}

export interface Post extends Written, Audience {
  seq: number
  comments: (Written & { replyToId?: string })[]
  /**
   * Keyed by speakerKey, so a person and each of their characters can hold one like apiece.
   */
  likes: Map<string, Speaker>
}

const writtenView = (written: Written) => ({
  id: written.id,
  body: written.body,
  createdAt: new Date(written.at).toISOString(),
  author: speakerView(written),
})

const commentView = (comment: Post['comments'][number]) => ({ ...writtenView(comment), replyToId: comment.replyToId })

const postView = (post: Post) => ({
  ...writtenView(post),
  seq: String(post.seq),
  visibility: post.visibility,
  likeCount: post.likes.size,
  commentCount: post.comments.length,
})

const friendsOf = (person: Person): Audience => ({
  visibility: 'friends',
  // Reads the author's live friend set: somebody befriended tomorrow can see a post made today.
  includes: (reader) => person.friends.has(reader),
})

/** What people post, and who may see it. A post that somebody may not see does not exist for them. */
export const createMoments = (world: World) => {
  const posts = new Map<string, Post>()
  // Each entry is one direction, blocker first. areApart looks for both directions, so a single
  // block hides the two from each other, and if both have blocked, lifting one still leaves them
  // apart.
  const blocks = new Set<string>()
  let seq = 0

  const blockKey = (blocker: Person, other: Person) => `${blocker.userId} ${other.userId}`
  const areApart = (one: Person, other: Person) => blocks.has(blockKey(one, other)) || blocks.has(blockKey(other, one))
  // The author is let through first because the audience tests for friends and for chosen readers
  // do not include the author.
  const maySee = (me: Person, post: Post) => post.person === me || (post.includes(me) && !areApart(me, post.person))

  const seenBy = (me: Person, postId = ''): Post => {
    const post = posts.get(postId)
    if (!post || !maySee(me, post)) throw notFound('动态')
    return post
  }

  const speakerIn = (me: Person, { characterId }: { characterId?: string }): Speaker => {
    // Called only for its refusal when the character is not one of the caller's. Without a
    // characterId the person speaks as themselves.
    if (characterId) characterOf({ person: me, characterId })
    return { person: me, characterId }
  }

  const audienceIn = (me: Person, body: { visibility?: string; groupId?: string; audience?: unknown }): Audience => {
    const { visibility, groupId, audience } = body
    // A group or a list of readers sent with the wrong visibility is refused rather than ignored,
    // so nobody posts to a wider circle than the request suggests.
    if ((groupId && visibility !== 'group') || (audience && visibility !== 'specific')) throw invalid('可见范围不对')
    if (visibility === 'friends') return friendsOf(me)
    if (visibility === 'public') return { visibility, includes: () => true }
    if (visibility === 'group') {
      // groupOf refuses a caller outside the group. The set it yields is the live one, so a member
      // who joins later can read earlier posts.
      const { members } = world.groupOf(me, groupId)
      return { visibility, includes: (reader) => members.has(reader) }
    }
    if (visibility !== 'specific' || !Array.isArray(audience) || !audience.length) throw invalid('可见范围不对')
    // Resolved once, at posting: one id that is not a friend's refuses the whole post, and later
    // changes among friends do not alter this list.
    const chosen = audience.map((userId) => world.friendOf(me, userId))
    return { visibility, includes: (reader) => chosen.includes(reader) }
  }

  /** Newest first. With `since` it is the page that follows that number, else the last one. */
  const page = (me: Person, query: URLSearchParams, belongs: (post: Post) => boolean) => {
    const limit = numberIn(query, 'limit') ?? 20
    if (limit < 1 || limit > 50) throw invalid('limit 是 1 到 50')
    const since = numberIn(query, 'since')
    // No sorting is needed: a Map keeps insertion order, and posts go in with rising seq.
    const all = [...posts.values()].filter((post) => maySee(me, post) && belongs(post) && post.seq > (since ?? 0))
    // With visible posts 1 to 5 and limit 2, no since gives 5, 4. With since=1 the candidates are
    // 2 to 5 and the page is 3, 2, so the next call can pass since=3. In both cases more than two
    // were found and hasMore is true. The slice is a copy, so reversing it is harmless.
    const shown = since === undefined ? all.slice(-limit) : all.slice(0, limit)
    return { moments: shown.reverse().map(postView), hasMore: all.length > limit }
  }

  const post = (speaker: Speaker, body: string, audience = friendsOf(speaker.person)): Post => {
    const id = world.newId('moment')
    // The number is counted up separately from the size of the map, so deleting a post does not
    // free its seq and a since value held by a reader keeps its meaning.
    posts.set(id, { ...speaker, ...audience, id, seq: ++seq, body, at: world.now(), comments: [], likes: new Map() })
    return posts.get(id)!
  }

  const comment = (under: Post, speaker: Speaker, body: string, replyToId?: string) => {
    // A reply must point at a comment under the same post; an id from another post counts as not
    // found.
    if (replyToId && !under.comments.some(({ id }) => id === replyToId)) throw notFound('评论')
    const written = { ...speaker, id: world.newId('comment'), body, at: world.now(), replyToId }
    under.comments.push(written)
    return written
  }

  // Makes both like routes. Repeating either one changes nothing further, and taking a like back
  // needs the same characterId that gave it, since that is part of the key.
  const setLike =
    (on: boolean): SocialRoutes[string] =>
    ({ me, ids, body }) => {
      const { likes } = seenBy(me, ids[0])
      const speaker = speakerIn(me, body)
      if (on) likes.set(speakerKey(speaker), speaker)
      else likes.delete(speakerKey(speaker))
      return {}
    }

  const setBlock =
    (on: boolean): SocialRoutes[string] =>
    ({ me, ids: [userId = ''] }) => {
      const other = world.people.get(userId)
      if (!other) throw notFound('用户')
      if (other === me) throw invalid('不能屏蔽自己')
      blocks[on ? 'add' : 'delete'](blockKey(me, other))
      return {}
    }

  const routes: SocialRoutes = {
    'GET /v1/social/moments/feed': ({ me, query }) =>
      page(me, query, ({ person, visibility }) => visibility !== 'public' || person === me || me.friends.has(person)),
    'GET /v1/social/moments/square': ({ me, query }) => page(me, query, ({ visibility }) => visibility === 'public'),
    'GET /v1/social/moments/users/:id': ({ me, ids, query }) =>
      page(me, query, ({ person }) => person.userId === ids[0]),

    'GET /v1/social/moments/:id': ({ me, ids }) => {
      const found = seenBy(me, ids[0])
      // Applied to comments and likes one by one: a reader may see the post and still not see what
      // somebody they are apart from has added under it.
      const isNear = ({ person }: Speaker) => !areApart(me, person)
      return {
        moment: postView(found),
        comments: found.comments.filter(isNear).map(commentView),
        likes: [...found.likes.values()].filter(isNear).map(speakerView),
      }
    },

    'POST /v1/social/moments': ({ me, body }) => {
      // The speaker, text and audience are all worked out before post runs, so a refusal in any of
      // them stores nothing and uses up no number.
      const posted = post(speakerIn(me, body), textField(body.body, 5000), audienceIn(me, body))
      world.happenings.emit('posted', posted.id)
      return { moment: postView(posted) }
    },

    'DELETE /v1/social/moments/:id': ({ me, ids }) => {
      const { id, person } = seenBy(me, ids[0])
      if (person !== me) throw forbidden('只能删除自己的动态')
      posts.delete(id)
      return {}
    },

    'POST /v1/social/moments/:id/comments': ({ me, ids, body }) => ({
      comment: commentView(comment(seenBy(me, ids[0]), speakerIn(me, body), textField(body.body, 500), body.replyToId)),
    }),

    'PUT /v1/social/moments/:id/like': setLike(true),
    'DELETE /v1/social/moments/:id/like': setLike(false),
    'PUT /v1/social/moment-blocks/:id': setBlock(true),
    'DELETE /v1/social/moment-blocks/:id': setBlock(false),
  }

  return { routes, posts, post, comment, maySee }
}
