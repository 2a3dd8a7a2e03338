import type { AgentDb } from '#src/runtime/types'
import type { Moment } from '../types'
import { isOutsider } from './outsider-rules'

/** Posts that were meant for a group or for chosen people. A role reads them too, and must not tell others. */

export const FEW_READERS_NOTE = '有人看不到，别跟别人提'

export const isForFew = ({ server, forFew }: Moment): boolean =>
  forFew === true || server?.visibility === 'group' || server?.visibility === 'specific'

/** Also a post that is only hidden from some of the roles. */
export const isKeptFromSome = (moment: Moment): boolean => isForFew(moment) || moment.hiddenFromIds.length > 0

/** So many moments a role can read at once. */
export const MOMENTS_READ = 30

/**
 * What a role reads among the moments and others must not: posts for few, also those that are no longer here or never
 * were, and what stays on this phone, be it another role's post that the privacy check held back.
 */
export const wordsForFew = ({ moments, momentBrowse }: AgentDb, readerId: string): string[] => {
  const kept = [...moments.filter(isForFew), ...moments.filter(({ server }) => !server).slice(-MOMENTS_READ)]
  const posts = kept.filter(({ authorId }) => authorId !== readerId)
  const comments = kept.flatMap((moment) => moment.comments).filter((one) => one.authorId === 'user' || isOutsider(one))
  const cursors = Object.values(momentBrowse ?? {}).flatMap((ofAccount) => Object.values(ofAccount))
  return [...[...posts, ...comments].map(({ content }) => content), ...cursors.flatMap(({ forFew }) => forFew ?? [])]
}
