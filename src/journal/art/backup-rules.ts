import { isRecord, oneOf, recordOf } from '#src/runtime/basics/value-rules'
import type { JournalArt, JournalAsset, JournalSticker } from '../types'
import { STICKER_DRAWINGS } from './drawing-rules'
import { boundedPlacement, isCalendarKey, MOST_ASSETS, MOST_STICKERS } from './sticker-rules'

const FORMAT = 'vemo-journal-art-1'
const MOST_BYTES = 25 * 1024 * 1024
const MOST_PHOTO_CHARS = 4_000_000
const MOST_PAGES = 5000
const PHOTO = /^data:image\/(?:png|jpeg|webp);base64,[A-Za-z0-9+/=]+$/
const PAGE_KEY = /^(?:calendar|cover|shared|phone):/

export const checkBackupSize = (bytes: number): void => {
  if (bytes > MOST_BYTES) throw new Error('备份文件太大')
}

const readAsset = (given: unknown): JournalAsset => {
  const { id, src } = recordOf(given)
  if (typeof id !== 'string' || typeof src !== 'string' || src.length > MOST_PHOTO_CHARS || !PHOTO.test(src)) {
    throw new Error('照片格式不正确')
  }
  return { id, src }
}

/** The decoration that a file holds, built anew from the fields that are known. Fails with a sentence. */
export const readArtBackup = (text: string, newId: () => string): JournalArt => {
  const file = recordOf(JSON.parse(text))
  const { style: givenStyle, assets: givenAssets, pages } = recordOf(file.art)
  const style = oneOf(givenStyle, ['plain', 'decorated'])
  const hasAssets = Array.isArray(givenAssets) && givenAssets.length <= MOST_ASSETS
  if (file.format !== FORMAT || !style || !hasAssets || !isRecord(pages)) throw new Error('不是手账装饰备份')
  const assets = givenAssets.map(readAsset)
  if (Object.keys(pages).length > MOST_PAGES) throw new Error('备份页面过多')

  const readPage = (key: string, stickers: unknown): JournalSticker[] => {
    if (!PAGE_KEY.test(key) || !Array.isArray(stickers) || stickers.length > MOST_STICKERS) {
      throw new Error('贴纸排版格式不正确')
    }
    return stickers.map(recordOf).map((sticker) => ({
      id: newId(),
      asset: assets.find(({ id }) => id === sticker.asset)?.id ?? '',
      type: STICKER_DRAWINGS.find(({ type }) => type === sticker.type)?.type ?? 'heart',
      ...(sticker.space === 'page' && !isCalendarKey(key) && { space: 'page' }),
      ...boundedPlacement(sticker),
    }))
  }
  return {
    style,
    assets,
    pages: Object.fromEntries(Object.entries(pages).map(([key, stickers]) => [key, readPage(key, stickers)])),
  }
}

/** The text of a backup file. One that could not be restored is refused here already. */
export const writeArtBackup = (art: JournalArt): string => {
  const text = JSON.stringify({ format: FORMAT, art })
  checkBackupSize(new TextEncoder().encode(text).length)
  readArtBackup(text, () => '')
  return text
}
