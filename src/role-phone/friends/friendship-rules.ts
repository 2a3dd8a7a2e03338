import { HOUR_MS } from '#src/runtime/basics/date-rules'
import type { AgentDb, Settings } from '#src/runtime/types'
import type { AiFriendship } from '../types'

/** Stands for the user among a role's friends, and for their chat. */
export const USER_ROW = 'user'

export const MAX_WRITTEN_CHARS = 1000

export const aiFriendshipsOf = ({ aiFriendships }: AgentDb, roleId: string): AiFriendship[] =>
  aiFriendships.filter(({ memberIds }) => memberIds.includes(roleId))

export const findAiFriendship = (db: AgentDb, oneId: string, otherId: string): AiFriendship | undefined =>
  aiFriendshipsOf(db, oneId).find(({ memberIds }) => memberIds.includes(otherId))

export const otherMember = ({ memberIds }: AiFriendship, roleId: string): string =>
  memberIds.find((id) => id !== roleId) ?? ''

/** They share a group, or both wrote in one moment. A like is no meeting. */
export const haveMet = ({ groupChats, moments }: AgentDb, oneId: string, otherId: string): boolean => {
  const hasBoth = (ids: string[]) => ids.includes(oneId) && ids.includes(otherId)
  return (
    oneId !== otherId &&
    (groupChats.some(({ memberIds }) => hasBoth(memberIds)) ||
      moments.some((moment) => hasBoth([moment, ...moment.comments].map(({ authorId }) => authorId))))
  )
}

export const isCoolingDown = ({ lastChatAt }: AiFriendship, settings: Settings, now: number): boolean =>
  now - lastChatAt < Math.max(1, settings.aiPhoneCooldownHours || 6) * HOUR_MS
