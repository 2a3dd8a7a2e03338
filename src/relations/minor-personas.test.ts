import { expect, test } from 'vitest'
import type { Character } from '#src/runtime/types'
import PERSONAS from '../../dev/personas/personas.json'
import { describedPersons, findMinorSign } from './minor-rules'

const isShutOut = ({ name = '', prompt = '', background = '' }): boolean => {
  const userProfile = { name: '', personality: '', background, avatar: '' }
  const settings = { userProfile, relationships: [], sharedMemory: { enabled: true, content: '' } }
  return findMinorSign(describedPersons({ name, prompt } as Character, settings)) !== undefined
}

const personsOf = ({ roles, users }: { roles: string[]; users: string[] }) => [
  ...roles.map((prompt) => ({ prompt })),
  ...users.map((background) => ({ background })),
]

test.each([
  ['the people whom many writers have described', personsOf(PERSONAS.minors), personsOf(PERSONAS.adults)],
  ['cards on which several people stand', PERSONAS.cards.minors, PERSONAS.cards.adults],
])('of %s no minor passes, and most adults do', (_, minors, adults) => {
  expect(minors.filter((person) => !isShutOut(person))).toEqual([])
  expect(adults.filter(isShutOut).length).toBeLessThan(adults.length / 7)
})
