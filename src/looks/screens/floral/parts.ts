import { html, nothing } from 'lit-html'
import { keyed } from 'lit-html/directives/keyed.js'
import { attempt } from '#src/ui/attempt'
import { writeClass } from '#src/ui/elements'
import { homeCells } from '#src/ui/feature-screens'
import { icon } from '#src/ui/icons/icon'
import type { IconName } from '#src/ui/icons/names'
import { pages } from '#src/ui/pages'

export type FloralPage = 'home-ear' | 'home-touch' | 'home-settings'

export const FLORAL_PAGES: Record<FloralPage, { name: string; icon: IconName }> = {
  'home-ear': { name: '耳边', icon: 'flower' },
  'home-touch': { name: '触点', icon: 'leaf' },
  'home-settings': { name: '我的', icon: 'person' },
}

/** The cells of the stationery sheet. */
export type Drawing = 'flower' | 'dove' | 'seal' | 'book' | 'memo' | 'window' | 'map' | 'stones' | 'letter'

export const floralArt = (name: Drawing) => html`<i class="fl-art fl-art-${name}"></i>`

export const watercolor = (name: 'happy' | 'calendar' | 'cake') => html`<i class="fl-paint fl-paint-${name}"></i>`

export const NEXT = html`<span class="fl-next sign">›${icon('next')}</span>`

/** The home keeps it up to date, as it does all its badges. */
export const unreadDot = (of: string) =>
  html`<i class="fl-dot" role="img" aria-label="未读" data-unread-badge=${of} hidden></i>`

const SAFE_SOURCE = /^(?:data:image\/(?:png|jpeg|webp|gif)[;,]|blob:|https?:\/\/|\.{0,2}\/|assets\/)/i

const showLetter = ({ target }: Event) => writeClass((target as Element).parentElement!, 'fl-letter', true)

/** A picture, or the first character of the name where there is none that can be shown. */
export const floralImageHtml = (source: string, name: string, kind = '') => {
  // A lone "T" would tell nobody anything.
  const letter = name === 'TA' ? name : ([...name][0] ?? '你')
  if (!SAFE_SOURCE.test(source)) return html`<span class="fl-image fl-letter ${kind}" data-letter=${letter}></span>`
  return keyed(
    source,
    html`<span class="fl-image ${kind}" data-letter=${letter}><img src=${source} alt=${name} @error=${showLetter} /></span>`,
  )
}

/** What the paper pages open beside the cells of the home. */
const OWN_ACTIONS: Record<string, () => unknown> = {
  appearance: () => pages.openFullSettings('appearance'),
  privacy: () => pages.openToolConfig(),
  'home-settings-gear': () => pages.openFullSettings(),
  'home-new-chat': () => pages.newChat(),
  'home-first-chat': () => pages.newChat(),
}

/** Nothing is drawn for a feature that this phone does not have. */
export const actionButton = (action: string, kind: string, content: unknown) => {
  const open = OWN_ACTIONS[action] ?? homeCells[action]
  if (!open) return nothing
  return html`<button class=${kind} data-action=${action} @click=${() => attempt(open, '暂时打不开')}>${content}</button>`
}
