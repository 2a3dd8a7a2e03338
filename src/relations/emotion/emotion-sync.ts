import type { ChatMessage } from '#src/agent/types'
import type { ServerError } from '#src/presence/server/server-rules'
import { shortText } from '#src/runtime/basics/value-rules'
import { logFailure } from '#src/runtime/log-failure'
import type { Runtime } from '#src/runtime/runtime'
import type { EmotionHistoryEntry, ServerEmotionState } from '../types'
import { localIsoTime, readServerEmotionState, toServerEmotionUpdates } from './server-emotion-rules'

/**
 * Tells the companion server what the roles feel, from the Android app while server push is on. Nothing waits for it,
 * and a server that fails is only logged.
 */
export interface EmotionSync {
  /** A chat turn begins with this message; what the role's tools change in it belongs together. */
  beginEmotionTurn(userMessage: ChatMessage): void
  reportToolEmotion(roleId: string, entry: EmotionHistoryEntry): Promise<void>
  endEmotionTurn(userMessage: ChatMessage, reply: ChatMessage): Promise<void>
  /** The last state that the server told; null when there is none, or no server. */
  getServerEmotionState(roleId: string): ServerEmotionState | null
  refreshServerEmotionState(roleId: string): Promise<ServerEmotionState | null>
}

interface EmotionTurn {
  turnId: string
  startedAt: number
  toolCallIds: string[]
}

const MOST_TOOL_CALLS = 11

const isConflict = (error: unknown): boolean => {
  const { status, code } = error as Partial<ServerError>
  return status === 409 || code === 'CONFLICT'
}

const summaryOf = ({ id, role, content, createdAt }: ChatMessage) => ({
  messageId: id,
  role,
  summary: shortText(content, 2000),
  createdAt: localIsoTime(createdAt),
})

export const createEmotionSync = (rt: Runtime): EmotionSync => {
  const turns = new Map<string, EmotionTurn>()
  const states = new Map<string, ServerEmotionState>()
  /** The address and the token that the states came from. */
  let account = ''

  /** States of another account are forgotten. Answers the present account, empty without one. */
  const currentAccount = (): string => {
    const server = rt.companionServer.connection()
    const present = server ? `${server.baseUrl} ${server.token}` : ''
    if (present !== account) states.clear()
    account = present
    return rt.phone.platform === 'android' && server?.enabled ? present : ''
  }

  const ask = async (path: string, roleId: string, body?: object): Promise<ServerEmotionState | null> => {
    const asked = currentAccount()
    const answer = await rt.companionServer.request(path, body && { method: 'POST', body })
    const state = readServerEmotionState(answer.state, states.get(roleId)?.revision)
    if (state && asked === currentAccount()) states.set(roleId, state)
    return state
  }

  const fetchState = async (roleId: string): Promise<ServerEmotionState | null> => {
    let state: ServerEmotionState | null = null
    await logFailure('[server-emotion] 拉取状态失败：', async () => {
      if (currentAccount()) state = await ask(`/v1/emotion?characterId=${encodeURIComponent(roleId)}`, roleId)
    })
    return state
  }

  return {
    beginEmotionTurn({ id, characterId, createdAt }) {
      turns.set(characterId, { turnId: `turn_${id}`, startedAt: createdAt, toolCallIds: [] })
    },

    async reportToolEmotion(roleId, entry) {
      if (!currentAccount()) return
      const turn = turns.get(roleId)
      turn?.toolCallIds.push(entry.id)
      const updates = toServerEmotionUpdates(entry)
      if (!updates.length) return

      const report = ({ revision }: ServerEmotionState) =>
        ask('/v1/emotion/tool', roleId, {
          requestId: `req_emotool_${rt.newId()}`,
          characterId: roleId,
          turnId: turn?.turnId ?? `turn_${entry.id}`,
          toolCallId: entry.id,
          expectedRevision: revision,
          args: { updates },
        })
      const known = states.get(roleId) ?? (await fetchState(roleId))
      if (!known) return
      await logFailure('[server-emotion] 工具上报失败：', async () => {
        try {
          await report(known)
        } catch (error) {
          if (!isConflict(error)) throw error
          const newer = await fetchState(roleId)
          if (newer) await logFailure('[server-emotion] 工具上报重试失败：', () => report(newer))
        }
      })
    },

    async endEmotionTurn(userMessage, reply) {
      const roleId = reply.characterId
      const turn = turns.get(roleId)
      turns.delete(roleId)
      if (!turn?.toolCallIds.length || !currentAccount()) return
      const report = {
        requestId: `req_turn_${rt.newId()}`,
        characterId: roleId,
        turnId: turn.turnId,
        startedAt: localIsoTime(turn.startedAt),
        endedAt: localIsoTime(rt.phone.clock.now()),
        messages: [userMessage, reply].map(summaryOf),
        toolCallIds: turn.toolCallIds.slice(0, MOST_TOOL_CALLS),
      }
      await logFailure('[server-emotion] 回合上报失败：', () => ask('/v1/turn', roleId, report))
    },

    getServerEmotionState: (roleId) => (currentAccount() ? (states.get(roleId) ?? null) : null),

    async refreshServerEmotionState(roleId) {
      await rt.startUp.ready()
      return fetchState(roleId)
    },
  }
}
