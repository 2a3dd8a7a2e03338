import type { ServerError } from '#src/presence/server/server-rules'
import { deepClone } from '#src/runtime/basics/clone-rules'
import { recordOf, textOf } from '#src/runtime/basics/value-rules'
import { logFailure } from '#src/runtime/log-failure'
import type { Runtime } from '#src/runtime/runtime'
import type { AgentDb } from '#src/runtime/types'
import type { StarCardFields, StarMapCard } from '../types'
import { hasSameServerId, readServerCards } from './server-card-rules'
import { requestIdOf, type ToolStar } from './star-map-store'

/** The night sky that each role shares with the user. The companion server keeps a copy, as far as it can be reached. */
export interface StarMap {
  /** A card that the role makes itself. */
  light(star: ToolStar): Promise<StarMapCard>

  /* What the user sees and does, on the map of the active role. A card that is open may belong to another by now. */
  starMapCreate(fields: StarCardFields, roleId?: string): Promise<StarMapCard>
  starMapUpdate(cardId: string, patch: Partial<StarCardFields>, roleId?: string): Promise<StarMapCard>
  starMapDelete(cardId: string, roleId?: string): Promise<{ ok: true }>
  /** Brings what the server has, and sends it what it lacks. */
  starMapPull(): Promise<{ ok: boolean; skipped?: true; error?: string }>
}

const PATH = '/v1/star-map'

type Deletion = AgentDb['starMapDeletions'][number]
type Named = Pick<Deletion, 'serverId' | 'serverPlace'>

const fieldsOf = ({ title, body, cardDate, tags }: StarCardFields): StarCardFields => ({ title, body, cardDate, tags })

const newCardRequest = (card: StarMapCard): { path: string; body: object } => {
  const { characterId, source, toolCallId, title, body, cardDate, tags } = card
  const requestId = requestIdOf(card)
  if (source !== 'tool' || !toolCallId) {
    return { path: PATH, body: { requestId, characterId, ...fieldsOf(card) } }
  }
  const args = { title, text: body, date: cardDate, ...(tags.length && { tags }) }
  return { path: `${PATH}/tool`, body: { requestId, characterId, toolCallId, args } }
}

