import type { ToolContext } from '#src/agent/types'
import { MOST_SAVED_STICKERS, SAVED_STICKER_SIZE } from '#src/chat/saved-sticker-rules'
import { customLookBaseKey, floralHomeKeyOn, THEME_KEY, themeLookKey } from '#src/looks/look-key-rules'
import { oneOf, textOf } from '#src/runtime/basics/value-rules'
import type { Runtime } from '#src/runtime/runtime'
import {
  besideOthers,
  isCalendarKey,
  JOURNAL_PHOTO,
  journalStickerTargetKey,
  MOST_ASSETS,
  MOST_STICKERS,
  normalizeStickerPlacement,
  STICKER_TYPES,
} from '../art/sticker-rules'
import type { JournalArt, JournalAsset, JournalSticker, LibraryJournalTarget, StickerOrder } from '../types'

const BACKGROUND_SIZE = { maxSide: 1280, quality: 0.82, keepSmall: true }

export const sendLibraryImage = async (rt: Runtime, { roleId, conversationId }: ToolContext, imageId: string) => {
  const requireChat = () => {
    const conversation = rt.conversations.findConversation(conversationId)
    if (conversation?.characterId !== roleId) throw new Error('找不到本轮单聊，请回到聊天后再发送')
    return conversation
  }
  requireChat()
  const { image } = rt.imageLibrary.findLibraryImage(roleId, imageId)
  await rt.imageLibrary.libraryImageData(roleId, imageId)
  const createdAt = rt.phone.clock.now()
  requireChat().updatedAt = createdAt
  rt.messages.append({
    id: rt.newId(),
    conversationId,
    characterId: roleId,
    role: 'assistant',
    content: '',
    image,
    createdAt,
  })
  await rt.records.persistDb()
  return { ok: true, message: '图片已发送到本轮聊天' }
}

export const saveLibrarySticker = async (rt: Runtime, roleId: string, imageId: string) => {
  const whole = await rt.imageLibrary.libraryImageData(roleId, imageId)
  const sticker = await rt.phone.scaleImage(whole, { ...SAVED_STICKER_SIZE, keepSmall: true })
  const { savedStickers } = rt.roles.requireRole(roleId).character
  if (savedStickers.includes(sticker) || savedStickers.includes(whole)) return { ok: true, count: savedStickers.length }
  if (savedStickers.length >= MOST_SAVED_STICKERS) throw new Error('表情包已满30张，请先移除不需要的表情')
  rt.roles.patchCharacter(roleId, { savedStickers: [...savedStickers, sticker] })
  await rt.records.persistSettings()
  return { ok: true, count: savedStickers.length + 1 }
}

/** Android's chat takes its background from the looks of the present theme. */
const storeAndroidBackground = async (rt: Runtime, roleId: string, whole: string): Promise<void> => {
  const picture = await rt.phone.scaleImage(whole, BACKGROUND_SIZE)
  const store = rt.phone.screenStore
  if (store.getItem(floralHomeKeyOn('android')) === 'floral') {
    throw new Error('花间来信使用固定纸底，请先切换其他主题再设置聊天背景')
  }
  const key = customLookBaseKey('bg', rt.roles.requireRole(roleId).id)
  try {
    store.setItem(themeLookKey(store, key, store.getItem(THEME_KEY) || 'sky'), picture)
  } catch {
    throw new Error('存不下这张背景了，请先还原其他背景，或换一张小一点的图')
  }
  rt.phone.events.emit('vemo-android-library-background')
}

export const setLibraryBackground = async (rt: Runtime, roleId: string, imageId: string) => {
  const { id, code, source, image } = rt.imageLibrary.findLibraryImage(roleId, imageId)
  const whole = await rt.imageLibrary.libraryImageData(roleId, imageId)
  if (rt.phone.platform === 'android') await storeAndroidBackground(rt, roleId, whole)
  rt.roles.patchCharacter(roleId, { selfBg: { code: code || id, source, image, setAt: rt.phone.clock.now() } })
  await rt.records.persistSettings()
  return { ok: true }
}

export const getLibraryJournalTargets = (rt: Runtime, roleId?: string): LibraryJournalTarget[] => {
  const { id: owner } = rt.imageLibrary.requireLibraryRole(roleId)
  const entries = rt.records.db().notes.filter(({ kind, characterId }) => kind === 'diary' && characterId === owner)
  return [
    { target: 'cover', book: 'shared', label: '我们的手帐 · 封面' },
    ...entries.map(
      ({ id, date, title }): LibraryJournalTarget => ({
        target: 'shared',
        entryId: id,
        label: `${date} · ${title || '这一天'}`,
      }),
    ),
  ]
}

const photoOf = async (rt: Runtime, roleId: string, imageId: string): Promise<JournalAsset> => {
  const { image: sourceImage } = rt.imageLibrary.findLibraryImage(roleId, imageId)
  const whole = await rt.imageLibrary.libraryImageData(roleId, imageId)
  return { id: rt.newId(), src: await rt.phone.scaleImage(whole, JOURNAL_PHOTO), sourceImage }
}

/** A picture that is in the journal already is not kept twice. */
const withSticker = (art: JournalArt, key: string, sticker: JournalSticker, photo?: JournalAsset): JournalArt => {
  const stickers = art.pages[key] ?? []
  if (stickers.length >= MOST_STICKERS) throw new Error('这一页最多贴12张，请先移除不需要的贴纸')
  const known = photo && art.assets.find(({ sourceImage }) => sourceImage === photo.sourceImage)
  const assets = photo && !known ? [...art.assets, photo] : art.assets
  if (assets !== art.assets && assets.length > MOST_ASSETS) throw new Error('手帐照片素材已满24张，请先整理文具盒')
  const placed = photo ? { ...sticker, asset: (known ?? photo).id } : sticker
  return { ...art, assets, pages: { ...art.pages, [key]: [...stickers, placed] } }
}

export const addLibraryJournalSticker = async (rt: Runtime, roleId: string, order: StickerOrder) => {
  const { id: owner, character } = rt.imageLibrary.requireLibraryRole(roleId)
  if (order.target === 'phone' || order.book === 'phone') throw new Error('私人日记已停用，请选择共同手帐')
  const { notes } = rt.records.db()
  const key = journalStickerTargetKey(order, { notes, phoneDiary: character.phoneDiary, characterId: owner })
  const photo = order.imageId ? await photoOf(rt, owner, textOf(order.imageId)) : undefined
  const type = oneOf(order.stickerType, STICKER_TYPES)
  if (!photo && !type) throw new Error('请选择图库图片或一种内置贴纸')
  const sticker: JournalSticker = {
    id: rt.newId(),
    ...normalizeStickerPlacement(order),
    ...(!isCalendarKey(key) && { space: 'page' }),
    ...(!photo && { type }),
  }
  const isPlaced = order.x !== undefined || order.y !== undefined
  // A role that was deleted meanwhile must not get its journal back.
  rt.roles.requireRole(owner)
  await rt.journalArt.updateJournalArt(owner, (art) =>
    withSticker(art, key, isPlaced ? sticker : besideOthers(sticker, art.pages[key] ?? []), photo),
  )
  rt.phone.events.emit('vemo-journal-art-changed', { owner, key })
  return { ok: true, stickerId: sticker.id, pageKey: key, message: '贴纸已保存到手帐，用户可以继续移动、缩放或删除' }
}
