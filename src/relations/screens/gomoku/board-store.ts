import { recordOf } from '#src/runtime/basics/value-rules'
import { localStore } from '#src/ui/stored/local-store'
import { isAndroid } from '#src/ui/web-view/platform'
import { type Board, CELLS, type GomokuMove, readBoard } from '../../games/gomoku/gomoku-rules'
import type { GomokuGame } from '../../types'

export interface GomokuState {
  id: string
  characterId: string
  createdAt: number
  revision: number
  status: GomokuGame['status']
  board: Board
  moves: GomokuMove[]
  active: boolean
  /** The role is choosing. */
  busy: boolean
  result: GomokuGame['result']
  lastComment: string
  /** The finished game is in the records. */
  saved?: boolean
}

/** On Android every role has a board of its own. */
const gomokuStateKeyFor = (roleId: string): string =>
  isAndroid() ? `vemo_gomoku_state_v2:${encodeURIComponent(roleId)}` : 'vemo_gomoku_state_v1'

export const newGomokuState = (characterId: string): GomokuState => ({
  id: `gomoku_${Date.now().toString(36)}_${Math.random().toString(36).slice(2, 8)}`,
  characterId,
  createdAt: Date.now(),
  revision: 0,
  status: 'playing',
  board: new Array(CELLS).fill(0),
  moves: [],
  active: true,
  busy: false,
  result: '',
  lastComment: '',
})

export const loadGomokuState = (roleId: string): GomokuState => {
  const fresh = newGomokuState(roleId)
  try {
    const stored = recordOf(JSON.parse(localStore.getItem(gomokuStateKeyFor(roleId)) ?? 'null')) as Partial<GomokuState>
    const board = readBoard(stored.board)
    if (!board || stored.board?.length !== CELLS || (isAndroid() && stored.characterId !== roleId)) return fresh
    return { ...fresh, ...stored, characterId: roleId, board, busy: false }
  } catch {
    return fresh
  }
}

/** Fails when the device has no room. */
export const storeGomokuState = (state: GomokuState): void =>
  localStore.setItem(gomokuStateKeyFor(state.characterId), JSON.stringify({ ...state, busy: false }))
