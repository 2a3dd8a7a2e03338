import { weekdayStamp } from '#src/agent/history/message-text-rules'
import { parseLooseJson } from '#src/runtime/basics/loose-json-rules'
import { cutText } from '#src/runtime/basics/text-rules'
import { recordOf, shortText } from '#src/runtime/basics/value-rules'
import { addressRule, toldUserName } from '#src/runtime/role/user-name-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { DialogueLanguage, RoleProfile } from '#src/runtime/types'
import type { GomokuGame } from '../../types'
import { type GomokuReport, mergeGomokuGame } from './gomoku-record-rules'
import { type Board, boardText, type GomokuMove, readBoard, SIZE } from './gomoku-rules'

export interface GomokuQuestion {
  characterId?: string
  board: unknown
  moves: Pick<GomokuMove, 'player' | 'row' | 'col'>[]
  /** "voice": the comment is spoken in a call. */
  mode?: 'voice' | ''
}

export interface Gomoku {
  /**
   * The role's own choice, and what it says with it. Fails when it does not come to one; where it chose no free place,
   * the error carries its `comment`.
   */
  gomokuMove(question: GomokuQuestion): Promise<{ row: number; col: number; comment: string }>
  /** Null while nothing was played. */
  saveGomokuGame(report: GomokuReport): Promise<GomokuGame | null>
}

const MOST_GAMES = 200

const COMMENT_RULES: Record<DialogueLanguage, string> = {
  en: 'comment must be one short natural English sentence.',
  zh: 'comment 必须是一句自然简短的中文。',
  auto: 'comment 跟随用户当前主要语言，不要双语重复。',
}

const SPOKEN_ENGLISH_RULE =
  'comment 必须先写一句自然简短的英文；然后换行，以“中文：”开头给出完整中文翻译。中文只显示，不朗读。'

const instructions = ({ character }: RoleProfile, user: string, role: string, isSpoken: boolean): string =>
  [
    cutText(character.prompt, 2200),
    `你是 ${role}，正在亲自和 ${user} 下一盘五子棋。你执白棋 O，${user} 执黑棋 X。${addressRule(user)}`,
    '选一个空位落子，尽量赢，也要阻止对方即将连成五子。不要声称自己只是主持或看见棋局，这是你本人在下。',
    isSpoken && character.dialogueLanguage === 'en' ? SPOKEN_ENGLISH_RULE : COMMENT_RULES[character.dialogueLanguage],
    '只返回严格 JSON，格式为 {"row":1到15,"col":1到15,"comment":"落子时对对方说的一句话"}，不要代码块或解释。',
  ].join('\n\n')

const position = (board: Board, moves: GomokuQuestion['moves']): string => {
  const last = moves.slice(-10).map(({ player, row, col }) => `${player === 2 ? 'O' : 'X'}(${row + 1},${col + 1})`)
  return `当前棋盘（第1行到第15行）：\n${boardText(board)}\n\n最近落子：${last.join(' ') || '刚开局'}\n轮到你了。`
}

export const createGomoku = (rt: Runtime): Gomoku => {
  const onAndroid = rt.phone.platform === 'android'

  return {
    async gomokuMove({ characterId, board: cells, moves, mode }) {
      const role = rt.roles.findRole((onAndroid && characterId) || rt.roles.activeRoleId())
      if (role?.id !== rt.roles.activeRoleId()) throw new Error('请回到这盘棋所属的角色')
      const board = readBoard(cells)
      if (!board) throw new Error('棋盘还没准备好')
      if (!board.includes(0)) throw new Error('棋盘已经没有空位')
      const name = role.character.name.trim() || 'TA'
      const { text } = await rt.models.askAsCharacter(
        role,
        instructions(
          rt.roles.withUserName(role),
          toldUserName(role.character.userName) || '用户',
          name,
          mode === 'voice',
        ),
        `现在是${weekdayStamp(rt.phone.clock.now())}。${position(board, moves)}`,
        onAndroid ? `vemo-gomoku:${role.id}` : 'vemo-gomoku',
      )
      const answer = parseLooseJson(text.slice(text.indexOf('{'), text.lastIndexOf('}') + 1))
      if (!answer) throw new Error(`${name}这一手犹豫了`)
      const { row, col, ...more } = recordOf(answer)
      const comment = shortText(more.comment, 240)
      const [r, c] = [Number(row) - 1, Number(col) - 1]
      const isPlace = [r, c].every((value) => Number.isInteger(value) && value >= 0 && value < SIZE)
      if (!isPlace || board[r * SIZE + c]) throw Object.assign(new Error(`${name}选的位置已经有棋了`), { comment })
      return { row: r, col: c, comment: comment || '这一手，我想落在这里。' }
    },

    async saveGomokuGame(report) {
      const characterId = (onAndroid && report.characterId) || rt.roles.activeRoleId()
      if (!rt.roles.findRole(characterId)) throw new Error('这盘棋所属的角色已不存在')
      const { games } = rt.records.db()
      const id = (onAndroid && report.id) || rt.newId()
      const at = games.findIndex((game) => game.id === id)
      const existing = games[at]
      if (existing && (existing.type !== 'gomoku' || existing.characterId !== characterId)) {
        throw new Error('不能覆盖其他角色的棋局')
      }
      const game = mergeGomokuGame(
        existing as GomokuGame | undefined,
        { ...report, id, characterId, result: onAndroid ? report.result : report.result || 'draw' },
        rt.phone.clock.now(),
      )
      if (!game) return null
      if (existing) games[at] = game
      else games.push(game)
      if (!onAndroid) rt.records.db().games = games.slice(-MOST_GAMES)
      await rt.records.persistDb()
      return { ...game }
    },
  }
}
