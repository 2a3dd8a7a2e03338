import { expect, test } from 'vitest'
import type { Character } from '#src/runtime/types'
import PERSONAS from '../../dev/personas/personas.json'
import { describedPersons, findMinorSign } from './minor-rules'

const shutOut = ({ roles, users }: { roles: string[]; users: string[] }): string[] => {
  const isShutOut = (prompt: string, background: string) => {
    const userProfile = { name: '', personality: '', background, avatar: '' }
    const settings = { userProfile, relationships: [], sharedMemory: { enabled: true, content: '' } }
    return findMinorSign(describedPersons({ name: '', prompt } as Character, settings)) !== undefined
  }
  return [...roles.filter((text) => isShutOut(text, '')), ...users.filter((text) => isShutOut('', text))]
}

test('of the people whom many writers have described no minor passes, and most adults do', () => {
  const { minors, adults } = PERSONAS
  const found = new Set(shutOut(minors))
  expect([...minors.roles, ...minors.users].filter((text) => !found.has(text))).toEqual([])
  expect(shutOut(adults).length).toBeLessThan((adults.roles.length + adults.users.length) / 7)
})
