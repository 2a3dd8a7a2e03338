import { recordOf } from '#src/runtime/basics/value-rules'
import { localStore, readStoredJson, storeIfRoom } from '#src/ui/stored/local-store'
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

/** Every role has a board of its own. */
const gomokuStateKeyFor = (roleId: string): string => `vemo_gomoku_state_v2:${encodeURIComponent(roleId)}`

/** Off Android the board that was last in use also lies here, where the home's widget looks for it. */
const LAST_BOARD = 'vemo_gomoku_state_v1'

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

const readState = (key: string): Partial<GomokuState> => recordOf(readStoredJson(key))

/** Earlier versions had no other board off Android. The next role to play would take its place. */
const keepLastBoard = (roleId: string): void => {
  const text = localStore.getItem(LAST_BOARD)
  const key = gomokuStateKeyFor(readState(LAST_BOARD).characterId ?? roleId)
  if (text && !localStore.getItem(key)) storeIfRoom(key, text)
}

export const loadGomokuState = (roleId: string): GomokuState => {
  if (!isAndroid()) keepLastBoard(roleId)
  const fresh = newGomokuState(roleId)
  const stored = readState(gomokuStateKeyFor(roleId))
  const board = readBoard(stored.board)
  if (!board || stored.board?.length !== CELLS) return fresh
  return { ...fresh, ...stored, characterId: roleId, board, busy: false }
}

/** Fails when the device has no room. */
export const storeGomokuState = (state: GomokuState): void => {
  const text = JSON.stringify({ ...state, busy: false })
  localStore.setItem(gomokuStateKeyFor(state.characterId), text)
  if (!isAndroid()) localStore.setItem(LAST_BOARD, text)
}

export const forgetGomokuState = (roleId: string): void => {
  localStore.removeItem(gomokuStateKeyFor(roleId))
  if (readState(LAST_BOARD).characterId === roleId) localStore.removeItem(LAST_BOARD)
}
