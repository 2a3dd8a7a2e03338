import { expect, test } from 'vitest'
import { defaultData, normalizeData } from './data-rules'
import { normalizeSettings } from './settings-rules'

const facts = { platform: 'ios', now: 1_700_000_000_000, timeZone: 'Asia/Shanghai' } as const
const role = (id: string, name: string, avatar = '') => ({ id, character: { name, avatar } })
const settings = normalizeSettings(
  { profiles: [role('first', '双胞胎'), role('twin', '双胞胎'), role('che', ' 阿澈 ', 'che.png')] },
  facts,
)
const normalize = (stored: unknown, platform: 'ios' | 'web' = 'ios') =>
  normalizeData(stored, settings, { ...facts, platform }, () => 'new')

test('nothing stored, or anything but lists, gives an empty record', () => {
  for (const nothing of [undefined, {}, { moods: {}, messages: 'text', memoriesByCharacter: [], games: [null, 1] }]) {
    expect(normalize(nothing)).toEqual(defaultData())
  }
  expect(normalize({ iosCity: { kept: 1 } })).toMatchObject({ iosCity: { kept: 1 } })
})

test('chats of old versions go to the one role they match, with their messages', () => {
  const chats = [
    { id: 'named', characterName: '阿澈' },
    { id: 'twins', characterName: '双胞胎' },
    { id: 'torn', characterName: '双胞胎', characterAvatar: 'che.png' },
    { id: 'bare' },
    { id: 'owned', characterId: 'gone', characterName: '旧人' },
  ]
  const { conversations, messages } = normalize({
    conversations: chats,
    messages: [
      ...chats.map(({ id }) => ({ conversationId: id })),
      { conversationId: 'g', characterId: 'group' },
      { conversationId: 'lost' },
    ],
  })
  expect(conversations.map(({ characterId }) => characterId)).toEqual(['che', 'first', 'first', 'first', 'gone'])
  expect(messages.map(({ characterId }) => characterId)).toEqual([
    'che',
    'first',
    'first',
    'first',
    'gone',
    'group',
    'first',
  ])
  expect(conversations[3]).toMatchObject({ characterName: '双胞胎', characterAvatar: '' })
  expect(conversations[4]).toMatchObject({ characterName: '旧人', characterAvatar: '' })
})

test('memory texts of old versions become lines of roles without any', () => {
  const data = normalize({
    memory: ' 喜欢下雨天 ',
    memoriesByCharacter: { che: '留着', twin: ' ' },
    memoryEntries: [{ id: 'm', characterId: 'che', content: '已有', source: 'user', createdAt: 1 }],
  })
  expect(data.memoryEntries.slice(1)).toEqual([
    { id: 'mem_new', characterId: 'first', content: '喜欢下雨天', source: 'user', createdAt: facts.now },
  ])
  expect(data.memoriesByCharacter).toEqual({ che: '留着', twin: ' ', first: '' })
})

test('diary pages without an owner are repaired in the phone apps only', () => {
  const stored = { notes: [{ kind: 'diary' }, { kind: 'note' }] }
  expect(normalize(stored).notes.map(({ characterId }) => characterId)).toEqual(['first', undefined])
  expect(normalize(stored, 'web').notes.map(({ characterId }) => characterId)).toEqual([undefined, undefined])
})

test('a sound record is taken over without copying its messages', () => {
  const messages = [{ id: 'a', conversationId: 'c', characterId: 'che', role: 'user', content: '早', createdAt: 1 }]
  expect(normalize({ messages }).messages).toBe(messages)
})
