import { expect, test } from 'vitest'
import { startWithTools } from '#dev/phone/apps/test-tools'

test('a number is found by halves, in the game of the role that started it', async () => {
  const { rt, use, anotherRole } = await startWithTools()
  await use('game_start', { type: 'guess_number' })
  await use('game_start', { type: 'guess_number' }, await anotherRole())
  let [low, high, result] = [1, 100, '']
  while (result !== 'correct') {
    const number = Math.floor((low + high) / 2)
    result = (await use('game_guess', { number })).result
    if (result === 'higher') low = number + 1
    else high = number - 1
  }
  expect(rt.records.db().games).toMatchObject([{ active: false }, { active: true, attempts: 0 }])
  await expect(use('game_guess', { number: 5 })).rejects.toThrow('当前没有进行中的猜数字游戏')
})
