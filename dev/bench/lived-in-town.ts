import { normalizeCityState } from '#src/town/state-rules'
import type { CityState, CityVisit } from '#src/town/types'

const VISITS = 5000
const PLACES = ['cafe', 'park', 'beach', 'books', 'tea', 'cinema', 'office', 'market', 'gym', 'wheel']
const HOUR = 3_600_000

/** A town that has been lived in for years: everybody is somewhere, and remembers a lot. */
export const livedInTown = (now: number, roleIds: string[]): CityState => {
  const people = ['user', ...roleIds]
  const visits = Array.from({ length: VISITS }, (_, at): CityVisit => {
    const key = `visit_${at}`
    const [actor, placeId] = [people[at % people.length]!, PLACES[at % PLACES.length]!]
    const visibility = at % 3 ? 'public' : 'private'
    return { id: key, key, actor, placeId, at: now - (VISITS - at) * HOUR, source: 'checkin', visibility, note: '' }
  })
  const memories = visits.slice(0, 500).map(({ id, actor, placeId, at }) => {
    const words = { title: '那天', content: '一起吹了很久的风' }
    return { id, actor, placeId, ...words, participants: ['user', actor], status: 'saved', createdAt: at }
  })
  const positions = Object.fromEntries(
    people.map((person, at) => [
      person,
      { placeId: PLACES[at % PLACES.length], at: now, until: now + HOUR, source: 'conversation', visibility: 'public' },
    ]),
  )
  return normalizeCityState({ version: 1, enabled: true, visits, memories, positions })
}
