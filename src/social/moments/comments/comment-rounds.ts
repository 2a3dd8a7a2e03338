import { shuffled } from '#src/runtime/basics/list-rules'
import { logFailure } from '#src/runtime/log-failure'
import { createQueue } from '#src/runtime/queue'
import { toldUserName } from '#src/runtime/role/user-name-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { RoleProfile } from '#src/runtime/types'
import { shownUserName } from '../../server/shown-name'
import type { Moment } from '../../types'
import { distinctTexts, existsFor, isServerMoment, joinsMoments } from '../moment-rules'
import { momentAuthorName } from '../role-voice'
import { latestUserComment, namesCalled } from './comment-rules'
import { type CommentRun, runCommentTurn } from './comment-turn'

export interface RoundOptions {
  /** How many roles take part, beside the author; those whom the user has called always do. */
  limit?: number
  /** Passes over them, at most. */
  rounds?: number
  /** Comments that the run may add. */
  budget?: number
}

type RoundResult = { ok: false } | { ok: true; comments: number }

/** The roles react under a moment as people do: some comment, some only like, and after a while it is quiet. */
export interface CommentRounds {
  /** Runs of one moment follow one another. Never fails, and nobody needs to wait for it. */
  queueMomentReactions(momentId: string, options?: RoundOptions): Promise<RoundResult>
}

const momentCommentBudget = 6
const momentCommentCap = 60

export const createCommentRounds = (rt: Runtime): CommentRounds => {
  const inTurn = createQueue()
  const profiles = () => rt.records.settings().profiles
  const nameOf = ({ id }: RoleProfile) => rt.roles.profileName(id)

  const mayComment = (role: RoleProfile, moment: Moment): boolean => {
    if (!joinsMoments(role)) return false
    if (role.id === moment.authorId) return true
    const blockedByAuthor = rt.roles.findRole(moment.authorId)?.character.blockedIds.includes(role.id)
    return existsFor(moment, role) && !blockedByAuthor && !role.character.blockedIds.includes(moment.authorId)
  }

  const calledByUser = (moment: Moment, names: string[]): string[] => {
    const comment = latestUserComment(moment)
    const words = comment ?? (moment.authorId === 'user' ? moment : undefined)
    if (!words) return []
    const answered = moment.comments.filter(({ id }) => id === comment?.replyToId).map(({ authorId }) => authorId)
    const called = namesCalled(words.content, names)
    return [...profiles().flatMap((role) => (called.includes(nameOf(role)) ? role.id : [])), ...answered]
  }

  const drawParticipants = (moment: Moment, calledIds: string[], limit: number): string[] => {
    const able = profiles().flatMap((role) => (mayComment(role, moment) ? role.id : []))
    const author = able.filter((id) => id === moment.authorId)
    const others = able.filter((id) => id !== moment.authorId)
    const called = [...others, ...author].filter((id) => calledIds.includes(id))
    const uncalled = others.filter((id) => !called.includes(id))
    const drawn = shuffled(uncalled, rt.phone.random).slice(0, Math.max(0, limit - called.length))
    return distinctTexts([...called, ...drawn, ...author])
  }

  const nameUserUnder = async (moment?: Moment): Promise<string> =>
    moment && isServerMoment(moment)
      ? shownUserName(rt)
      : toldUserName(rt.records.settings().character.userName) || '用户'

  const prepareRun = (moment: Moment, userName: string, limit: number): CommentRun => {
    const authorName = momentAuthorName(rt, moment, userName)
    const commenters = moment.comments.map((comment) => comment.authorName)
    const names = distinctTexts([authorName, userName, ...profiles().map(nameOf), ...commenters])
    const calledIds = calledByUser(moment, names)
    return {
      userName,
      participantIds: drawParticipants(moment, calledIds, limit),
      readerIds: profiles().flatMap((role) => (role.id === moment.authorId || existsFor(moment, role) ? role.id : [])),
      calledIds,
      names,
      answered: new Set(),
    }
  }

  /** The author waits for the others, unless the user has said something. */
  const firstOrder = (moment: Moment, { participantIds }: CommentRun): string[] => {
    const author = latestUserComment(moment) ? participantIds.filter((id) => id === moment.authorId) : []
    return [...author, ...participantIds.filter((id) => id !== moment.authorId)]
  }

  const takeTurn = async (momentId: string, roleId: string, run: CommentRun): Promise<boolean> => {
    const moment = rt.moments.findMoment(momentId)
    const role = rt.roles.findRole(roleId)
    if (!moment || !role || !mayComment(role, moment)) return false
    if (!rt.serverMoments.visible(moment) || moment.comments.length >= momentCommentCap) return false
    let commented = false
    await logFailure('[moment-comment]', async () => {
      commented = await runCommentTurn(rt, run, moment, role)
    })
    return commented
  }

  const runMomentCommentRounds = async (momentId: string, options: RoundOptions = {}): Promise<RoundResult> => {
    const { limit = 3, rounds = 3, budget = momentCommentBudget } = options
    const userName = await nameUserUnder(rt.moments.findMoment(momentId))
    const moment = rt.moments.findMoment(momentId)
    if (!moment) return { ok: false }
    const run = prepareRun(moment, userName, limit)
    if (!run.participantIds.length) return { ok: true, comments: moment.comments.length }

    let added = 0
    for (let pass = 0; pass < rounds; pass += 1) {
      const addedBefore = added
      const order = pass === 0 ? firstOrder(moment, run) : shuffled(run.participantIds, rt.phone.random)
      for (const roleId of order) if (added < budget && (await takeTurn(momentId, roleId, run))) added += 1
      if (added === addedBefore) break
    }

    const { authorId, likes, comments } = rt.moments.findMoment(momentId) ?? moment
    const present = [authorId, ...likes, ...comments.map((comment) => comment.authorId)]
    rt.aiFriends.triggerPairChats(present)
    rt.ratings.queueContactRatings(present)
    return { ok: true, comments: comments.length }
  }

  return {
    queueMomentReactions: (momentId, options) => inTurn(momentId, () => runMomentCommentRounds(momentId, options)),
  }
}
