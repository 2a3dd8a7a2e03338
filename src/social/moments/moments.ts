import { shortText } from '../../runtime/basics/value-rules'
import type { Runtime } from '../../runtime/runtime'
import type { Moment, MomentComment, MomentVisibility, MomentVoice } from '../types'
import { distinctTexts, MAX_MOMENT_CHARS, normalizeMomentImages, normalizeMomentVoice } from './moment-rules'

export interface NewMoment {
  /** "user" or a role's id. */
  authorId: string
  text: string
  images?: string | string[]
  voice?: Partial<MomentVoice> | null
  hiddenFromIds?: string[]
  /** Who may see it on the server; without one the post stays on the phone. */
  audience?: MomentVisibility | null
}

/**
 * The one timeline of the user, the roles and the server's mirrors. A change to a mirror goes to the server first.
 * Every refresh replaces the mirrors, so keep a moment's id across a wait, never the moment.
 */
export interface Moments {
  findMoment(momentId: string): Moment | undefined
  /** Fails with "这条动态不存在了". */
  requireMoment(momentId: string): Moment
  /** In stored order, without the mirrors of other accounts and of blocked users. */
  shownMoments(): Moment[]
  /** Only plain text goes to the server; pictures and voices stay on the phone. */
  postMoment(draft: NewMoment): Promise<Moment>
  addComment(momentId: string, comment: Omit<MomentComment, 'id' | 'createdAt'>): Promise<void>
  setLike(momentId: string, authorId: string, on: boolean): Promise<void>
  deleteMoment(momentId: string): Promise<void>
  /** Saves, and tells the screens. */
  saveMoments(): Promise<void>
  /** The name that the user's comments and likes carry. */
  userName(): string
}

const MOST_MOMENTS = 100

export const createMoments = (rt: Runtime): Moments => {
  const db = () => rt.records.db()
  const findMoment = (momentId: string) => db().moments.find(({ id }) => id === momentId)
  const userName = () => rt.records.settings().character.userName.trim() || '你'

  const requireMoment = (momentId: string) => {
    const moment = findMoment(momentId)
    if (!moment) throw new Error('这条动态不存在了')
    return moment
  }

  const saveMoments = async () => {
    try {
      await rt.records.persistDb()
    } finally {
      rt.phone.events.emit('morvik-moments-changed')
    }
  }

  return {
    findMoment,
    requireMoment,
    saveMoments,
    userName,

    shownMoments() {
      const blocked = rt.serverMoments.blocked()
      return db().moments.filter(
        (moment) => rt.serverMoments.visible(moment) && !(moment.server && blocked.includes(moment.server.userId)),
      )
    },

    async postMoment({ authorId, text, audience, ...draft }) {
      const content = shortText(text, MAX_MOMENT_CHARS)
      const images = normalizeMomentImages(draft.images)
      const voice = normalizeMomentVoice(draft.voice)
      const hiddenFromIds = distinctTexts(draft.hiddenFromIds)
      const isPlainText = !images.length && !voice
      if (isPlainText && !content) throw new Error('朋友圈内容不能为空')
      if (isPlainText && audience && rt.socialApi.configured()) {
        return rt.serverMoments.post(authorId, text, audience, hiddenFromIds)
      }
      const moment: Moment = {
        id: `moment_${rt.newId()}`,
        authorId,
        content,
        image: images[0] ?? '',
        images,
        voice,
        createdAt: rt.phone.clock.now(),
        likes: [],
        comments: [],
        hiddenFromIds,
      }
      db().moments = [...db().moments, moment].slice(-MOST_MOMENTS)
      await saveMoments()
      return moment
    },

    async addComment(momentId, comment) {
      const before = requireMoment(momentId)
      const { authorId, content, replyToId } = comment
      const sent = before.server && (await rt.serverMoments.comment(before, authorId, content, replyToId))
      const comments = findMoment(momentId)?.comments
      // A refresh may have brought it already.
      if (!comments || comments.some(({ id }) => id === sent?.id)) return
      comments.push({ id: sent?.id || rt.newId(), ...comment, createdAt: rt.phone.clock.now() })
      await saveMoments()
    },

    async setLike(momentId, authorId, on) {
      const before = requireMoment(momentId)
      if (before.server) await rt.serverMoments.like(before, authorId, on)
      const moment = findMoment(momentId)
      if (!moment || moment.likes.includes(authorId) === on) return
      if (on) {
        moment.likes.push(authorId)
        moment.likeNames?.push(authorId === 'user' ? userName() : rt.roles.profileName(authorId))
      } else {
        const at = moment.likes.indexOf(authorId)
        moment.likes.splice(at, 1)
        moment.likeNames?.splice(at, 1)
      }
      await saveMoments()
    },

    async deleteMoment(momentId) {
      const moment = findMoment(momentId)
      if (moment?.server) await rt.serverMoments.remove(moment)
      db().moments = db().moments.filter(({ id }) => id !== momentId)
      await saveMoments()
    },
  }
}
