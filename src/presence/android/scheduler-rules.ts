import { clockText } from '../../runtime/basics/date-rules'
import { clamp, numberOf } from '../../runtime/basics/value-rules'
import type { RoleProfile, Settings } from '../../runtime/types'

/** Neither deleted, nor dormant, nor blocked by the user. */
export const mayReachUser = (role: RoleProfile | undefined): boolean =>
  role !== undefined && !role.character.dormant && !role.character.userBlocked

const toHalfHours = (hours: number): number => Math.round(hours * 2) / 2

/** Between how many hours a role waits before it writes; a pace below 1 makes it wait less. */
export const proactiveInterval = ({ messageMinHours, messageMaxHours }: Settings['proactive'], pace: number) => {
  const min = clamp(numberOf(messageMinHours) || 4, 1, 72)
  const max = clamp(numberOf(messageMaxHours) || 8, min, 168)
  const minH = Math.max(1, toHalfHours(min * pace))
  return { minH, maxH: Math.max(minH, toHalfHours(max * pace)) }
}

/** "[3/2 09:05]" */
export const bracketTimeStamp = (at: number): string =>
  `[${new Date(at).getMonth() + 1}/${new Date(at).getDate()} ${clockText(at)}]`
