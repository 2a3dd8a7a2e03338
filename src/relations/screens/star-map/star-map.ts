/*
 * Draws a role's cards as a sky of stars, with lines between cards that share tags, and lets the
 * user select and open them. `draw` is the one path to the sky: it takes the cards, writes the
 * words around it, places the stars for its present size and renders them with `selected` and
 * `newest` marked. Clicks are handled on the sky as a whole and matched through `stars`, so that
 * array must agree with what was last drawn. A sample set by `showSample` replaces the role's
 * cards until the real map is opened.
 */
import { html, nothing, render, svg } from 'lit-html'
import { agent } from '#src/ui/agent'
import { selectElement, writeStyle, writeText } from '#src/ui/elements'
import { addMarkup } from '#src/ui/late-screen'
import { isOverlayShown, showOverlay } from '#src/ui/overlays/overlays'
import { phone } from '#src/ui/phone'
import {
  constellationLines,
  layoutStarMap,
  legendOf,
  SKY,
  type StarSize,
  skyDust,
  skyGrain,
  starColor,
  starSizes,
} from '../../star-map/sky-rules'
import { type Place, placeTitles } from '../../star-map/title-rules'
import type { StarMapCard } from '../../types'
import { playerFaceHtml, playerNames } from '../players'
import { createStarCardEditor } from './star-card'
import markup from './star-map.html?raw'
import './star-map.css'

declare global {
  interface Window {
    /** Shows any cards as a star map, to look at it. */
    __vemoDevStarMapSample?: (cards: StarMapCard[]) => Promise<void>
  }
}

const OVERLAY = 'ov-star-map'

const PIXELS: Record<StarSize, number> = { big: 30, mid: 22, small: 16 }
const TITLE_SIZE = 12
/** Beyond these only the brightest twinkle: hundreds of moving lights are a strain on old phones. */
const MANY = 60
/** A finger is wider than a star. */
const REACH = 28

/**
 * '2026-03-01' becomes 2026年3月1日. Text without a usable third number, the empty string included,
 * comes back unchanged.
 */
const dateText = (date: string): string => {
  const [year, month, day] = date.split('-').map(Number)
  return day ? `${year}年${month}月${day}日` : date
}

/** "255, 233, 176", so that a style can thin the colour out. */
const channels = (hex: string): string => [1, 3, 5].map((at) => Number.parseInt(hex.slice(at, at + 2), 16)).join(', ')

/**
 * Here x and y are pixels of the sky element, not the units of SKY, so they hold just for the size
 * it had when drawn.
 */
interface DrawnStar {
  card: StarMapCard
  id: string
  title: string
  x: number
  y: number
  size: number
  kind: StarSize
  r: number
  glow: number
}