export const createStarMap = (rt: Runtime): StarMap => {
  /** The cards that are on their way to the server. */
  const sending = new Set<string>()
  /** Cards that a server has deleted; a list that it made before that may still come in. */
  const gone: Deletion[] = []

  const notifyStarMapChanged = (characterId: string) => rt.phone.events.emit('morvik-star-map-changed', { characterId })
  const findCard = (cardId: string) => rt.records.db().starMapCards.find(({ id }) => id === cardId)

  const ask: Runtime['companionServer']['request'] = async (path, request) => {
    const answer = await rt.companionServer.request(path, request)
    if (answer.ok === false) throw new Error(textOf(recordOf(answer.error).code) || 'http_200')
    return answer
  }
  const pathOf = (serverId: string) => `${PATH}/${encodeURIComponent(serverId)}`

  /** Answers the card's id on the server. */
  const sendVersion = async (card: StarMapCard): Promise<string> => {
    const { serverId } = card
    if (serverId) {
      await ask(pathOf(serverId), { method: 'PATCH', body: { requestId: requestIdOf(card), ...fieldsOf(card) } })
      return serverId
    }
    const { path, body } = newCardRequest(card)
    const newServerId = textOf(recordOf((await ask(path, { method: 'POST', body })).card).id)
    if (!newServerId) throw new Error('no_card')
    return newServerId
  }

  /** One for another server waits until that is connected. */
  const sendDeletion = async (deletion: Deletion) => {
    const { serverId, serverPlace, requestId } = deletion
    if (serverPlace !== rt.starMapStore.serverPlace()) return
    try {
      await ask(pathOf(serverId), { method: 'DELETE', body: { requestId } })
    } catch (error) {
      if ((error as Partial<ServerError>).status !== 404) throw error
    }
    gone.push(deletion)
    const db = rt.records.db()
    db.starMapDeletions = db.starMapDeletions.filter((other) => !hasSameServerId(other, deletion))
    await rt.records.persistDb()
  }

  /** A pull that overtook the answer has taken the card's first text for one from elsewhere. */
  const dropPulledTwin = ({ id, characterId }: StarMapCard, named: Named) => {
    const { starMapCards } = rt.records.db()
    const at = starMapCards.findIndex(
      (card) => hasSameServerId(card, named) && card.id !== id && card.source === 'synced',
    )
    if (at < 0) return
    starMapCards.splice(at, 1)
    notifyStarMapChanged(characterId)
  }

  /** Until the server has the card as it stands now; whoever changes it meanwhile needs not send it. */
  const sendCard = async (cardId: string) => {
    if (sending.has(cardId)) return
    sending.add(cardId)
    try {
      for (let card = findCard(cardId); card?.unsent; card = findCard(cardId)) {
        const sent = { ...card }
        const serverPlace = rt.starMapStore.serverPlace()
        if (sent.serverId && sent.serverPlace !== serverPlace) return
        const named = { serverId: await sendVersion(sent), serverPlace }
        if (!sent.serverId) dropPulledTwin(sent, named)
        const now = findCard(cardId)
        if (now) Object.assign(now, named, { unsent: now.updatedAt !== sent.updatedAt })
        else if (!sent.serverId) {
          const { characterId } = sent
          rt.records.db().starMapDeletions.push({ characterId, ...named, requestId: requestIdOf(sent) })
        }
        await rt.records.persistDb()
      }
    } finally {
      sending.delete(cardId)
    }
  }

  /** Nobody waits for the server. What does not reach it is sent again when the map is next opened. */
  const send = async (...cardIds: string[]) => {
    if (!rt.companionServer.connection()) return
    for (const cardId of cardIds) await logFailure('[star-map]', () => sendCard(cardId))
    for (const deletion of [...rt.records.db().starMapDeletions]) {
      await logFailure('[star-map]', () => sendDeletion(deletion))
    }
  }

  const changed = (card: StarMapCard): StarMapCard => {
    void send(card.id)
    notifyStarMapChanged(card.characterId)
    return deepClone(card)
  }

  return {
    light: async (star) => changed((await rt.starMapStore.applyTool(star)).card),

    starMapCreate: async (fields, roleId = rt.roles.activeRoleId()) =>
      changed(await rt.starMapStore.create({ ...fields, characterId: roleId })),
    starMapUpdate: async (cardId, patch, roleId = rt.roles.activeRoleId()) =>
      changed(await rt.starMapStore.update(roleId, cardId, patch)),

    async starMapDelete(cardId, roleId = rt.roles.activeRoleId()) {
      await rt.starMapStore.remove(roleId, cardId)
      void send()
      notifyStarMapChanged(roleId)
      return { ok: true }
    },

    async starMapPull() {
      const roleId = rt.roles.activeRoleId()
      if (!rt.companionServer.connection()) return { ok: false, skipped: true }
      const serverPlace = rt.starMapStore.serverPlace()
      try {
        const { cards } = await ask(`${PATH}?characterId=${encodeURIComponent(roleId)}&limit=100`)
        if (!rt.roles.findRole(roleId)) return { ok: true }
        const remote = readServerCards(cards, serverPlace).filter(
          (card) => !gone.some((deletion) => hasSameServerId(deletion, card)),
        )
        if (await rt.starMapStore.mergeRemote(roleId, remote)) notifyStarMapChanged(roleId)
      } catch (error) {
        const { code, message } = error as ServerError
        return { ok: false, error: code || message }
      }
      void send(...rt.starMapStore.list(roleId).map(({ id }) => id))
      return { ok: true }
    },
  }
}
