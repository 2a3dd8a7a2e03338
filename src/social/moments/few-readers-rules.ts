import type { AgentDb } from '#src/runtime/types'
import type { Moment } from '../types'

/** Posts that were meant for a group or for chosen people. A role reads them too, and must not tell others. */

export const FEW_READERS_NOTE = '只给少数人看，别在别处提'

export const isForFew = ({ server, forFew }: Moment): boolean =>
  forFew === true || server?.visibility === 'group' || server?.visibility === 'specific'

/** What they say, also of those that are no longer among the moments, or never were. */
export const wordsForFew = ({ moments, momentBrowse }: AgentDb): string[] => {
  const cursors = Object.values(momentBrowse ?? {}).flatMap((ofAccount) => Object.values(ofAccount))
  return [...moments.filter(isForFew).map(({ content }) => content), ...cursors.flatMap(({ forFew }) => forFew ?? [])]
}
