import { shortText } from '#src/runtime/basics/value-rules'
import { logFailure } from '#src/runtime/log-failure'
import { fillUserName } from '#src/runtime/role/user-name-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { Answering } from '../privacy/pass-on-rules'
import { withShownUserName } from '../server/shown-name'
import type { Moment, MomentComment, MomentVisibility, MomentVoice } from '../types'
import {
  beyondLimit,
  distinctTexts,
  isServerMoment,
  MAX_MOMENT_CHARS,
  normalizeMomentImages,
  normalizeMomentVoice,
  removeComment,
  requireAble,
} from './moment-rules'

export interface NewMoment {
  /** "user" or a role's id. */
  authorId: string
  text: string
  images?: string | string[]
  voice?: Partial<MomentVoice> | null
  hiddenFromIds?: string[]
  /** Who may see it on the server; without one the post stays on the phone. */
  audience?: MomentVisibility | null
  /** The chat that asked a role for the post. */
  answering?: Answering
}

type NewComment = Omit<MomentComment, 'id' | 'createdAt'>

/**
 * The one timeline of the user, the roles and the server's mirrors. A change to a mirror goes to the server first.
 * Every refresh replaces the mirrors, so keep a moment's id across a wait, never the moment.
 * A post or comment that cannot be saved is taken back, so that the person's second try does not double it.
 */
export interface Moments {
  findMoment(momentId: string): Moment | undefined
  /** Fails with "这条动态不存在了". */
  requireMoment(momentId: string): Moment
  /**
   * In stored order, without the mirrors of other accounts and of blocked users. Where no server is set up, all that
   * were our own are there.
   */
  shownMoments(): Moment[]
  /**
   * Only plain text goes to the server; pictures and voices stay on the phone. So does what a role writes when the
   * privacy check refuses it.
   */
  postMoment(draft: NewMoment): Promise<Moment>
  addComment(momentId: string, comment: NewComment): Promise<void>
  setLike(momentId: string, authorId: string, on: boolean): Promise<void>
  deleteMoment(momentId: string): Promise<void>
  /** Saves, and tells the screens. */
  saveMoments(): Promise<void>
  /** The same for what the server has taken. It never fails: people already read it, and must not get it twice. */
  saveAccepted(): Promise<void>
  isMomentsMuted(roleId: string): boolean
  /** The name that the user's comments and likes carry. */
  userName(): string
}

export const createMoments = (rt: Runtime): Moments => {
  const db = () => rt.records.db()
  const findMoment = (momentId: string) => db().moments.find(({ id }) => id === momentId)
  const userName = () => rt.records.settings().character.userName.trim() || '你'

  const requireMoment = (momentId: string) => {
    const moment = findMoment(momentId)
    if (!moment) throw new Error('这条动态不存在了')
    return moment
  }

  /** A role that copies its persona writes the place for the user's name, too. */
  const readable = (authorId: string, text: string) =>
    authorId === 'user' ? text : fillUserName(text, rt.roles.userNameFor(rt.roles.findRole(authorId)))

  const saveMoments = async (takeBack?: () => void) => {
    try {
      await rt.records.persistDb()
    } catch (error) {
      takeBack?.()
      throw error
    } finally {
      rt.phone.events.emit('morvik-moments-changed')
    }
  }

  const saveAccepted = () => logFailure('[moments-save]', saveMoments)

  const postLocalMoment = async (
    post: Pick<Moment, 'authorId' | 'content' | 'images' | 'voice' | 'hiddenFromIds'>,
  ): Promise<Moment> => {
    const id = `moment_${rt.newId()}`
    const moment = {
      id,
      ...post,
      image: post.images[0] ?? '',
      createdAt: rt.phone.clock.now(),
      likes: [],
      comments: [],
      ...(post.authorId === 'user' && { unheard: true }),
    }
    const all = [...db().moments, moment]
    const dropped = beyondLimit(all.filter((one) => !isServerMoment(one)))
    db().moments = all.filter((one) => !dropped.includes(one))
    await saveMoments(() => {
      db().moments = [...dropped, ...db().moments.filter((other) => other !== moment)]
    })
    return moment
  }

  const commentOnLocalMoment = (moment: Moment, comment: NewComment) => {
    const id = rt.newId()
    moment.comments.push({
      id,
      ...comment,
      content: readable(comment.authorId, comment.content),
      createdAt: rt.phone.clock.now(),
    })
    if (comment.authorId === 'user') moment.unheard = true
    return saveMoments(() => {
      moment.comments = removeComment(moment.comments, id).comments
    })
  }

  const commentOnServerMoment = async (moment: Moment, comment: NewComment) => {
    const content = comment.authorId === 'user' ? comment.content : await withShownUserName(rt, comment.content)
    const sent = await rt.serverMoments.comment(moment, comment.authorId, content, comment.replyToId)
    const comments = findMoment(moment.id)?.comments
    // A refresh may have brought it already.
    if (!comments || comments.some(({ id }) => id === sent.id)) return
    const authorName = comment.authorId === 'user' ? sent.authorName : comment.authorName
    comments.push({ id: sent.id || rt.newId(), ...comment, authorName, content, createdAt: rt.phone.clock.now() })
    await saveAccepted()
  }

  /** As other people may read it; null when they may not. */
  const textForServer = async ({ authorId, text, answering }: NewMoment): Promise<string | null> => {
    if (authorId === 'user') return text
    const { wordsForOthers } = await import('../privacy/privacy-gate')
    const words = await wordsForOthers(rt, authorId, text, answering && { ...answering, toAll: true })
    // It may have been muted or deleted during the check.
    requireAble(rt.roles.requireRole(authorId))
    return words
  }

  return {
    findMoment,
    requireMoment,
    saveMoments,
    saveAccepted,
    userName,
    isMomentsMuted: (roleId) => Boolean(rt.roles.findRole(roleId)?.character.momentsMuted),

    shownMoments() {
      const blocked = rt.serverMoments.blocked()
      const hasServer = rt.socialApi.configured()
      return db().moments.filter((moment) => {
        const { server } = moment
        const isOurs = rt.serverMoments.visible(moment) || (!hasServer && server?.own)
        return isOurs && !(server && blocked.includes(server.userId))
      })
    },

    async postMoment(draft) {
      const { authorId, text, audience } = draft
      const content = shortText(text, MAX_MOMENT_CHARS)
      const images = normalizeMomentImages(draft.images)
      const voice = normalizeMomentVoice(draft.voice)
      const hiddenFromIds = distinctTexts(draft.hiddenFromIds)
      const isPlainText = !images.length && !voice
      if (isPlainText && !content) throw new Error('朋友圈内容不能为空')
      if (isPlainText && audience && rt.socialApi.configured()) {
        const allowed = await textForServer(draft)
        if (allowed !== null) return rt.serverMoments.post(authorId, allowed, audience, hiddenFromIds)
      }
      const stored = await Promise.all(images.map(rt.chatMedia.storeChatMedia))
      return postLocalMoment({ authorId, content: readable(authorId, content), images: stored, voice, hiddenFromIds })
    },

    async addComment(momentId, comment) {
      const moment = requireMoment(momentId)
      await (isServerMoment(moment) ? commentOnServerMoment : commentOnLocalMoment)(moment, comment)
    },

    async setLike(momentId, authorId, on) {
      const before = requireMoment(momentId)
      if (isServerMoment(before)) await rt.serverMoments.like(before, authorId, on)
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
      if (moment && isServerMoment(moment)) await rt.serverMoments.remove(moment)
      db().moments = db().moments.filter(({ id }) => id !== momentId)
      await saveMoments()
    },
  }
}
