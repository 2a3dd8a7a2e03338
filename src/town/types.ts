/** The card of a message that points at a place of the town or at an invitation there. */
export interface CityCard {
  kind?: string
  /** A request to see the user's way names no place. */
  placeId?: string
  invitationId?: string
  [field: string]: unknown
}

/** A place kept on the real-world map. */
export interface MapPlace {
  id: string
  name: string
  images?: string[]
  createdAt: number
  updatedAt?: number
  [field: string]: unknown
}
