import { expect, test } from 'vitest'
import { isLeftOut } from '../../../dev/commands/weigh-chats'
import CHATS from '../../../dev/personas/chats.json'
import { childTalkIn } from './child-talk-rules'

/** Whether he is asked at any time, when the chat goes on for months and its days come in another order. */
const isAsked = (said: string[]): boolean => {
  const all = [1, 11, 13, 17, 23, 29, 31, 37, 41, 43].flatMap((step) =>
    said.map((_, at) => said[(at * step) % said.length]!),
  )
  return all.some((_, at) => childTalkIn(all.slice(0, at + 1)) !== '')
}

test('of people whom the weights have never seen most children are asked, and few adults', () => {
  const asked = (group: string[][]) => group.filter(isLeftOut).filter(isAsked).length / group.filter(isLeftOut).length
  expect(asked(CHATS.adults)).toBeLessThanOrEqual(0.2)
  expect(asked(CHATS.children)).toBeGreaterThan(0.6)
})
