import { type PromptRow, shortLine } from '#src/agent/prompt/prompt-row-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { GomokuGame } from '../../types'
import { gomokuGamesOf, gomokuMemorySection } from './gomoku-record-rules'

/** The games that the role and the user have played. */
export const createGamesRow =
  (rt: Runtime): PromptRow =>
  ({ role, userName }) => {
    const { games } = rt.records.db()
    if (rt.phone.platform === 'android') return gomokuMemorySection(games, role.id)
    const done = gomokuGamesOf(games, role.id)
      .filter(({ status }) => status === 'completed')
      .slice(-3)
    if (!done.length) return ''
    const user = userName || '用户'
    const name = role.character.name.trim() || '你'
    const line = ({ result, moveCount, lastComment }: GomokuGame) => {
      const outcome = result === 'assistant' ? `${name}赢了` : result === 'user' ? `${user}赢了` : '你们和棋'
      const said = shortLine(lastComment, 100)
      return `- ${outcome}，一共落了 ${moveCount} 手${said && `；当时 ${name} 说：${said}`}`
    }
    return [
      '【你们一起下过的棋】',
      `这些是你本人和 ${user} 真正完成过的对局，可以当作共同经历自然记得。`,
      ...done.map(line),
    ].join('\n')
  }
