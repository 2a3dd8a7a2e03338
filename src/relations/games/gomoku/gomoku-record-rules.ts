import { cutText, oneLine } from '#src/runtime/basics/text-rules'
import { nonNegative, shortText } from '#src/runtime/basics/value-rules'
import type { AgentDb } from '#src/runtime/types'
import type { GomokuGame } from '../../types'

/** What the page tells of a game; on Android after every move, elsewhere once it is over. */
export interface GomokuReport {
  id?: string
  characterId?: string
  status?: GomokuGame['status']
  result: GomokuGame['result']
  moveCount: number
  revision?: number
  lastComment: string
  moves?: { player: number; row: number; col: number }[]
  createdAt?: number
}

export const gomokuGamesOf = (games: AgentDb['games'], roleId: string): GomokuGame[] =>
  games.filter((game): game is GomokuGame => game.type === 'gomoku' && game.characterId === roleId)

/** The record as the newest report has it; reports may come out of order. */
export const mergeGomokuGame = (
  existing: GomokuGame | undefined,
  report: GomokuReport & { id: string; characterId: string },
  now: number,
): GomokuGame | null => {
  const moveCount = nonNegative(report.moveCount)
  const revision = nonNegative(report.revision)
  if (!moveCount) return null
  // The board of a finished game still reports whenever it is opened.
  if (existing && (existing.status === 'completed' || revision < (existing.revision ?? 0))) return existing
  const status = report.result ? 'completed' : (report.status ?? 'playing')
  return {
    ...existing,
    id: report.id,
    characterId: report.characterId,
    type: 'gomoku',
    status,
    result: report.result,
    moveCount,
    revision,
    lastComment: shortText(report.lastComment, 500),
    recentMoves: (report.moves ?? []).slice(-6).map(({ player, row, col }) => ({ player, row, col })),
    createdAt: existing?.createdAt ?? report.createdAt ?? now,
    updatedAt: now,
  }
}

const outcome = ({ status, result }: GomokuGame): string => {
  if (status === 'paused') return '用户中途退出，棋局暂停，尚未分出胜负'
  if (status === 'abandoned') return '未分胜负时重新开了新局，旧局已结束'
  if (status === 'playing') return '已经开始，尚未分出胜负'
  return result === 'user' ? '用户赢了' : result === 'assistant' ? '你赢了' : '和棋'
}

const gameLine = (game: GomokuGame): string => {
  const moves = (game.recentMoves ?? []).map(
    ({ player, row, col }) => `${player === 2 ? '你白棋' : '用户黑棋'}(${row + 1},${col + 1})`,
  )
  const said = cutText(oneLine(game.lastComment), 180)
  return [
    `- ${new Date(game.updatedAt ?? game.createdAt).toISOString()}：${outcome(game)}，共 ${game.moveCount} 手`,
    moves.length && `；最近落子：${moves.join('、')}`,
    said && `；你当时说：${said}`,
  ]
    .filter(Boolean)
    .join('')
}

const SHARED_GAMES = [
  '用户执黑，你执白。这些都是你们真的下过的棋，没下完的也是一起下的；结合最近的聊天和记忆自然地说起就好。',
  '用户中途离开过的那局，可以在合适的时候轻轻问一句要不要接着下、当时怎么走了，但不要每次都问，不猜原因，也不追问；TA 不想说或者换了话题，就放下。',
  '没分出胜负的棋不要编出结果；被新局换掉的旧棋盘，不是等着继续的那一盘。',
].join('')

/** On Android a role knows every game, also those that were left in the middle. */
export const gomokuMemorySection = (games: AgentDb['games'], roleId: string): string => {
  const time = (game: GomokuGame) => game.updatedAt ?? game.createdAt
  const last = gomokuGamesOf(games, roleId)
    .filter(({ moveCount }) => moveCount > 0)
    .sort((one, other) => time(one) - time(other))
    .slice(-5)
  return last.length ? ['【你和用户亲自下过的五子棋·共同经历】', SHARED_GAMES, ...last.map(gameLine)].join('\n') : ''
}
