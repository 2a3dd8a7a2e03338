/*
 * One saved place of the world map is drawn as a card with its pictures, latest visits and
 * buttons. The card changes nothing itself: each button hands the place, or its position, to one
 * of the given actions. Whether the place has a position decides between a button that shows it on
 * the small map and one that opens it for editing.
 */
import { html, nothing } from 'lit-html'
import { agent } from '#src/ui/agent'
import { icon } from '#src/ui/icons/icon'
import { mediaSource } from '#src/ui/pictures/media-source'
import { PLACE_CATEGORIES } from '../../map-places/map-place-rules'
import type { MapPlace, MapPlaceVisit, PlaceCategory } from '../../types'
import { townIcon } from '../look/town-look'
import type { Position } from './place-search'

/**
 * `who` is 'user' or the id of a role.
 */
export interface PlaceActions {
  look(at: Position): void
  edit(place: MapPlace): void
  visit(place: MapPlace, who: string): void
  remove(place: MapPlace): void
}

/**
 * The record type asks for a drawing for each category, so a new category does not compile until
 * it has one here.
 */
const DRAWINGS: Record<PlaceCategory, string> = {
  bar: 'bar',
  restaurant: 'ramen',
  cafe: 'cafe',
  shop: 'convenience',
  park: 'park',
  hotel: 'hotel',
  other: 'spot',
}

/** The sign of a kind of place is for those who hear the page. */
export const signHtml = (sign: string, category: PlaceCategory) =>
  html`<span class="sign">${sign} ${townIcon(DRAWINGS[category])}</span>`

const whoHtml = (isUser: boolean) =>
  html`<span class="sign">${isUser ? '🙋' : '💜'} ${icon(isUser ? 'person' : 'heart')}</span>`

/** Who has told no name is stored as 用户, for the roles to read. */
const visitorName = ({ who, whoName }: MapPlaceVisit) => (who === 'user' && whoName === '用户' ? '你' : whoName)

/**
 * The types are checked, not whether the numbers are truthy, because 0 is a real coordinate: a
 * place on the equator with `lat` 0 still has a position.
 */
export const positionOf = ({ lat, lng }: MapPlace): Position | undefined =>
  typeof lat === 'number' && typeof lng === 'number' ? { lat, lng } : undefined

export const placeCardHtml = (place: MapPlace, { look, edit, visit, remove }: PlaceActions) => {
  const { name, category, note, locationText, visits, images } = place
  // The category has to be in the table; without a match, reading the icon below would throw and
  // the card would not be drawn.
  const kind = PLACE_CATEGORIES.find(({ key }) => key === category)!
  const at = positionOf(place)
  // Only the last four visits in stored order are shown: of six, the third to the sixth. The
  // role's id for a visit is read at the click, so it is the role active at that moment.
  return html`
    <article class="wm-place">
      <h3>${signHtml(kind.icon, kind.key)}<span class="voice">${name}</span>${at ? nothing : html`<span class="tag">未定位</span>`}</h3>
      <p class="note">${[locationText, note].filter(Boolean).join(' · ')}</p>
      ${images.length ? html`<div class="wm-photos">${images.map((image) => html`<img src=${mediaSource(image)} alt="" />`)}</div>` : nothing}
      <p class="small wm-visits">
        ${visits.slice(-4).map((visit) => html`<span>${whoHtml(visit.who === 'user')}${visitorName(visit)}来过</span>`)}
      </p>
      <div class="wm-actions">
        ${
          at
            ? html`<button class="reach" @click=${() => look(at)}>在小地图看</button>`
            : html`<button class="reach" @click=${() => edit(place)}>在地图上标位置</button>`
        }
        <button class="reach" @click=${() => visit(place, 'user')}>${whoHtml(true)}我来过</button>
        <button class="reach" @click=${() => visit(place, agent().getSettings().activeProfileId)}>${whoHtml(false)}TA 来过</button>
        <button class="reach" @click=${() => edit(place)}><span class="sign">✏️ ${icon('pen')}</span>编辑</button>
        <button class="reach danger" aria-label="删除${name}" @click=${() => remove(place)}><span class="sign">🗑 ${icon('bin')}</span></button>
      </div>
    </article>
  `
}
