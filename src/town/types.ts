/** The person who uses the app, or a role by its id. */
export type CityPersonId = string

/**
 * The whole town. It is a value: a step answers the same object when nothing changed, else a new one that
 * shares the unchanged parts. Only the town's service stores it.
 */
export interface CityState {
  version: 1
  enabled: boolean
  /** Hidden places that are open: for each role, by place. */
  unlocks: Readonly<Record<string, Readonly<Record<string, CityUnlock>>>>
  /** Those that somebody added. */
  places: readonly CityPlace[]
  visits: readonly CityVisit[]
  memories: readonly CityMemory[]
  invitations: readonly CityInvitation[]
  lifePlans: readonly LifePlan[]
  scenes: readonly CityScene[]
  noticeDeliveries: readonly CityNoticeDelivery[]
  trackingRequests: readonly TrackingRequest[]
  /** Scenes and notices are on. */
  socialEnabled: boolean
  /** Grows whenever scenes are switched on. */
  socialEpoch?: number
  /** Dormant roles take part. Android only. */
  allowDormant: boolean
  partner: CityPartner
  positions: Readonly<Record<CityPersonId, CityPosition>>
  /** For each role: "user-home" when it lives with the user, else "home:" and its id. */
  homes: Readonly<Record<string, string>>
  residences: Readonly<Record<CityPersonId, ResidenceChoice>>
}

export interface CityUnlock {
  at: number
  rule: 'shared-places-v1'
  /** How many places with shared memories it took. */
  count: number
}

export interface CityPlace {
  id: string
  name: string
  icon: string
  /** "custom" for a place that somebody added. */
  district: string
  /** In percent of the town's picture, from its top left corner. */
  x: number
  y: number
  /** The viewer may not go there. */
  locked?: boolean
  /** Whose home it is, or who added it. */
  owner?: CityPersonId
  note?: string
  /** Homes: the person whose residence gives the name. */
  residence?: CityPersonId
  residenceKind?: ResidenceKindId
  residenceType?: string
}

export type ResidenceKindId = 'bay' | 'hillside' | 'lake' | 'penthouse'

export interface ResidenceChoice {
  kind: string
  /** Empty for the name of the kind. */
  name: string
}

export type CityVisibility = 'public' | 'private'
export type CityVisitSource = 'checkin' | 'conversation' | 'life' | 'invitation'

export interface CityVisit {
  id: string
  /** Says what made the visit, so that the same thing makes it once. */
  key: string
  actor: CityPersonId
  placeId: string
  at: number
  source: CityVisitSource
  visibility: CityVisibility
  note: string
}

export interface CityPosition {
  placeId: string
  at: number
  /** From this time on the person is nowhere. */
  until: number
  source: CityVisitSource
  visibility: CityVisibility
  /** The entry of the role's day that brought it there. */
  entryId?: string
}

export interface CityMemory {
  id: string
  placeId: string
  actor: CityPersonId
  title: string
  content: string
  participants: CityPersonId[]
  /** A role's proposal of a shared memory waits for the user. */
  status: 'pending' | 'saved' | 'rejected'
  sourceMessageId: string
  createdAt: number
}

export interface TravelPlan {
  departAt: number
  arriveAt: number
  endsAt: number
}

/** A meeting at a place of the town. */
export interface CityDate extends TravelPlan {
  placeId: string
}

export interface CityInvitation extends Partial<TravelPlan> {
  id: string
  key: string
  /** The role that invites or is invited. */
  actorId: string
  sender: CityPersonId
  placeId: string
  note: string
  status: 'pending' | 'accepted' | 'declined' | 'expired' | 'missed' | 'arrived' | 'finished' | 'cancelled'
  createdAt: number
  expiresAt: number
  respondedAt?: number
  arrivedAt?: number
  /** When the user was there too. */
  metAt?: number
  /** The role noticed the user somewhere and comes by. */
  kind?: 'encounter'
  /** Encounters: the visit of the user that was noticed. */
  visitKey?: string
  /** Encounters: the grant that let the role see a private visit. */
  trackingGrant?: string
}

