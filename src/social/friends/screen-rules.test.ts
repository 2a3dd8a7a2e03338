import { expect, test } from 'vitest'
import { mentionQuery } from '../group-rules'
import { readGroup } from '../server/reply-rules'
import { mentionCandidates, socialLook } from './screen-rules'

test.each([
  ['a picture', 'data:image/webp;base64,AA==', 'dark'],
  ['an address', 'https://tracker.test/a.png', 'theme'],
  ['a way out of the style', 'data:image/png;base64,AA"),url("https://tracker.test', 'theme'],
  ['a picture that is too large', `data:image/png;base64,${'A'.repeat(2_500_000)}`, 'theme'],
])('%s as the background', (_name, socialBackground, mode) => {
  expect(socialLook({ socialBackground }).mode).toBe(mode)
})

test('a mention begins a word, and finds characters before people', () => {
  expect(['@', '你好 @阿', 'me@ann', '@阿宁 在吗'].map(mentionQuery)).toEqual(['', '阿', undefined, undefined])
  const group = readGroup({
    members: [{ userId: 'u1', handle: 'Anna' }, { userId: 'u2' }],
    characters: [{ userId: 'u1', name: 'Hanna' }],
  })
  for (const query of ['', 'ANN']) {
    expect(mentionCandidates(group, query).map(({ name, note }) => `${name}, ${note}`)).toEqual([
      'Hanna, Anna 的角色',
      'Anna, 群成员',
    ])
  }
})
