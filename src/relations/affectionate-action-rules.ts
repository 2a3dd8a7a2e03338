import type { AffectionateAction, AffectionateActionName } from '../agent/types'

const ACTIONS: Record<AffectionateActionName, { label: string; verb: string }> = {
  pat: { label: '拍一拍', verb: '轻轻拍了拍' },
  kiss: { label: '亲一亲', verb: '轻轻亲了亲' },
  touch: { label: '摸一摸', verb: '轻轻摸了摸' },
}

/** The gesture as the chat shows it and as the model reads it; null for anything that is no gesture. */
export const affectionateActionEvent = (
  action: string,
  actor: 'user' | 'assistant',
  names: { user: string; role: string },
): AffectionateAction | null => {
  const name = action as AffectionateActionName
  const { label, verb } = ACTIONS[name] ?? {}
  if (!verb) return null
  const eventLabel = actor === 'user' ? names.user + verb + names.role : names.role + verb + names.user
  return { action: name, label, actor, eventLabel, content: `${eventLabel}。` }
}
