import { deepClone } from '#src/runtime/basics/clone-rules'
import { DAY_MS } from '#src/runtime/basics/date-rules'
import { newestFirst } from '#src/runtime/basics/list-rules'
import { recordOf, textOf } from '#src/runtime/basics/value-rules'
import { logFailure } from '#src/runtime/log-failure'
import { heedOwnWords } from '#src/runtime/role/own-words'
import type { Runtime } from '#src/runtime/runtime'
import type { Moment, MomentVisibility, MomentVoice, ServerFriend, ServerGroupName } from '../types'
import { setUserBlocked } from './blocked/set-blocked'
import { latestUserComment } from './comments/comment-rules'
import { commentText, isServerMoment, removeComment } from './moment-rules'

type Refreshed = { ok: true; count: number; hasMore: boolean } | { ok: false; message?: string }

export const createMomentsMembers = (rt: Runtime) => {
  /** A mirror may have been replaced during a wait, or dropped. */
  const copyOf = (moment: Moment): Moment => deepClone(rt.moments.findMoment(moment.id) ?? moment)

  return {
    postMomentAs: rt.rolePosts.postMomentAs,
    maybeAutoMoment: rt.rolePosts.maybeAutoMoment,
    setUserBlocked: (roleId: string, blocked: boolean) => setUserBlocked(rt, roleId, blocked),

    /** The newest first. */
    listMoments: (): Moment[] => deepClone(newestFirst(rt.moments.shownMoments())),

    listMomentParticipants: () =>
      rt.records.settings().profiles.map(({ id, provider }) => ({
        id,
        name: rt.roles.profileName(id),
        muted: rt.moments.isMomentsMuted(id),
        hasModel: Boolean(provider.apiKey),
      })),

    async setMomentsMuted(roleId: string, muted: boolean) {
      rt.roles.patchCharacter(rt.roles.requireRole(roleId).id, { momentsMuted: muted })
      await rt.records.persistSettings()
      return { ok: true, muted }
    },

    async postUserMoment(
      text: string,
      images?: string | string[],
      hiddenFromIds?: string[],
      voice?: MomentVoice | null,
      audience?: MomentVisibility | null,
    ): Promise<Moment> {
      const moment = await rt.moments.postMoment({ authorId: 'user', text, images, hiddenFromIds, voice, audience })
      heedOwnWords(rt, moment.content)
      void rt.commentRounds.queueMomentReactions(moment.id, { limit: 4 })
      return copyOf(moment)
    },

    async addMomentComment(momentId: string, text: string, replyTo?: { id: string; name?: string } | null) {
      const moment = rt.moments.requireMoment(momentId)
      const content = commentText(text)
      if (!content) throw new Error('评论不能为空')
      await rt.moments.addComment(momentId, {
        authorId: 'user',
        authorName: rt.moments.userName(),
        content,
        ...(replyTo?.id && { replyToId: replyTo.id, replyToName: replyTo.name ?? '' }),
      })
      heedOwnWords(rt, content, moment.comments.find(({ id }) => id === replyTo?.id)?.content)
      void rt.commentRounds.queueMomentReactions(momentId, { limit: 4, rounds: 2 })
      return copyOf(moment)
    },

    /** Once, where the app ended before any role had thought about what the user said. */
    async takeUpUnheardMoments() {
      const since = rt.phone.clock.now() - 2 * DAY_MS
      const saidLately = (moment: Moment) => (latestUserComment(moment) ?? moment).createdAt > since
      const unheard = rt.records.db().moments.filter((moment) => moment.unheard && saidLately(moment))
      if (!unheard.length) return
      for (const moment of unheard) delete moment.unheard
      await logFailure('[moment-comment]', rt.records.persistDb)
      for (const { id } of unheard) void rt.commentRounds.queueMomentReactions(id, { limit: 4 })
    },

    async deleteMomentComment(momentId: string, commentId: string) {
      const moment = rt.moments.requireMoment(momentId)
      rt.serverMoments.requireVisible(moment)
      if (isServerMoment(moment)) throw new Error('服务器上的评论暂时不能删除')
      const { removed, comments } = removeComment(moment.comments, commentId)
      if (!removed) throw new Error('这条评论已经不存在了')
      moment.comments = comments
      await rt.moments.saveMoments()
      return copyOf(moment)
    },

    async toggleMomentLike(momentId: string) {
      const moment = rt.moments.requireMoment(momentId)
      await rt.moments.setLike(momentId, 'user', !moment.likes.includes('user'))
      return copyOf(moment)
    },

    async deleteMoment(momentId: string) {
      await rt.moments.deleteMoment(momentId)
      return { ok: true }
    },

    serverMomentsEnabled: () => rt.socialApi.configured(),

    /** Never fails. */
    async refreshServerMoments(options?: { source?: 'feed' | 'square' }): Promise<Refreshed> {
      if (!rt.socialApi.configured()) return { ok: false }
      try {
        const { moments, hasMore } = await rt.serverMoments.refresh(options)
        return { ok: true, count: moments.length, hasMore }
      } catch (error) {
        return { ok: false, message: textOf(recordOf(error).message) || '服务器暂未连接' }
      }
    },

    /** Empty lists when the server does not answer. */
    serverMomentTargets: (): Promise<{ groups: ServerGroupName[]; friends: ServerFriend[] }> =>
      Promise.all([rt.serverMoments.groups(), rt.serverMoments.friends()]).then(
        ([groups, friends]) => ({ groups, friends }),
        () => ({ groups: [], friends: [] }),
      ),

    async blockMomentUser(userId: string, blocked = true) {
      await rt.serverMoments.block(userId, blocked)
      return { ok: true, blocked }
    },

    listBlockedMomentUsers: () => rt.serverMoments.blocked(),
    nameOfBlockedMomentUser: rt.serverMoments.nameOfBlocked,
  }
}
