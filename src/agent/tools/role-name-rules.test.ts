import { expect, test } from 'vitest'
import type { Settings } from '#src/runtime/types'
import { findNamed } from './local-tool-rules'
import { findCharacterByName } from './role-name-rules'

const roster = ['我', '李明明', '李明', ' Sam·Lee ', ''].map((name) => ({ id: name, character: { name } }))
const settings = {
  profiles: roster,
  relationships: [{ left: '用户' }, { left: '小满', right: '哥哥李明明' }, { left: '妈妈', right: null }],
} as unknown as Settings

test.each([
  ['李明', '李明'],
  ['明明', '李明明'],
  ['李明明老师', '李明明'],
  ['SAM lee', ' Sam·Lee '],
  ['哥哥', '李明明'],
  ['妈妈', undefined],
  ['我', undefined],
  [' ', undefined],
  ['？', undefined],
])('%s is the role %s', (name, id) => {
  expect(findCharacterByName(settings, '我', name)?.id).toBe(id)
})

test('a whole name goes before a part of one', () => {
  const find = (name: string) => findNamed(roster, ({ character }) => character.name, name)?.id
  expect(['李明', '明明', 'sam', '林'].map(find)).toEqual(['李明', '李明明', ' Sam·Lee ', undefined])
})
