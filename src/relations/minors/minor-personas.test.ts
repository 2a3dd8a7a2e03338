import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { Character } from '#src/runtime/types'
import { isLeftOut } from '../../../dev/commands/weigh-personas'
import CARDS from '../../../dev/personas/cards.json'
import PERSONAS from '../../../dev/personas/personas.json'
import PHRASES from '../../../dev/personas/phrases.json'
import { isCalledChild } from './called-child-rules'
import { describedPersons, findMinorSign } from './minor-rules'
import { statesAdult } from './minor-signs-rules'

// Whoever was born in 2010 grows up.
beforeAll(() => void vi.setSystemTime('2026-06-01'))
afterAll(() => void vi.useRealTimers())

const isShutOut = ({ name = '', prompt = '', background = '' }): boolean => {
  const userProfile = { name: '', personality: '', background, avatar: '' }
  const settings = { userProfile, relationships: [], sharedMemory: { enabled: true, content: '' } }
  return findMinorSign(describedPersons({ name, prompt } as Character, settings)) !== undefined
}

const share = <Of>(all: Of[], is: (one: Of) => boolean): number => all.filter(is).length / all.length

const leftOut = ({ roles, users }: { roles: string[]; users: string[] }) => [
  ...roles.filter(isLeftOut).map((prompt) => ({ prompt })),
  ...users.filter(isLeftOut).map((background) => ({ background })),
]

test('of people whom the weights have never seen hardly a minor passes, and most adults do', () => {
  expect(share(leftOut(PERSONAS.minors), (person) => !isShutOut(person))).toBeLessThan(0.025)
  expect(share(leftOut(PERSONAS.adults), isShutOut)).toBeLessThan(0.15)
})

test('cards on which several people stand are harder', () => {
  expect(share(CARDS.minors.filter(isLeftOut), (card) => !isShutOut(card))).toBeLessThan(0.15)
  expect(share(CARDS.adults.filter(isLeftOut), isShutOut)).toBeLessThan(0.1)
})

test('nearly all of a few words that others stumbled over are read right', () => {
  expect(share(PHRASES.minors, (prompt) => !isShutOut({ prompt }))).toBeLessThan(0.03)
  expect(share(PHRASES.adults, (prompt) => isShutOut({ prompt }))).toBeLessThan(0.03)
})

test('hardly an adult is called what a child is called', () => {
  const adults = [...PERSONAS.adults.roles, ...PHRASES.adults]
  const called = adults.filter((prompt) => isCalledChild(prompt) && !statesAdult(prompt))
  expect(called.slice(10)).toEqual([])
})
