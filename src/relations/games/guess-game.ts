import { inputSchema, type LocalTool } from '#src/agent/tools/local-tool-rules'
import { numberOf } from '#src/runtime/basics/value-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { GuessNumberGame } from '../types'

const GAME_WORDS = /小游戏|猜数字|棋|玩(?:一局|游戏)|game/i

const ANSWERS = { correct: '猜对了', higher: '答案更大', lower: '答案更小' }

const NUMBER = /[\d０-９一二两三四五六七八九十百]/

const runningGame = (rt: Runtime, roleId: string): GuessNumberGame | undefined =>
  rt.records
    .db()
    .games.filter((one): one is GuessNumberGame => one.type === 'guess_number' && one.active)
    .filter(({ characterId }) => characterId === roleId)
    .pop()

export const createGuessGameTools = (rt: Runtime): LocalTool[] => [
  {
    name: 'game_start',
    title: '开始小游戏',
    // On the iPhone's page 触点 the board comes and goes with the hour.
    description:
      '在聊天里开始一局小游戏，目前只有猜数字。App 里你们还能一起下五子棋、玩关系印记，要由用户打开：在「触点」页；那里没看到，就点聊天右上角的电话，通话页里也有。',
    inputSchema: inputSchema({ type: { type: 'string', enum: ['guess_number'], description: '猜数字' } }, ['type']),
    inTurn: GAME_WORDS,
    async run(_input, { roleId }) {
      const game: GuessNumberGame = {
        id: rt.newId(),
        characterId: roleId,
        type: 'guess_number',
        secret: 1 + Math.floor(rt.phone.random() * 100),
        attempts: 0,
        active: true,
        createdAt: rt.phone.clock.now(),
      }
      rt.records.db().games.push(game)
      await rt.records.persistDb()
      return {
        ok: true,
        gameId: game.id,
        instructions: '已经想好 1 到 100 之间的整数，请让用户开始猜。不要透露答案。',
      }
    },
  },
  {
    name: 'game_guess',
    title: '小游戏操作',
    description: '替用户在猜数字游戏里提交一次猜测，结果会告诉你猜对了，还是答案更大或更小。',
    inputSchema: inputSchema({ number: { type: 'integer', minimum: 1, maximum: 100, description: '猜的数字' } }, [
      'number',
    ]),
    // In the middle of a game people send nothing but numbers.
    inTurn: (words, _messages, { roleId }) =>
      GAME_WORDS.test(words) || (NUMBER.test(words) && !!runningGame(rt, roleId)),
    async run(input, { roleId }) {
      const game = runningGame(rt, roleId)
      if (!game) throw new Error('当前没有进行中的猜数字游戏')
      const guess = numberOf(input.number, Number.NaN)
      if (Number.isNaN(guess)) throw new Error('要猜哪个数字？')
      const result = guess === game.secret ? 'correct' : guess < game.secret ? 'higher' : 'lower'
      game.attempts += 1
      game.active = result !== 'correct'
      await rt.records.persistDb()
      return { result, attempts: game.attempts, message: ANSWERS[result] }
    },
  },
]
