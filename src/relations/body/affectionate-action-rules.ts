import type { AffectionateAction, AffectionateActionName } from '#src/agent/types'
import { oneOf } from '#src/runtime/basics/value-rules'
import { toldUserName } from '#src/runtime/role/user-name-rules'

export const affectionateActions: Record<AffectionateActionName, { label: string; verb: string }> = {
  pat: { label: '拍一拍', verb: '轻轻拍了拍' },
  kiss: { label: '亲一亲', verb: '轻轻亲了亲' },
  touch: { label: '摸一摸', verb: '轻轻摸了摸' },
}

/** With a minor only the pat is a gesture, whoever makes it. */
export const gesturesWith = (minor: boolean): AffectionateActionName[] => (minor ? ['pat'] : ['pat', 'kiss', 'touch'])

/** The gesture as the chat shows it and as the model reads it; null for anything that is no gesture. */
export const affectionateActionEvent = (
  action: unknown,
  actor: AffectionateAction['actor'],
  names: { user: string; role: string },
  minor: boolean,
): AffectionateAction | null => {
  const name = oneOf(action, gesturesWith(minor))
  if (!name) return null
  const { label, verb } = affectionateActions[name]
  const byUser = (user: string) => user + verb + names.role
  const eventLabel = actor === 'user' ? byUser(names.user) : names.role + verb + names.user
  // A role that is touched by "你" would take that for itself.
  const told = actor === 'user' ? byUser(toldUserName(names.user) || 'TA') : eventLabel
  return { action: name, label, actor, eventLabel, content: `${told}。` }
}
