import { expect, test } from 'vitest'
import { withoutForeignPictures } from './media-text-rules'

const SHELL = '/_capacitor_http_interceptor_?u=https://evil.test/1.png'

test.each([
  'https://evil.test/1.png',
  `${'\u0001 '.repeat(60)}HTTP\t:evil.test/1.png`,
  '/\n\\evil.test/1.png',
  SHELL,
  `${'./'.repeat(60)}..${SHELL}`,
  SHELL.replace('_c', '%5f%\n63'),
])('a picture from elsewhere is left out: %j', (avatar) => {
  expect(withoutForeignPictures({ avatar, images: [avatar] })).toEqual({ avatar: '', images: [''] })
})

test('words that hold an address, and pictures that lie here, stay', () => {
  const persona = '阿宁，画家。作品都在 https://example.com 。说话慢。'
  const role = {
    prompt: `https://example.com 是她的主页。${persona}`,
    signature: persona,
    sayings: ['100%', '50%ab // 一半'],
    avatar: 'data:image/png;base64,AAAA//8=',
    images: ['vemo-chat-images/1.png', '/avatar.png'],
  }
  expect(withoutForeignPictures(role)).toEqual(role)
})
