import { html, nothing } from 'lit-html'
import type { WidgetData, WidgetSize } from '../../types'
import { kindIcon, metaLine, titleLine } from './blocks'

const WORDS: Partial<Record<WidgetSize, string>> = {
  xs: '添加照片',
  bar: '留一张横幅照片',
  tall: '留一张竖版照片',
}

const HINTS: Partial<Record<WidgetSize, string>> = {
  s: '轻点添加',
  tall: '轻点添加',
  l: '轻点添加照片 · 仅保存在本机',
}

const hills = html`
  <svg class="ew-hills" viewBox="0 0 350 100" preserveAspectRatio="xMaxYMax meet" aria-hidden="true">
    <circle cx="282" cy="22" r="17" />
    <path d="M-400 100V60Q-200 20-60 62C10 80 40 22 92 26S160 72 206 60 270 40 350 62V100z" />
    <path d="M-400 100V84H0C60 84 90 62 150 70S230 92 270 70 320 30 350 34V100z" />
    <path d="M-400 100V92H40C130 96 170 78 230 82S310 94 350 84V100z" />
  </svg>
`

export const photoCard = (size: WidgetSize, { url }: WidgetData['photo']) => {
  if (url) return html`<img class="ew-fill" data-media src=${url} alt="你选择的照片" />`
  const hint = HINTS[size]
  return html`
    ${hills}
    <div class="ew-photo-empty">
      ${kindIcon('photo')}${titleLine(WORDS[size] ?? '留一张喜欢的风景')}${hint ? metaLine(hint) : nothing}
    </div>
  `
}
