import { listOf, textOf } from '#src/runtime/basics/value-rules'
import { draftPlace } from '#src/ui/stored/drafts'
import { localStore, readStoredJson, storeIfRoom } from '#src/ui/stored/local-store'
import type { ImprintSuggestion } from '../../games/imprints/imprint-rules'
import type { ImprintKind, RelationshipQuestion } from '../../types'
import type { Player } from '../players'

export interface DrawnCard {
  kind: ImprintKind
  level: number
  /** With the names filled in. */
  prompt: string
  actor: Player
  round: number
  state: 'open' | 'submitting' | 'completed' | 'skipped'
  /** What the user has typed so far, or what the role has said. */
  answer: string
  /** The user's answer without the words that they are still saying. */
  settledAnswer?: string
  failure: string
}

/**
 * All that lies between the user and one role. Another role gets another table, so that what a slow model
 * brings later is put down where it was asked for.
 */
export interface Table {
  roleId: string
  card?: DrawnCard
  /** What was just played, for the role. */
  sessionLines: string[]
  library: RelationshipQuestion[]
  suggestions: ImprintSuggestion[]
  proposing: boolean
}

const unsaved = (roleId: string) => draftPlace(roleId, 'imprint answer')

/** Typed, and not stored yet. */
export const hasUnsavedWords = (card?: DrawnCard): boolean => card?.state === 'open' && card.answer.trim() !== ''

/** The user's words wait with their card, until they are stored or another card is drawn. */
export const keepWords = ({ roleId, card }: Table): void => unsaved(roleId).keep(hasUnsavedWords(card) && card)

export const newTable = (roleId: string): Table => ({
  roleId,
  card: unsaved(roleId).read() as DrawnCard | undefined,
  sessionLines: [],
  library: [],
  suggestions: [],
  proposing: false,
})

const RECENT = 'vemo_imprint_recent_v1'
const TURN = 'vemo_imprint_turn_v1'
const MOST_RECENT = 18

const readRecent = (): string[] => listOf(readStoredJson(RECENT)).map(textOf)

/** Whose turn it is and which cards came lately; both outlast a restart. */
export const createRotation = () => {
  let turn: Player = localStore.getItem(TURN) === 'assistant' ? 'assistant' : 'user'
  let recent = readRecent()
  return {
    turn: () => turn,
    recent: () => recent,
    passTurn(from: Player): void {
      turn = from === 'user' ? 'assistant' : 'user'
      storeIfRoom(TURN, turn)
    },
    rememberImprintCard(id: string): void {
      recent = [...recent.filter((other) => other !== id), id].slice(-MOST_RECENT)
      storeIfRoom(RECENT, JSON.stringify(recent))
    },
  }
}
