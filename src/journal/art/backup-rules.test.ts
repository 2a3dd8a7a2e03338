import { expect, test } from 'vitest'
import type { JournalArt } from '../types'
import { readArtBackup, writeArtBackup } from './backup-rules'
import { emptyJournalArt } from './sticker-rules'

const photo = { id: 'p', src: 'data:image/png;base64,AAAA' }
const read = (art: object, format = 'vemo-journal-art-1') =>
  readArtBackup(JSON.stringify({ format, art: { ...emptyJournalArt(), ...art } }), () => 'new')

test('only known fields pass, within their bounds', () => {
  const place = { x: 200, y: 1, size: 60, rotation: 'left', onload: 'run()' }
  const art = read({
    assets: [{ ...photo, sourceImage: 'media/1' }],
    pages: {
      'cover:shared': [
        { ...place, space: 'page', asset: 'p', frame: 'circle' },
        { ...place, asset: 'gone', type: 'constructor' },
      ],
      'calendar:2026-05-16': [{ ...place, space: 'page', type: 'cat_yarn' }],
    },
  })
  const plain = { id: 'new', asset: '', type: 'heart', x: 100, y: 1, size: 60, rotation: 0, frame: 'cut' }
  expect(art).toEqual({
    style: 'plain',
    assets: [photo],
    pages: {
      'cover:shared': [
        { ...plain, space: 'page', asset: 'p', frame: 'circle' },
        { ...plain, x: 92, y: 12, size: 48 },
      ],
      'calendar:2026-05-16': [{ ...plain, type: 'cat_yarn' }],
    },
  })
  expect(readArtBackup(writeArtBackup(art), () => 'new').pages['cover:shared']).toEqual(art.pages['cover:shared'])
})

test.each([
  ['不是手账装饰备份', { style: 'gold' }],
  ['不是手账装饰备份', { assets: Array(25).fill(photo) }],
  ['照片格式不正确', { assets: [{ id: 'p', src: 'https://watch.example/p.png' }] }],
  ['照片格式不正确', { assets: [{ id: 'p', src: 'data:image/svg+xml;base64,AAAA' }] }],
  ['备份页面过多', { pages: Object.fromEntries(Array.from({ length: 5001 }, (_, at) => [`shared:${at}:0`, []])) }],
  ['贴纸排版格式不正确', { pages: { 'note:1': [] } }],
  ['贴纸排版格式不正确', { pages: { 'cover:shared': Array(13).fill({}) } }],
])('a file is refused whole: %s', (words, art) => expect(() => read(art)).toThrow(words))

test('no file is made that could not be restored', () => {
  const withPhotos = (count: number, chars: number): JournalArt => ({
    ...emptyJournalArt(),
    assets: Array(count).fill({ id: 'p', src: photo.src + 'A'.repeat(chars) }),
  })
  expect(() => writeArtBackup(withPhotos(8, 3_500_000))).toThrow('备份文件太大')
  expect(() => writeArtBackup(withPhotos(1, 4_000_000))).toThrow('照片格式不正确')
})
