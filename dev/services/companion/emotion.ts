/*
 * Keeps the scores of each character in a map that lives as long as one set of routes, and reads,
 * changes and turns all answer from it. A client sends back the revision it last saw together with
 * its changes, and a stale one is refused before any score moves.
 */
import { type Routes, refusal } from './routes'

interface EmotionState {
  characterId: string
  scores: Record<string, { surface: number; inner: number }>
  revision: number
  updatedAt: string
}

interface Update {
  emotionId: string
  delta: { surface: number; inner: number }
}

const within = (value: number) => Math.min(10, Math.max(0, value))

/** What each role feels on the server: every change makes a new revision, and has to know the last one. */
export const createEmotionRoutes = (): Routes => {
  const states = new Map<string, EmotionState>()
  // Even a read stores the blank state, so the first change to a new character must expect
  // revision 0.
  const stateOf = (characterId: string): EmotionState => {
    const state = states.get(characterId) ?? { characterId, scores: {}, revision: 0, updatedAt: '' }
    states.set(characterId, state)
    return state
  }
  return {
    'GET /v1/emotion': ({ query }) => ({ state: stateOf(query.get('characterId') ?? '') }),

    'POST /v1/emotion/tool': ({ body }) => {
      const state = stateOf(body.characterId)
      if (body.expectedRevision !== state.revision) throw refusal(409, 'CONFLICT', '状态已经更新')
      for (const { emotionId, delta } of body.args.updates as Update[]) {
        const { surface = 0, inner = 0 } = state.scores[emotionId] ?? {}
        // Surface 9 with a delta of 3 ends at 10, and 1 with -4 at 0. Repeated updates of one
        // emotion build on each other.
        state.scores[emotionId] = { surface: within(surface + delta.surface), inner: within(inner + delta.inner) }
      }
      state.revision += 1
      state.updatedAt = new Date().toISOString()
      return { state, applied: true, events: [] }
    },

    'POST /v1/turn': ({ body }) => ({ state: stateOf(body.characterId), sideModel: '', followUps: [] }),
  }
}
