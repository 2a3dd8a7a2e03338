/*
 * Keeps star cards in memory and serves them by character. Both ways of creating a card, the plain
 * route and the tool route with its differently named arguments, end in add, which ties each
 * requestId to one card id.
 */
import { type Routes, refusal } from './routes'

interface StarCard {
  id: string
  characterId: string
  title: string
  body: string
  cardDate: string
  tags: string[]
  createdAt: string
  updatedAt: string
}

/** The star cards of each role. A request that comes again changes nothing. No later server gives the same ids. */
export const createStarMapRoutes = (): Routes => {
  const began = Date.now().toString(36)
  const cards = new Map<string, StarCard>()
  const made = new Map<string, string>()

  const add = (requestId: string, fields: Omit<StarCard, 'id' | 'createdAt' | 'updatedAt'>) => {
    // A known request gets its earlier id back. New numbers come from the count of requests, which
    // deleting cards does not lower, so a later card does not take a deleted one's id.
    const id = made.get(requestId) ?? `sc_${began}_${made.size + 1}`
    made.set(requestId, id)
    const now = new Date().toISOString()
    // When a request is sent again while its card exists, the stored card is returned and the
    // newly sent fields are dropped.
    if (!cards.has(id)) cards.set(id, { id, ...fields, createdAt: now, updatedAt: now })
    return { ok: true, card: cards.get(id) }
  }
  const find = (id = '') => {
    const card = cards.get(id)
    if (!card) throw refusal(404, 'NOT_FOUND', '没有这张卡片')
    return card
  }

  // Changing and deleting both go through find, so an unknown id is answered with 404 before
  // anything is touched.
  return {
    'GET /v1/star-map': ({ query }) => ({
      ok: true,
      cards: [...cards.values()].filter(({ characterId }) => characterId === query.get('characterId')),
    }),
    'POST /v1/star-map': ({ body: { requestId, characterId, title, body, cardDate, tags } }) =>
      add(requestId, { characterId, title, body, cardDate, tags }),
    'POST /v1/star-map/tool': ({ body: { requestId, characterId, args } }) =>
      add(requestId, { characterId, title: args.title, body: args.text, cardDate: args.date, tags: args.tags ?? [] }),
    'PATCH /v1/star-map/:id': ({ ids: [id], body: { title, body, cardDate, tags } }) => ({
      ok: true,
      card: Object.assign(find(id), { title, body, cardDate, tags, updatedAt: new Date().toISOString() }),
    }),
    'DELETE /v1/star-map/:id': ({ ids: [id] }) => ({ ok: cards.delete(find(id).id) }),
  }
}