/** What a role means to do in a free stretch of its day. */
export interface LifePlan {
  actorId: string
  startAt: number
  endAt: number
  placeId: string
  title: string
  description: string
}

/** An encounter: people at one place at the same time. */
export interface CityScene {
  id: string
  /** Who met where, on which visits. No two scenes open for the same. */
  key: string
  placeId: string
  status: 'active' | 'closed'
  members: CityPersonId[]
  /** Everybody who was ever there. */
  participants: CityPersonId[]
  createdAt: number
  revision: number
  roundNeeded: number
  roundDone: number
  /** Who came since the last round. */
  newcomers: CityPersonId[]
  /** Lines of this round that were asked for and have no words. */
  silent?: string[]
  messages: SceneMessage[]
  events: { at: number; joined: CityPersonId[]; left: CityPersonId[] }[]
  error: string
  endedAt?: number
  /** Roles whose memory is full. */
  memorySkipped?: Record<string, boolean>
}

export interface SceneMessage {
  id: string
  speaker: CityPersonId
  /** As the speaker was called then. */
  name: string
  content: string
  at: number
  /** Who was there and heard it. */
  audience: CityPersonId[]
}

/** What a role decided when it noticed a visit of the user. */
export interface CityNoticeDelivery {
  key: string
  visitKey: string
  actor: string
  status: 'deciding' | 'coming' | 'staying' | 'busy' | 'failed' | 'cancelled'
  /** "public", or the grant that let the role see a private visit. */
  permission: string
  at: number
  reason?: string
}

/** The role that the user set as partner. */
export interface CityPartner {
  /** Empty for nobody. */
  actorId: string
  /** The user lets the partner see private visits, from `grantedAt` on. */
  tracking: boolean
  grantedAt: number
  grantId: string
}

export interface TrackingRequest {
  id: string
  actorId: string
  note: string
  status: 'pending' | 'approved' | 'declined' | 'expired'
  createdAt: number
}

/** An entry of a role's day, as the map and the role see it. */
export interface LifeEntryView {
  id: string
  startAt: number
  endAt: number
  title: string
  description: string
  location: string
  /** The role may still plan something else. */
  editable: boolean
}

/** What screens get: a copy that is theirs. */
export interface CitySnapshot extends Omit<CityState, 'places'> {
  /** All that the user may see on the map. */
  places: CityPlace[]
  people: { id: CityPersonId; name: string; avatar: string }[]
  /** The roles live simulated days. */
  lifeEnabled: boolean
  life: Record<string, LifeEntryView[]>
}

/** The card of a message that points into the town. */
export interface CityCard {
  /** A request to see the user's way names no place. */
  placeId?: string
  invitationId?: string
  trackingRequestId?: string
  /** Says what shared the place, so that the same thing shares it once. */
  key?: string
}

export type CitySceneView = 'archive' | 'scene' | 'settings'

export interface TownMapOptions {
  /** The role whose town this is; without one, the active role's. */
  characterId?: string
  placeId?: string
  invitationId?: string
  view?: 'invitations'
}

/** The map of the town, for whoever leads there. */
export interface VemoCityMap {
  /** Settles when the town is up to date. A failure of that is told on the map. */
  open(options?: TownMapOptions): Promise<void>
  close(): void
}

/** The scenes of the town, for whoever leads there. */
export interface VemoCitySocial {
  /** That view, else the scene that is named, else all scenes. */
  open(options?: { view?: CitySceneView; sceneId?: string }): Promise<void>
  close(): void
}

export type PlaceCategory = 'bar' | 'restaurant' | 'cafe' | 'shop' | 'park' | 'hotel' | 'other'

/** A place kept on the real-world map. */
export interface MapPlace {
  id: string
  name: string
  category: PlaceCategory
  note: string
  /** Where it is, in words. */
  locationText: string
  /** In degrees. Only with both is the place pinned on the map. */
  lat: number | null
  lng: number | null
  /** Paths of stored pictures, oldest first. */
  images: string[]
  visits: MapPlaceVisit[]
  createdAt: number
  updatedAt: number
}

export interface MapPlaceVisit {
  /** "user", a role's id, or "assistant" for the role that noted the visit itself. */
  who: string
  whoName: string
  note: string
  at: number
}
