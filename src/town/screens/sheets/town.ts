import { agent } from '#src/ui/agent'
import type { CityInvitation, CityMemory, CityPlace, CityPosition, CitySnapshot } from '../../types'

export interface Point {
  x: number
  y: number
}

export interface Sheet {
  title: string
  body(): unknown
  /** It tells of the town as it is now, and is drawn anew when that changes. */
  isLive?: boolean
  /** Words are being written: nothing is drawn anew until they are stored or given up. */
  isForm?: boolean
  /** The place that is told about: the map keeps it in sight. */
  placeId?: string
  /** What a form is about, where others have its title and place. */
  subject?: string
  /** The scrolled body is near its end. */
  more?(): void
}

/** The sheets open one another through this. */
export interface TownSheets {
  districts(): void
  menu(): void
  place(placeId: string): void
  places(): void
  visits(): void
  memories(): void
  memoryForm(placeId: string, memory?: CityMemory): void
  people(): void
  day(): void
  invitations(): void
  invitation(invitationId: string): void
  inviteForm(placeId: string): void
  homes(): void
  homeForm(personId: string): void
  unlocks(roleId?: string): void
  placeForm(): void
  favourites(): void
  favouriteForm(): void
}

/** The screen as its sheets see it. */
export interface Town {
  snapshot: CitySnapshot
  /** The role for whom the screen was opened; empty without one. */
  focusedRole: string
  /** Whose footprints and memories are listed: "all" or somebody's id. */
  storyFilter: string
  sheets: TownSheets
  show(sheet: Sheet): void
  /** Draws the body of the sheet anew, in its place. */
  redrawSheet(): void
  hideSheet(): void
  /**
   * One at a time; what comes of it is told. Then the next sheet shows. An operation of several steps asks
   * whether the person is still there.
   */
  run(operation: (isWanted: () => boolean) => unknown, then?: () => void): Promise<void>
  /** Without a time the words stay until the next ones. */
  say(status: string, forMs?: number): void
  /** Shows the place on the map, and its sheet. */
  locate(placeId: string): void
  showDistrict(districtId: string): void
  overview(): void
  /** The middle of the map, as a position in the town. */
  center(): Point
}

/** Whose life the screen tells: the role it was opened for, else the active one. */
export const viewedRole = ({ focusedRole }: Town): string => focusedRole || agent().getSettings().activeProfileId

export const personOf = ({ snapshot }: Town, id: string) => snapshot.people.find((person) => person.id === id)

export const nameOf = (town: Town, id: string): string => personOf(town, id)?.name ?? '已离开的角色'

export const viewedName = (town: Town): string => personOf(town, viewedRole(town))?.name ?? '他'

export const placeOf = ({ snapshot }: Town, id: string): CityPlace | undefined =>
  snapshot.places.find((place) => place.id === id)

export const placeNameOf = (town: Town, id: string, gone = '旧地点'): string => placeOf(town, id)?.name ?? gone

/** Where somebody is now, if anybody knows. */
export const whereIs = ({ snapshot }: Town, personId: string): CityPosition | undefined => {
  const position = snapshot.positions[personId]
  return position && position.until > Date.now() ? position : undefined
}

/** Somebody who has left for a date is nowhere yet. */
export const onTheWay = (town: Town, personId: string): string | undefined => {
  const date = town.snapshot.invitations.find(
    ({ actorId, status, departAt = 0 }) => actorId === personId && status === 'accepted' && departAt <= Date.now(),
  )
  return date && `正在去${placeNameOf(town, date.placeId, '赴约地点')}的路上`
}

export const peopleAt = (town: Town, placeId: string) =>
  town.snapshot.people.filter(({ id }) => whereIs(town, id)?.placeId === placeId)

export const findInvitation = ({ snapshot }: Town, id: string): CityInvitation | undefined =>
  snapshot.invitations.find((invitation) => invitation.id === id)

const wordTime = (options: Intl.DateTimeFormatOptions) => {
  const format = new Intl.DateTimeFormat('zh-CN', { hour: '2-digit', minute: '2-digit', hour12: false, ...options })
  return (at: number): string => format.format(at)
}

/** "4月2日 17:20" */
export const dayAndTime = wordTime({ month: 'short', day: 'numeric' })
