import { expect, test, vi } from 'vitest'
import { createTestRuntime } from '#dev/phone/apps/test-runtime'
import type { Models } from '#src/agent/model/model-calls'
import type { PlatformName } from '#src/platform/types'
import { type GomokuReport, gomokuMemorySection } from './gomoku-record-rules'
import { type Board, CELLS, fallbackGomokuMove, isFiveInRow } from './gomoku-rules'

const boardWith = (black: number[], white: number[] = []): Board =>
  Array.from({ length: CELLS }, (_, at) => (black.includes(at) ? 1 : white.includes(at) ? 2 : 0))

test('five or more in any direction win, but not over the edge', () => {
  expect(isFiveInRow(boardWith([0, 1, 2, 4, 5]), 3, 1)).toBe(true)
  expect(isFiveInRow(boardWith([0, 16, 32, 48]), 64, 1)).toBe(true)
  expect(isFiveInRow(boardWith([12, 13, 14, 15]), 16, 1)).toBe(false)
})

test('the player on the device wins first, then blocks, then keeps to the middle', () => {
  const threat = [30, 31, 32, 33]
  expect(fallbackGomokuMove(boardWith(threat, [60, 61, 62, 63]), () => 0)).toBe(64)
  expect(fallbackGomokuMove(boardWith(threat), () => 0)).toBe(34)
  expect(fallbackGomokuMove(boardWith([]), () => 0)).toBe(112)
  expect(fallbackGomokuMove(new Array(CELLS).fill(1), () => 0)).toBe(-1)
})

const started = async (platform: PlatformName, answer = '') => {
  const askAsCharacter = vi.fn(async (..._asked: unknown[]) => ({ text: answer }))
  const models = { askAsCharacter } as unknown as Models
  const { rt, phone } = createTestRuntime({ platform, services: { models } })
  await phone.finish(rt.startUp.ready())
  return { rt, phone, askAsCharacter }
}

test.each([
  ['{"row":8,"col":8,"comment":"到你了"}', { row: 7, col: 7, comment: '到你了' }],
  ['最后一手是 [8,7]。\n{"row":8,"col":8,"comment":"到你了"}', { row: 7, col: 7, comment: '到你了' }],
  ['```json\n{"row":15,"col":1}\n```', { row: 14, col: 0, comment: '这一手，我想落在这里。' }],
])('reads the move out of %s', async (answer, move) => {
  const { rt, askAsCharacter } = await started('web', answer)
  expect(await rt.gomoku.gomokuMove({ board: boardWith([]), moves: [] })).toEqual(move)
  expect(askAsCharacter.mock.lastCall?.[2]).toMatch(/^现在是\[.+ 周. \d\d:\d\d\]。当前棋盘/)
})

test.each(['我想想', '{"row":1,"col":1}', '{"row":16,"col":1}', '{"row":"一"}'])(
  'takes no move from %s',
  async (answer) => {
    const { rt } = await started('web', answer)
    await expect(rt.gomoku.gomokuMove({ board: boardWith([0]), moves: [] })).rejects.toThrow()
  },
)

test('what a role says with a move to a taken place is not lost', async () => {
  const { rt } = await started('web', '{"row":1,"col":1,"comment":"堵你"}')
  await expect(rt.gomoku.gomokuMove({ board: boardWith([0]), moves: [] })).rejects.toMatchObject({ comment: '堵你' })
})

test('a player who has told no name is not called "用户" over the board', async () => {
  const { rt, phone, askAsCharacter } = await started('web', '{"row":8,"col":8}')
  const askedOf = async (name: string) => {
    await phone.finish(rt.saveSettings({ userProfile: { name } }))
    await rt.gomoku.gomokuMove({ board: boardWith([]), moves: [] })
    return askAsCharacter.mock.lastCall?.[1]
  }
  expect(await askedOf('你')).toContain('绝不叫 TA“用户”')
  expect(await askedOf('小满')).not.toContain('用户”')
})

test('on Android a late report never undoes a newer one, and what was left is remembered as left', async () => {
  const { rt, phone } = await started('android')
  const report = {
    id: 'g',
    result: '' as const,
    moveCount: 3,
    lastComment: '慢慢来',
    moves: [{ player: 2, row: 7, col: 7 }],
  }
  const save = (more: object) => phone.finish(rt.gomoku.saveGomokuGame({ ...report, ...more }))
  expect(await save({ moveCount: 0 })).toBeNull()
  await save({ revision: 5, status: 'paused' })
  await save({ revision: 4, moveCount: 2 })
  const { games } = rt.records.db()
  expect(games).toHaveLength(1)
  expect(gomokuMemorySection(games, rt.roles.activeRoleId())).toContain(
    '用户中途退出，棋局暂停，尚未分出胜负，共 3 手；最近落子：你白棋(8,8)；你当时说：慢慢来',
  )
  await phone.finish(rt.roles.createProfile())
  await expect(save({})).rejects.toThrow('不能覆盖其他角色的棋局')
})

test('a finished game keeps its time, however often its board is opened', async () => {
  const { rt, phone } = await started('android')
  const game = { id: 'g', lastComment: '', moveCount: 9 }
  const save = (more: Partial<GomokuReport>) => phone.finish(rt.gomoku.saveGomokuGame({ ...game, result: '', ...more }))
  await save({ revision: 9, status: 'playing' })
  const won = await save({ revision: 10, status: 'completed', result: 'user' })
  await phone.advance(60_000)
  expect(await save({ revision: 11, status: 'completed', result: 'user' })).toEqual(won)
  await save({ id: 'rematch', moveCount: 1, revision: 2, status: 'playing' })
  expect(rt.records.db().games).toMatchObject([won, { id: 'rematch', status: 'playing' }])
})