export const createStarMapPage = () => {
  addMarkup(markup)
  const sky = selectElement(`#star-map-sky`)!
  const dust = skyDust()
  const grain = skyGrain()
  let selected = ''
  let newest = ''
  /** Cards to look at, in place of the role's own. */
  let sample: StarMapCard[] | undefined
  let stars: DrawnStar[] = []

  const placeStars = (cards: StarMapCard[], roleId: string): DrawnStar[] => {
    const byId = new Map(cards.map((card) => [card.id, card]))
    const sizes = starSizes(cards)
    return layoutStarMap(cards, roleId).map(({ id, x, y, r, glow }) => {
      const card = byId.get(id)!
      const kind = sizes.get(id)!
      return {
        card,
        id,
        title: card.title,
        x: (x / SKY.width) * sky.clientWidth,
        y: (y / SKY.height) * sky.clientHeight,
        size: PIXELS[kind],
        kind,
        r,
        glow,
      }
    })
  }

  /** The band of light is made of stars too small to count. */
  const grainHtml = () =>
    grain.map((points, layer) => {
      // A line of almost no length stands for each dot, so a whole layer is one path instead of
      // many elements.
      const dots = points.map(
        ({ x, y }) => `M${(x * sky.clientWidth).toFixed(1)} ${(y * sky.clientHeight).toFixed(1)}h.01`,
      )
      return svg`<path class="grain" stroke-width=${0.7 + layer * 0.25} opacity=${0.3 + layer * 0.1} d=${dots.join('')} />`
    })

  const linesHtml = (cards: StarMapCard[]) => {
    // The lookups below count on `stars` having been placed from these same cards, which `draw`
    // does first.
    const places = new Map(stars.map((star) => [star.id, star]))
    // Up to 12 lines give an opacity of 0.5 and 60 give 0.1. No lines give Infinity, which the
    // minimum brings back to 0.5.
    const lines = constellationLines(cards)
    /** Many threads together are as light as a few. */
    const opacity = Math.min(0.5, 6 / lines.length)
    return svg`
      <g style="--thread: ${opacity.toFixed(3)}">
        ${lines.map(([from, to]) => {
          const a = places.get(from)!
          const b = places.get(to)!
          const lit = from === selected || to === selected
          const tint = starColor(a.card.tags.find((tag) => b.card.tags.includes(tag)))
          return svg`<line class=${lit ? 'lit' : ''} color=${tint} x1=${a.x} y1=${a.y} x2=${b.x} y2=${b.y} />`
        })}
      </g>
    `
  }

  const starHtml = ({ id, title, x, y, kind, r, glow, card }: DrawnStar) => html`
    <button
      class="star ${kind} ${id === selected ? 'selected' : ''} ${id === newest ? 'new' : ''} ${stars.length > MANY && glow < 0.85 ? 'still' : ''}"
      data-id=${id}
      aria-label=${title}
      style="left: ${x}px; top: ${y}px; --tint: ${channels(starColor(card.tags[0]))}; --r: ${r}; --glow: ${glow}; --since: ${-3.6 * glow}s"
    ></button>
  `

  const titleHtml = (star: DrawnStar, place: Place | undefined) =>
    place && html`<span class="star-title" style="left: ${place.x}px; top: ${place.y}px">${star.title}</span>`

  const labelHtml = ({ card, x, y, size }: DrawnStar) => {
    const details = [dateText(card.cardDate), ...card.tags, '点开看看'].join(' · ')
    // Kept between 20 and 80 percent: a star at x 30 in a sky 300 wide is at 10 percent, but its
    // label is at 20.
    const left = Math.min(80, Math.max(20, (x / sky.clientWidth) * 100))
    // In the top 22 percent the label goes under the star: in a sky 400 high, y 60 with size 30
    // puts it at 75, while y 200 puts it at 185.
    const below = y < sky.clientHeight * 0.22
    return html`
      <button
        class="star-label ${below ? 'below' : ''}"
        style="--at: ${left}%; top: ${below ? y + size / 2 : y - size / 2}px"
      >
        <b class="voice">${card.title}</b><span class="small">${details}</span>
      </button>
    `
  }

  const emptyHtml = html`
    <div class="star-map-empty voice">
      <p>这里还是一片安静的夜空。</p>
      <p>等一个值得一起记住的瞬间，TA 会亲手点亮第一颗星。</p>
    </div>
  `

  /** The sky gets what room these leave. */
  const drawWords = (cards: StarMapCard[]) => {
    const name = playerNames().assistant
    render([playerFaceHtml('assistant'), playerFaceHtml('user')], selectElement('#star-map-faces')!)
    // Dates written year first, with padded months and days, sort correctly as text. The Set below
    // makes one date of two when all cards share a day.
    const days = cards.map(({ cardDate }) => cardDate).sort()
    const span = [...new Set([days[0], days[days.length - 1]])].map((day) => dateText(day ?? '')).join(' — ')
    writeText('star-map-count', cards.length ? `${cards.length} 颗星星` : '')
    writeText('star-map-range', cards.length ? span : '同一标签的星星会连成星座 · 点星星看名字')
    writeText('star-map-sub', `${name} 和你共同的星空。TA 会在真正值得记住的时刻自己点亮一颗星，你也可以手动记一张。`)
    render(
      legendOf(cards).map(
        ({ tag, count }) => html`<span style="color: ${starColor(tag)}"><i></i><span>${tag} · ${count}</span></span>`,
      ),
      selectElement('#star-map-legend')!,
    )
  }

  const draw = () => {
    const cards = sample ?? agent().starMapList()
    drawWords(cards)
    stars = placeStars(cards, agent().getSettings().activeProfileId)
    const chosen = stars.find(({ id }) => id === selected)
    // The chosen star has its label instead of a title. `reverse` works on the filtered copy, so
    // `stars` keeps its order.
    const titled = stars.filter((star) => star.kind === 'big' && star !== chosen).reverse()
    const titles = placeTitles(titled, stars, { width: sky.clientWidth, height: sky.clientHeight }, TITLE_SIZE)
    // In a full sky each star is fainter; the first ones are near.
    writeStyle(sky, '--clear', Math.min(1.4, 0.4 + 12 / cards.length).toFixed(2))
    writeStyle(sky, '--near', Math.max(1, 2.2 - cards.length * 0.15).toFixed(2))
    render(
      html`
        <svg aria-hidden="true">
          ${dust.map(
            ({ x, y, r, opacity }) =>
              svg`<circle cx="${(x / SKY.width) * 100}%" cy="${(y / SKY.height) * 100}%" r=${r} opacity=${opacity} />`,
          )}
          ${grainHtml()} ${linesHtml(cards)}
        </svg>
        ${stars.map(starHtml)} ${titled.map((star) => titleHtml(star, titles.get(star.id)))}
        ${chosen ? labelHtml(chosen) : nothing} ${cards.length ? nothing : emptyHtml}
      `,
      sky,
    )
  }

  // Changes may arrive while the map is closed. They can be skipped then, because opening it draws
  // afresh from the current cards.
  const redraw = () => {
    if (isOverlayShown(OVERLAY)) draw()
  }

  const openCard = createStarCardEditor((created) => {
    if (created) newest = created
    redraw()
  })

  const starAt = ({ target, detail, clientX, clientY }: MouseEvent): string => {
    // Whoever uses a keyboard has no place on the sky.
    if (!detail) return (target as HTMLElement).dataset.id ?? ''
    const { left, top } = sky.getBoundingClientRect()
    const [nearest] = stars
      .map(({ id, x, y }) => ({ id, far: Math.hypot(x + left - clientX, y + top - clientY) }))
      .sort((a, b) => a.far - b.far)
    // Distances of 10 and 20 choose the first star. A nearest star 29 away is beyond REACH and
    // gives an empty id, as does a sky without stars.
    return nearest && nearest.far <= REACH ? nearest.id : ''
  }

  sky.addEventListener('click', (event) => {
    const onLabel = (event.target as Element).closest('.star-label')
    const id = onLabel ? selected : starAt(event)
    // The first click selects, and a second on the same star or its label opens the card. The
    // check for an empty id matters, as a click on bare sky would otherwise match an empty
    // selection.
    if (id && id === selected) {
      if (!sample) openCard(id)
      return
    }
    selected = id
    draw()
  })
  // The arrow keeps the click event from being taken for a card id.
  selectElement('#star-map-add')!.addEventListener('click', () => openCard())
  for (const event of ['morvik-star-map-changed', 'morvik-profile-changed'] as const) phone().events.on(event, redraw)
  // Stars, lines and grain are placed in pixels, so a new size needs a new drawing. The dust is in
  // percent and would follow by itself.
  window.addEventListener('resize', redraw)

  const show = () => {
    selected = ''
    draw()
    showOverlay(OVERLAY)
  }
  return {
    async openStarMap(): Promise<void> {
      sample = undefined
      show()
      // The cards already at hand are drawn before the pull, and stay there if it fails.
      await agent().starMapPull()
      redraw()
    },
    showSample(cards: StarMapCard[]): void {
      sample = cards
      show()
    },
  }
}
