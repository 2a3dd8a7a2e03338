import { html, render } from 'lit-html'
import { attempt } from '#src/ui/attempt'
import { selectElement } from '#src/ui/elements'
import { showToast } from '#src/ui/overlays/toast'
import { customLookKey, readCustomLook, themeScopedKey } from '#src/ui/stored/custom-look'
import { localStore } from '#src/ui/stored/local-store'
import { isAndroid } from '#src/ui/web-view/platform'
import { pictureCss } from '../../backgrounds/custom-look-rules'
import { isHexColor, rgbToHex } from '../../color-rules'
import { CARD_ALPHA_KEY, type CustomLookKind, HOME_BG_KEYS } from '../../look-key-rules'
import { colorWell, createPictureChooser, readBackground, sliderRow, smallButton, thumbnail } from '../look-rows'
import { themeBubbleColor, themeColor } from '../theme-styles'
import { applyCustomLook, writeCustomLook } from './custom-look'
import {
  applyCardTint,
  applyHomeBackgrounds,
  type HomePageId,
  readCardPercent,
  readHomeBackground,
  removeHomeBackground,
} from './home-backgrounds'

const HOME_PAGES: [HomePageId, string][] = [
  ['home-ear', '耳边'],
  ['home-touch', '触点'],
  ['home-settings', '我的'],
]

const NO_ROOM = '存储空间不足，没能保存'

/** On Android every theme keeps pictures of its own, out of sight while another is worn. */
const noRoomForPicture = () => `${NO_ROOM}。还原${isAndroid() ? '其他主题的' : '别的'}图片可以腾出空间`

const chooser = createPictureChooser()

/** Stores something, shows what holds afterwards, and tells how it went. */
const change = (store: () => void, apply: () => void, done = '', failed = NO_ROOM): void => {
  try {
    store()
    if (done) showToast(done)
  } catch {
    showToast(failed)
  }
  apply()
  drawCustomLookSettings()
}

/** The key is taken before the chooser opens: meanwhile the role or the theme may change. */
const pickPicture = (field: string, key: string, quality: number, apply: () => void, done: string): void =>
  chooser.open(field, (file) =>
    attempt(async () => {
      const picture = await readBackground(file, 1280, quality)
      change(() => localStore.setItem(key, picture), apply, done, noRoomForPicture())
    }, '图片处理失败'),
  )

const homeRow = ([page, label]: [HomePageId, string]) => html`
  <div class="look-row" data-home-bg-row=${page}>
    ${thumbnail(pictureCss(readHomeBackground(page)) || 'var(--t-bg-image)')}<span class="text">${label}</span>
    ${smallButton('选图片', () => pickPicture('home-bg-file', themeScopedKey(HOME_BG_KEYS[page]), 0.82, applyHomeBackgrounds, '背景已更新'))}
    ${smallButton('还原', () => change(() => removeHomeBackground(page), applyHomeBackgrounds, '这一页的背景已还原'))}
  </div>`

const cardRow = (percent: number) =>
  sliderRow({
    id: 'home-card-alpha',
    label: '卡片透明度',
    value: percent,
    shown: `${percent}%`,
    min: 20,
    max: 100,
    step: 5,
    move(value) {
      applyCardTint(value)
      drawCustomLookSettings(value)
    },
    release: (value) =>
      change(
        () => localStore.setItem(themeScopedKey(CARD_ALPHA_KEY), String(value)),
        () => applyCardTint(readCardPercent()),
        '卡片透明度已保存',
      ),
  })

const lookRow = (kind: CustomLookKind, label: string, restored: string, more?: unknown) => {
  const stored = readCustomLook(kind)
  const write = (value: string, done?: string) => change(() => writeCustomLook(kind, value), applyCustomLook, done)
  const themes = kind === 'bg' ? rgbToHex(themeColor('--t-bg').rgb) : themeBubbleColor(kind)
  const well = colorWell(label, isHexColor(stored) ? stored : themes, write, {
    picture: pictureCss(stored) || (kind === 'bg' && !stored ? 'var(--t-chat-bg-image)' : ''),
  })
  return html`
    <div class="look-row" data-custom-look=${kind}>
      ${well}<span class="text">${label}</span>${more}${smallButton('默认', () => write('', restored))}
    </div>`
}

const pickChatPicture = () => pickPicture('custom-bg-file', customLookKey('bg'), 0.8, applyCustomLook, '聊天背景已更新')

export const drawCustomLookSettings = (cardPercent = readCardPercent()): void => {
  const sections = html`
    <section id="home-bg-group">
      <h3 class="section">首页背景（三页各设各的）</h3>
      ${HOME_PAGES.map(homeRow)}${cardRow(cardPercent)}${chooser.field('home-bg-file')}
    </section>
    <section id="custom-look-group">
      <h3 class="section">自定义背景与气泡</h3>
      ${lookRow('bg', '聊天背景', '当前角色的背景已还原', smallButton('选图片', pickChatPicture))}
      ${lookRow('me', '我的气泡', '气泡颜色已还原')}${lookRow('ai', 'TA 的气泡', '气泡颜色已还原')}
      ${chooser.field('custom-bg-file')}
    </section>`
  render(sections, selectElement('#look-backgrounds')!)
}
