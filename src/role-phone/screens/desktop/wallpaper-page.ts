/*
 * Lets the user pick a preset wallpaper for a role's phone or upload a picture. Both ways end in
 * save, which stores the choice through the agent and draws again. The draw reads the role's
 * record anew, so the tick follows what was stored and not what was clicked.
 */
import { html, nothing } from 'lit-html'
import { until } from 'lit-html/directives/until.js'
import { agent, findRole } from '#src/ui/agent'
import { readPicture } from '#src/ui/controls/files'
import { icon } from '#src/ui/icons/icon'
import { isPresetWallpaper, PHONE_WALLPAPER_PRESETS, WALLPAPER_SIZE } from '../../records/wallpaper-rules'
import { appIcon, pickerHtml } from '../page/parts'
import type { AppPage } from './types'

const MOST_BYTES = 20 * 1024 * 1024

const CHOICES = [{ name: '原始深色', src: '' }, ...PHONE_WALLPAPER_PRESETS]

const shrinkPhoneWallpaper = async (file: File): Promise<string> => {
  // Type and size are checked before the picture is read, so an oversized file is never decoded
  // here.
  if (!file.type.startsWith('image/') || file.size > MOST_BYTES) throw new Error('请选择20MB以内的图片')
  return readPicture(file, WALLPAPER_SIZE, '这张图片无法读取，请换一张')
}

const ownHtml = (address: string) =>
  address
    ? html`<div class="row ph-wall-own"><img src=${address} alt="当前自定义壁纸" /><span class="text">正在使用自定义壁纸</span></div>`
    : nothing

export const showWallpapers = (page: AppPage): void => {
  const { ownerId, wallpaperAddress } = page.phone

  const save = async (source: string, told: string) => {
    await agent().setPhoneWallpaper(ownerId, source)
    // Has to come after the awaited save, or the old choice would still be marked.
    draw()
    page.tell(told)
  }

  const upload = (file: File) =>
    page.attempt(async () => {
      page.tell('正在读取并保存壁纸…')
      const picture = await shrinkPhoneWallpaper(file)
      // Reading the picture can take a while. If the page was left meanwhile, the upload is
      // dropped and the wallpaper stays as it was.
      if (page.isOpen()) await save(picture, '壁纸已保存，返回小手机即可查看')
    })

  const draw = () => {
    const current = findRole(ownerId)?.character.phoneWallpaper ?? ''
    const choiceHtml = ({ name, src }: (typeof CHOICES)[number]) => html`
      <button class="ph-wall" aria-pressed=${src === current} @click=${() => page.attempt(() => save(src, ''))}>
        <span class="ph-wall-picture">
          ${src ? html`<img src=${src} alt="" loading="lazy" decoding="async" />` : nothing}
          ${src === current ? html`<span class="sign">✓${icon('check')}</span>` : nothing}
        </span>
        ${name}
      </button>
    `
    // Only a wallpaper that is no preset gets the row for a custom picture. Its address arrives as
    // a promise, so until() fills in the row once it resolves, and ownHtml shows nothing for an
    // empty address.
    const own = current && !isPresetWallpaper(current) && wallpaperAddress().then(ownHtml)
    page.draw(html`
      <p class="note">为这部小手机选一张壁纸。</p>
      <div class="ph-walls">${CHOICES.map(choiceHtml)}</div>
      <h2 class="section">自定义壁纸</h2>
      <div class="group">
        ${pickerHtml('row opens', html`${appIcon('photo')}<span class="text">从相册选择</span>`, 'image/*', upload)}
        ${own ? until(own) : nothing}
      </div>
      <p class="help">图片只保存到${page.ownerName || '这个角色'}的小手机。他也可以选择默认壁纸或自己图库里的图片。</p>
    `)
  }

  draw()
}
