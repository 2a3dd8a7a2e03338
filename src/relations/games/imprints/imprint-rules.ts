import { clamp, numberOf } from '#src/runtime/basics/value-rules'
import type { ImprintKind, RelationshipQuestion } from '../../types'
import type { ImprintCard } from './imprint-deck-rules'

export type ImprintSuggestion = Pick<RelationshipQuestion, 'kind' | 'level' | 'text'>

export const imprintKindLabels: Record<ImprintKind, string> = { truth: '坦白', action: '行动' }

const LEVEL_LABELS = ['轻一点', '再靠近', '别替我留余地']

export const imprintLevelLabel = (level: number): string => LEVEL_LABELS[level - 1] ?? ''

export const readImprintKind = (value: unknown): ImprintKind =>
  value === 'action' || value === imprintKindLabels.action ? 'action' : 'truth'

export const readImprintLevel = (value: unknown, fallback = 1): number =>
  clamp(Math.round(numberOf(value, fallback)), 1, 3)

export const fillImprintNames = (text: string, names: { assistant: string; user: string }): string =>
  text.replace(/\{\{(name|user)\}\}/g, (_, who) => (who === 'name' ? names.assistant : names.user))

export interface ImprintWish {
  /** Lighter cards come too. */
  level: number
  kind: ImprintKind | 'mixed'
}

/** A card that did not come lately; when all did, at least another one than the last. */
export const pickImprintCard = (
  pool: ImprintCard[],
  { level, kind }: ImprintWish,
  recent: string[],
  random: () => number,
): ImprintCard | undefined => {
  const fitting = pool.filter((card) => card.level <= level && (kind === 'mixed' || card.kind === kind))
  const without = (ids: string[]) => fitting.filter(({ id }) => !ids.includes(id))
  const cards = [without(recent), without(recent.slice(-1)), fitting].find(({ length }) => length) ?? []
  return cards[Math.floor(random() * cards.length)]
}
