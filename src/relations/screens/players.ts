import { toldUserName } from '#src/runtime/role/user-name-rules'
import { agent } from '#src/ui/agent'
import { homeAvatarHtml, userFaceHtml } from '#src/ui/pictures/avatar'

export type Player = 'user' | 'assistant'

/** What the two at a game are called. */
export const playerNames = (): Record<Player, string> => {
  const { character } = agent().getSettings()
  return { user: toldUserName(character.userName) || '你', assistant: character.name.trim() || 'TA' }
}

/** The lamp is with whoever has the turn. */
export const playerFaceHtml = (player: Player, hasTurn = false) =>
  player === 'user'
    ? userFaceHtml(hasTurn)
    : homeAvatarHtml(agent().getSettings().character.avatar, playerNames().assistant, hasTurn)
