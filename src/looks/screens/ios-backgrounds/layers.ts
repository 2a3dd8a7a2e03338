import { selectElement, writeClass, writeStyle } from '#src/ui/elements'
import { homeIsShown } from '#src/ui/home-shown'
import type { HomeBgKind, ThemeBgKind } from '../../backgrounds/theme-bg-rules'
import type { ShownBackground } from './shown-backgrounds'

const HOME_PAGE_KINDS: Record<string, HomeBgKind> = {
  'home-ear': 'ear',
  'home-touch': 'touch',
  'home-roster': 'touch',
  'home-settings': 'mine',
}

/** Other panels lie on the picture of the page that they were opened from. */
const DETAIL_PAGE_KINDS: Record<string, HomeBgKind> = { 'home-settings-full': 'mine', 'ios-recent-page': 'ear' }

const HOME_LAYER_IDS = { ear: 'ios-theme-home-bg', touch: 'ios-theme-home-bg-touch', mine: 'ios-theme-home-bg-mine' }

/** A part of the page, and the layer that draws its background. */
export interface Place {
  root: HTMLElement
  layer: HTMLElement
  kind: ThemeBgKind
}

const layerOf = (id: string, kind: string, place: (layer: HTMLElement) => void): HTMLElement => {
  const known = selectElement(`#${id}`)
  if (known) return known
  const layer = Object.assign(document.createElement('div'), { id, className: `ios-theme-bg ${kind}` })
  layer.setAttribute('aria-hidden', 'true')
  place(layer)
  return layer
}

const homeLayer = (kind: HomeBgKind) =>
  layerOf(HOME_LAYER_IDS[kind], 'ios-theme-home-layer', (layer) => {
    layer.dataset.bgKind = kind
    selectElement('#home-ear')!.before(layer)
  })

/** The same picture once more, over the words that pass beneath the tab bar. */
const footLayer = (tabbar: HTMLElement) => layerOf('ios-theme-home-foot', '', (layer) => tabbar.before(layer))

/** It follows its panel in the markup, so that the styles slide both together. */
const detailLayer = (panel: HTMLElement) =>
  layerOf(
    panel.id === 'home-settings-full' ? 'ios-theme-settings-bg' : `ios-theme-bg-${panel.id}`,
    'ios-detail-bg',
    (layer) => panel.after(layer),
  )

/** Never a search of the whole page: that would go through every row of a long chat, in every frame of a scroll. */
const inHome = (selector: string): HTMLElement[] => [
  ...selectElement('#vemo-home')!.querySelectorAll<HTMLElement>(selector),
]

const CHAT_PARTS = ['#chat', '#topbar', '#composer', '#imsgblack-contact-card']

const kindOfPage = (page?: Element): HomeBgKind => HOME_PAGE_KINDS[page?.id ?? ''] ?? 'ear'

const activeHomeKind = (): HomeBgKind => kindOfPage(inHome('.home-page.active')[0])

/** The pages of the home, its tab bar and its panels. Layers are made when they are first asked for. */
export const homePlaces = (): Place[] => {
  const active = activeHomeKind()
  return [
    ...inHome('.home-page').map((root) => ({ root, kind: kindOfPage(root), layer: homeLayer(kindOfPage(root)) })),
    ...inHome('.home-tabbar').map((root) => ({ root, kind: active, layer: footLayer(root) })),
    ...inHome('.home-panel').map((root) => ({
      root,
      kind: DETAIL_PAGE_KINDS[root.id] ?? active,
      layer: detailLayer(root),
    })),
  ]
}

export const chatPlaces = (): Place[] => {
  const layer = layerOf('ios-theme-chat-bg', '', (layer) => selectElement('#chat')!.before(layer))
  return CHAT_PARTS.map((part) => ({ root: selectElement(part)!, layer, kind: 'chat' }))
}

/** What the person looks at now. */
export const frontPlace = (): Place | undefined => {
  if (!homeIsShown()) return chatPlaces()[0]
  const places = homePlaces()
  return (
    places.find(({ root }) => root.matches('.home-panel.open')) ?? places.find(({ root }) => root.matches('.active'))
  )
}

export const pictureUrlCss = (url: string): string => `url(${JSON.stringify(url)})`

export const drawLayer = ({ layer, kind }: Place, { picture, blur, dim }: ShownBackground): void => {
  writeStyle(layer, '--ios-bg-image', picture ? pictureUrlCss(picture.url) : '')
  writeStyle(layer, '--ios-bg-blur', `${blur}px`)
  writeStyle(layer, '--ios-bg-dim', String(dim))
  writeClass(layer, 'has-picture', !!picture)
  if (layer.dataset.bgKind) writeClass(layer, 'ios-bg-active', kind === activeHomeKind())
}
