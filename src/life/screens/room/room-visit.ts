import type { LifeRoom } from '../../types'
import type { RoomSpace } from '../space/room-space'

/** One visit to a role's room. What ends after it shows nothing any more. */
export interface RoomVisit {
  readonly space: RoomSpace
  readonly roleId: string
  readonly name: string
  /** The room of a minor is nobody else's: its words speak of no second person. */
  inItsWords(words: string): string
  isCurrent(): boolean
  /** Another role may have called while the user was writing. */
  isOfActiveRole(): boolean
  room(): LifeRoom
  /** The sheet closes over what has changed, unless `then` shows something else. */
  save(patch: Partial<LifeRoom>, then?: () => void): Promise<void>
}
