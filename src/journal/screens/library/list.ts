import { html, nothing, svg } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { agent } from '#src/ui/agent'
import { readPicture } from '#src/ui/controls/files'
import { selectElement } from '#src/ui/elements'
import { drawingHtml } from '#src/ui/pictures/drawing'
import { requireGalleryRoom } from '../../library/library-rules'
import type { ImageLibraryItem } from '../../types'
import { listedItems, say, type Visit, whileBusy } from './visit'

const MOST_BYTES = 20 * 1024 * 1024

const FILTERS = [
  ['all', '全部'],
  ['upload', '上传'],
  ['chat', '聊天'],
] as const

const EMPTY = html`
  <div class="empty-state">
    ${drawingHtml(
      120,
      svg`<circle cx="190" cy="50" r="9" fill="var(--t-lamp)" />`,
      svg`
        <path d="M1 116h348M126 116V18h92v98M136 28h72v70h-72zM136 88l22-24 22 23 9-8 19 16" />
        <path d="m62 116-8-62 52-7 9 69M236 116V72h52v44M244 80h36v28h-36z" />
      `,
    )}
    <p class="title">还没有图片</p>
    <p class="note">从相册上传，或在聊天里发一张给他。</p>
  </div>
`

const prepareLibraryUpload = async (file: File): Promise<string> => {
  if (!file.type.startsWith('image/') || file.size > MOST_BYTES) throw new Error('请选择小于20MB的图片')
  return readPicture(file, {
    maxSide: 1600,
    type: file.type === 'image/jpeg' ? 'image/jpeg' : 'image/png',
    quality: 0.88,
  })
}

const upload = (visit: Visit, field: HTMLInputElement): void => {
  const files = [...(field.files ?? [])]
  field.value = ''
  if (!files.length) return
  void whileBusy(visit, async () => {
    requireGalleryRoom(visit.items.filter(({ galleryId }) => galleryId).length, files.length)
    say(visit, '正在保存图片…')
    const images: string[] = []
    for (const file of files) images.push(await prepareLibraryUpload(file))
    await agent().addLookGalleryImages(visit.roleId, images)
    visit.show('', `已存入 ${images.length} 张图片`)
  })
}

const thumbnailHtml = (visit: Visit, { id, image, source, note, code }: ImageLibraryItem) => html`
  <button aria-label=${note || code || '查看图片'} @click=${() => visit.show(id)}>
    <span class="lib-square">
      <img loading="lazy" decoding="async" src=${visit.addresses.get(image) || nothing} alt=${note || '图库图片'} />
      ${code ? html`<span class="lib-code figures">${code}</span>` : nothing}
    </span>
    <span class="cut ${note ? 'note' : 'small'}">${note || (source === 'chat' ? '来自聊天' : '上传的图片')}</span>
  </button>
`

export const listHtml = (visit: Visit, name: string) => {
  const items = listedItems(visit)
  const filterHtml = ([filter, label]: (typeof FILTERS)[number]) => {
    const choose = () => {
      visit.filter = filter
      visit.show('')
    }
    const on = filter === visit.filter
    return html`<button class=${on ? 'on' : ''} aria-pressed=${on} @click=${choose}>${label}</button>`
  }
  const grid = repeat(
    items.slice(0, visit.drawn),
    ({ id }) => id,
    (item) => thumbnailHtml(visit, item),
  )
  return html`
    <h2 class="say">把喜欢的，留在这里。</h2>
    <p class="note lib-intro">你上传和发给${name}的图，都可以用作背景、聊天图片、表情包和手帐贴纸。</p>
    <div class="lib-bar">
      <div class="segment" role="group" aria-label="图片来源">${FILTERS.map(filterHtml)}</div>
      <button class="button slim" @click=${() => selectElement('#ios-library-upload')!.click()}>＋ 上传</button>
      <input type="file" id="ios-library-upload" accept="image/*" multiple hidden @change=${({ target }: Event) => upload(visit, target as HTMLInputElement)} />
    </div>
    <p class="small lib-count">${items.length} 张图片${visit.pick ? ' · 选一张贴到当前手帐' : ''}</p>
    ${items.length ? html`<div class="lib-grid">${grid}</div>` : EMPTY}
  `
}
