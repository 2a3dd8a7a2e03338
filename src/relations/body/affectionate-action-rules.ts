import type { AffectionateAction, AffectionateActionName } from '../../agent/types'
import type { Character } from '../../runtime/types'
import { isMinorCharacter } from '../minor-rules'

const ACTIONS: Record<AffectionateActionName, { label: string; verb: string }> = {
  pat: { label: '拍一拍', verb: '轻轻拍了拍' },
  kiss: { label: '亲一亲', verb: '轻轻亲了亲' },
  touch: { label: '摸一摸', verb: '轻轻摸了摸' },
}

/**
 * The gesture as the chat shows it and as the model reads it; null for anything that is no gesture.
 * With a minor only the pat is one, whoever makes it.
 */
export const affectionateActionEvent = (
  action: string,
  actor: 'user' | 'assistant',
  { user, role }: { user: string; role: Character },
): AffectionateAction | null => {
  const name = action as AffectionateActionName
  const { label, verb } = ACTIONS[name] ?? {}
  if (!verb || (name !== 'pat' && isMinorCharacter(role))) return null
  const roleName = role.name.trim() || 'TA'
  const eventLabel = actor === 'user' ? user + verb + roleName : roleName + verb + user
  return { action: name, label, actor, eventLabel, content: `${eventLabel}。` }
}
