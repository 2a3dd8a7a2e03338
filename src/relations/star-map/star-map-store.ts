import { placeOf } from '#src/presence/server/server-rules'
import { saveOrUndo } from '#src/runtime/basics/save-or-undo'
import type { Runtime } from '#src/runtime/runtime'
import type { StarCardFields, StarMapCard, StarMapToolCall } from '../types'
import { fnv1aHex } from './hash-rules'
import { hasSameServerId, type ServerStarCard } from './server-card-rules'
import { STAR_MAP_LIMITS, starMapError, toolDay, validateStarCard } from './star-card-rules'

export interface ToolStar {
  characterId: string
  toolCallId: string
  args: { title?: unknown; text?: unknown; tags?: unknown; date?: unknown }
}

type GivenFields = { [Field in keyof StarCardFields]?: unknown }

/** The star cards of all roles. Failures are `StarMapError`s with the sentence to show. */
export interface StarMapStore {
  /** The role's live cards, newest day first. */
  list(roleId: string): StarMapCard[]
  create(card: GivenFields & Pick<StarMapCard, 'characterId'>): Promise<StarMapCard>
  update(roleId: string, cardId: string, patch: GivenFields): Promise<StarMapCard>
  remove(roleId: string, cardId: string): Promise<void>
  /** A card that the role makes itself; the same call never makes a second one. */
  applyTool(star: ToolStar): Promise<{ card: StarMapCard; created: boolean }>
  /** The server that is connected, as cards name it; empty for none. */
  serverPlace(): string
  /** What an older version kept without its server belongs to the one that is connected at this start. */
  nameServers(): Promise<void>
  /** Takes over what is newer or unknown here; answers whether there was any. */
  mergeRemote(roleId: string, cards: ServerStarCard[]): Promise<boolean>
}

const descending = <Value>(a: Value, b: Value): number => (a < b ? 1 : a > b ? -1 : 0)

const newestFirst = (a: StarMapCard, b: StarMapCard): number =>
  descending(a.cardDate, b.cardDate) || descending(a.createdAt, b.createdAt) || descending(a.id, b.id)

const isSameMoment = (a: StarCardFields, b: StarCardFields): boolean =>
  a.cardDate === b.cardDate && a.title === b.title && a.body === b.body

const checked = (given: GivenFields): StarCardFields => {
  const { errors, value } = validateStarCard(given)
  if (!value) throw starMapError('VALIDATION_ERROR', errors.join('；'))
  return value
}

/** The server answers the same request only once, so each version of a card has its own. */
export const requestIdOf = ({ id, updatedAt }: StarMapCard): string => fnv1aHex(`req:${id}:${updatedAt}`)

