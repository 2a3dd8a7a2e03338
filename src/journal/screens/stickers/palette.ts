import { html, nothing } from 'lit-html'
import { agent } from '#src/ui/agent'
import { readPicture } from '#src/ui/controls/files'
import { ask } from '#src/ui/overlays/dialog'
import { pages } from '#src/ui/pages'
import { isFloralHomeOn } from '#src/ui/stored/floral-home'
import { isFloralCat, type StickerDrawing } from '../../art/drawing-rules'
import { besideOthers, JOURNAL_PHOTO, MOST_ASSETS } from '../../art/sticker-rules'
import type { JournalAsset, JournalSticker, StickerTarget } from '../../types'
import { type Book, closeSheet, commitJournalArt, control, currentPage, openSheet, say } from '../book/book'
import { filePickHtml } from '../forms'
import { drawingHtml, drawings } from './layers'
import { placementHtml } from './placement'
import { commitStickers, isFull, requireSurface, stickersOn } from './surface'

const MOST_PHOTO_BYTES = 20 * 1024 * 1024

const addSticker = async (book: Book, shows: { type: string } | { asset: string }): Promise<void> => {
  if (isFull(book)) throw new Error('这一页最多贴 12 张')
  const sticker: JournalSticker = {
    id: crypto.randomUUID(),
    ...(book.kind !== 'calendar' && { space: 'page' }),
    x: 50,
    y: 55,
    size: 32,
    rotation: -7,
    frame: 'asset' in shows ? 'photo' : 'cut',
    ...shows,
  }
  await commitStickers(book, [...stickersOn(book), besideOthers(sticker, stickersOn(book))])
  book.selected = sticker.id
  if (book.decorating) closeSheet(book)
  else say(book, '')
}

const photoToDataUrl = async (file: File): Promise<string> => {
  if (file.size > MOST_PHOTO_BYTES) throw new Error('请选择小于 20 MB 的照片')
  return readPicture(file, JOURNAL_PHOTO)
}

const addPhoto = async (book: Book, file: File): Promise<void> => {
  if (book.art.assets.length >= MOST_ASSETS) throw new Error('文具盒最多保存 24 张照片')
  const asset = { id: crypto.randomUUID(), src: await photoToDataUrl(file) }
  if (!book.isOpen()) return
  await commitJournalArt(book, { ...book.art, assets: [...book.art.assets, asset] })
  await addSticker(book, { asset: asset.id })
}

const shownTarget = (book: Book): StickerTarget => {
  if (book.kind === 'calendar') return { target: 'calendar', date: book.day }
  const page = currentPage(book)
  return page ? { target: book.kind, entryId: page.entry.id, page: page.part } : { target: 'cover', book: book.kind }
}

const pickFromLibrary = (book: Book): Promise<void> => {
  const target = shownTarget(book)
  return pages.openImageLibrary({
    characterId: book.owner,
    async pick(imageId) {
      if (!book.isOpen()) throw new Error('手帐已切换，请重新选择')
      const { stickerId } = await agent().addLibraryJournalSticker(book.owner, { ...target, imageId, frame: 'photo' })
      book.art = (await agent().readJournalArt(book.owner)) ?? book.art
      book.selected = stickerId
      closeSheet(book)
    },
  })
}

const removeAsset = async (book: Book, assetId: string): Promise<void> => {
  const sure = await ask({ title: '删除这张照片素材和它在本角色手账里的贴纸？', yes: '删除', no: '取消', danger: true })
  if (!sure || !book.isOpen()) return
  const { assets } = book.art
  await commitJournalArt(book, {
    ...book.art,
    assets: assets.filter(({ id }) => id !== assetId),
    pages: Object.fromEntries(
      Object.entries(book.art.pages).map(([key, stickers]) => [key, stickers.filter(({ asset }) => asset !== assetId)]),
    ),
  })
}

export const openPalette = (book: Book): void => {
  requireSurface(book)
  const offered = drawings().filter((drawing) => isFloralHomeOn() || !isFloralCat(drawing))
  const drawingButtonHtml = ({ type, label }: StickerDrawing) => html`
    <button aria-label=${label} @click=${control(book, () => addSticker(book, { type }))}>${drawingHtml(type)}${label}</button>
  `
  const assetHtml = ({ id, src }: JournalAsset) => html`
    <div class="jn-material">
      <button @click=${control(book, () => addSticker(book, { asset: id }))}><img src=${src} alt="自选照片贴纸" /></button>
      <button class="reach" aria-label="删除这张照片素材" @click=${control(book, () => removeAsset(book, id))}>移除素材</button>
    </div>
  `
  const takePhoto = (file: File) => control(book, () => addPhoto(book, file))()
  openSheet(book, {
    title: '贴一张 · 你的文具盒',
    body: () => html`
      <div class="jn-palette">${offered.map(drawingButtonHtml)}${book.art.assets.map(assetHtml)}</div>
      <button class="button quiet wide jn-from-library" @click=${control(book, () => pickFromLibrary(book))}>从他的图库选</button>
      <div class="actions">
        ${filePickHtml('＋ 从相册选', 'image/*', takePhoto)}${filePickHtml('拍照做贴纸', 'image/*', takePhoto, 'environment')}
      </div>
      <p class="help">照片会作为照片贴纸保留，可切圆形或白边相片。已有透明背景的 PNG 可直接贴入。</p>
      ${book.kind === 'calendar' ? html`<div class="jn-foot">${placementHtml(book)}</div>` : nothing}
    `,
  })
}