export const createStarMapStore = (rt: Runtime): StarMapStore => {
  const find = (roleId: string, cardId: string): StarMapCard => {
    const card = rt.records.db().starMapCards.find(({ id, characterId }) => id === cardId && characterId === roleId)
    if (!card) throw starMapError('NOT_FOUND', '这张星图卡片不存在')
    return card
  }

  const forget = (cardId: string) => {
    const db = rt.records.db()
    db.starMapCards = db.starMapCards.filter(({ id }) => id !== cardId)
    db.starMapToolCalls = db.starMapToolCalls.filter((call) => call.cardId !== cardId)
  }

  /** A card that could not be saved is not on the map. */
  const add = async (
    fields: StarCardFields,
    origin: Pick<StarMapCard, 'characterId' | 'source' | 'toolCallId'>,
    toolCall?: Omit<StarMapToolCall, 'cardId'>,
  ): Promise<StarMapCard> => {
    const now = rt.phone.clock.now()
    const card: StarMapCard = { id: rt.newId(), ...origin, ...fields, createdAt: now, updatedAt: now }
    if (rt.companionServer.connection()) card.unsent = true
    const { starMapCards, starMapToolCalls } = rt.records.db()
    starMapCards.push(card)
    if (toolCall) starMapToolCalls.push({ ...toolCall, cardId: card.id })
    await saveOrUndo(rt.records.persistDb(), () => forget(card.id))
    return card
  }

  const serverPlace = () => {
    const server = rt.companionServer.connection()
    return server ? placeOf(server) : ''
  }

  return {
    serverPlace,

    async nameServers() {
      const { starMapCards, starMapDeletions } = rt.records.db()
      const unnamed = [...starMapCards, ...starMapDeletions].filter(
        (one) => one.serverId && one.serverPlace === undefined,
      )
      for (const one of unnamed) one.serverPlace = serverPlace()
      if (unnamed.length) await rt.records.persistDb()
    },

    list: (roleId) =>
      rt.records
        .db()
        .starMapCards.filter(({ characterId }) => characterId === roleId)
        .sort(newestFirst),

    create: async ({ characterId, ...fields }) => add(checked(fields), { characterId, source: 'user' }),

    async update(roleId, cardId, { title, body, cardDate, tags }) {
      const patch = Object.fromEntries(
        Object.entries({ title, body, cardDate, tags }).filter(([, value]) => value !== undefined),
      )
      if (!Object.keys(patch).length) throw starMapError('VALIDATION_ERROR', '没有要更新的内容')
      const card = find(roleId, cardId)
      Object.assign(card, checked({ ...card, ...patch }), { updatedAt: rt.phone.clock.now() })
      if (card.serverId) card.unsent = true
      await rt.records.persistDb()
      return card
    },

    async remove(roleId, cardId) {
      const card = find(roleId, cardId)
      const db = rt.records.db()
      db.starMapCards = db.starMapCards.filter((other) => other !== card)
      const { serverId, serverPlace } = card
      if (serverId) {
        db.starMapDeletions.push({ characterId: roleId, serverId, serverPlace, requestId: requestIdOf(card) })
      }
      await rt.records.persistDb()
    },

    async applyTool({ characterId, toolCallId, args: { title, text, tags, date } }) {
      const { starMapCards, starMapToolCalls } = rt.records.db()
      const digest = fnv1aHex(JSON.stringify([title, text, tags ?? null, date ?? null]))
      const own = starMapToolCalls.filter((call) => call.characterId === characterId)
      const earlier = own.find((call) => call.toolCallId === toolCallId)
      if (earlier) {
        if (earlier.digest !== digest) throw starMapError('CONFLICT', '同一个 toolCallId 不能用不同的参数')
        const card = starMapCards.find(({ id }) => id === earlier.cardId)
        if (!card) throw starMapError('NOT_FOUND', '去重记录对应的卡片不存在')
        return { card, created: false }
      }
      const day = toolDay(rt.phone.clock.now())
      if (own.filter((call) => call.day === day).length >= STAR_MAP_LIMITS.maxToolCardsPerDay) {
        throw starMapError('RATE_LIMITED', '星图每天最多由 TA 记 5 张卡片，明天再记吧', { day })
      }
      const fields = checked({ title, body: text, cardDate: date || day, tags })
      const call = { characterId, toolCallId, digest, day }
      return { card: await add(fields, { characterId, source: 'tool', toolCallId }, call), created: true }
    },

    async mergeRemote(roleId, cards) {
      const { starMapCards, starMapDeletions } = rt.records.db()
      let changed = false
      for (const remote of cards) {
        const isThis = (other: Pick<StarMapCard, 'serverId' | 'serverPlace'>) => hasSameServerId(other, remote)
        if (remote.characterId !== roleId || starMapDeletions.some(isThis)) continue
        const { serverId, serverPlace, updatedAt } = remote
        const own = starMapCards.filter(({ characterId }) => characterId === roleId)
        const card = own.find(isThis) ?? own.find((one) => isSameMoment(one, remote))
        if (!card) {
          const now = rt.phone.clock.now()
          const times = { createdAt: remote.createdAt || now, updatedAt: updatedAt || now }
          starMapCards.push({ ...remote, ...times, id: rt.newId(), source: 'synced' })
        } else if (!card.serverId || card.serverPlace !== serverPlace || (updatedAt > card.updatedAt && !card.unsent)) {
          const { title, body, cardDate, tags } = card.unsent ? card : remote
          const words = { title, body, cardDate, tags }
          Object.assign(card, words, { serverId, serverPlace, updatedAt: updatedAt || card.updatedAt })
        } else continue
        changed = true
      }
      if (changed) await rt.records.persistDb()
      return changed
    },
  }
}
