/*
 * Makes the sheets for places, visits and memories, and the helper that draws long lists in
 * batches. Each sheet keeps its passing state, such as the search words or the number of entries
 * drawn, in variables beside `body`, so that it lasts through redraws. The choice of whose story
 * to see lives on `town` instead, and visits and memories share it. `body` filters, sorts and cuts
 * anew each time, while `more` raises the limit and asks for a redraw.
 */
import { html, nothing } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { icon } from '#src/ui/icons/icon'
import { CITY_DISTRICTS } from '../../places/place-tables-rules'
import type { CityVisit } from '../../types'
import { memoryCardHtml } from './cards'
import { emptyHtml, faceOf, note, opensSign, placeSign, sign } from './parts'
import { dayAndTime, nameOf, placeNameOf, type Sheet, type Town } from './town'

/** So many entries more whenever the end comes near. */
const BATCH = 40

/** A long list is drawn as far as it is read. */
export const growing = (town: Town) => {
  // `drawn` is the limit and `total` the length seen at the last cut. While nothing has been cut,
  // `total` is 0 and `more` does nothing.
  let drawn = BATCH
  let total = 0
  return {
    // Needs the whole list, already filtered and sorted: its length tells `more` when to stop, and
    // the entries beyond the limit are dropped.
    cut<Entry>(entries: Entry[]): Entry[] {
      total = entries.length
      return entries.slice(0, drawn)
    },
    more() {
      // With 95 entries the limit goes 40, 80, 120, and from then on nothing is redrawn, since 120
      // covers them all.
      if (drawn >= total) return
      // Raised before the redraw, because the redraw runs `cut` with this very limit.
      drawn += BATCH
      town.redrawSheet()
    },
  }
}

/**
 * `redraw` is the opener of the sheet that the filter stands in. The choice is stored before it is
 * called, so the list it draws already follows the new filter.
 */
const storyFilterHtml = (town: Town, redraw: () => void) => {
  const choose = ({ target }: Event) => {
    town.storyFilter = (target as HTMLSelectElement).value
    redraw()
  }
  const option = (id: string, name: string) =>
    html`<option value=${id} ?selected=${id === town.storyFilter}>${name}</option>`
  return html`
    <label class="ct-choice">
      <span>看看谁的故事</span>
      <select class="pick cut" @change=${choose}>
        ${option('all', '所有人')}${town.snapshot.people.map(({ id, name }) => option(id, name))}
      </select>
    </label>
  `
}

export const placesSheet = (town: Town): Sheet => {
  let sought = ''
  const search = ({ target }: Event) => {
    // Trimmed, so that blanks alone count as no search.
    sought = (target as HTMLInputElement).value.trim()
    town.redrawSheet()
  }
  const groupHtml = ({ id, label }: { id: string; label: string }, at: number) => {
    const places = town.snapshot.places.filter(({ district }) => district === id)
    // Every name includes an empty string, so without a search all places stay.
    const found = places.filter(({ name }) => name.includes(sought))
    // A district without a match goes entirely, heading included. The number in a heading that
    // stays counts all places of the district, not the matches.
    if (!found.length) return nothing
    // The first group is open, and during a search every group with a match. `live` checks the
    // element itself, so a group folded by hand opens again at the next keystroke; a plain binding
    // would see true follow true and leave it shut.
    return html`
      <details class="ct-group" ?open=${live(at === 0 || sought !== '')}>
        <summary class="section"><span>${label} <span class="small figures">${places.length}</span></span></summary>
        ${found.map(
          (place) => html`
            <button class="row ${place.locked ? 'ct-shut' : ''}" @click=${() => town.locate(place.id)}>
              ${placeSign(place)}<span class="text">${place.name}</span>${opensSign()}
            </button>
          `,
        )}
      </details>
    `
  }
  const body = () => html`
    <label class="ct-search">
      ${sign('⌕', icon('search'))}
      <input class="input" type="search" autocomplete="off" aria-label="搜索地点" placeholder="找一个想去的地方" @input=${search} />
    </label>
    ${[...CITY_DISTRICTS, { id: 'custom', label: '私藏地点' }].map(groupHtml)}
    <button class="button wide quiet ct-add" @click=${town.sheets.placeForm}>${sign('＋', icon('plus'))}在地图中心添加一个地方</button>
  `
  return { title: '城里的地方', body }
}

/**
 * The user's visits are named by who may see them, those of the roles by what brought them there.
 * For a role, any source other than life or an invitation reads as coming from a conversation.
 */
const visitKind = ({ actor, visibility, source }: CityVisit): string => {
  if (actor === 'user') return visibility === 'public' ? '公开打卡' : '仅自己可见'
  return source === 'life' ? '生活日程' : source === 'invitation' ? '赴约到达' : '对话到访'
}

export const visitsSheet = (town: Town): Sheet => {
  const list = growing(town)
  const visitHtml = (visit: CityVisit) => html`
    <button class="row" @click=${() => town.locate(visit.placeId)}>
      ${faceOf(town, visit.actor)}
      <span class="text">
        <span>${nameOf(town, visit.actor)} · ${placeNameOf(town, visit.placeId)}</span>
        <span class="small figures">${dayAndTime(visit.at)} · ${visitKind(visit)}</span>
        ${visit.note ? html`<span class="note">${visit.note}</span>` : nothing}
      </span>
    </button>
  `
  const body = () => {
    const { snapshot, storyFilter } = town
    // `filter` returns a new array, so the sort further down does not touch the snapshot.
    const visits = snapshot.visits.filter(({ actor }) => storyFilter === 'all' || actor === storyFilter)
    return html`
      ${storyFilterHtml(town, town.sheets.visits)}
      ${note('生活足迹记录已同步到的当下行程，不补造离线期间的到访。重复打开不会增加次数。')}
      <div class="ct-rows ct-people-rows">${list.cut(visits.sort((a, b) => b.at - a.at)).map(visitHtml)}</div>
      ${visits.length ? nothing : emptyHtml('还没有足迹，去喜欢的地方坐坐吧。')}
    `
  }
  return { title: '走过的路', body, more: list.more }
}

export const memoriesSheet = (town: Town): Sheet => {
  const list = growing(town)
  const body = () => {
    const { snapshot, storyFilter } = town
    // Rejected memories never show, pending ones do. The choice is matched against the
    // participants and not the actor, so a memory of the user and a role turns up under both
    // names.
    const memories = snapshot.memories.filter(
      ({ status, participants }) =>
        status !== 'rejected' && (storyFilter === 'all' || participants.includes(storyFilter)),
    )
    return html`
      ${storyFilterHtml(town, town.sheets.memories)}
      ${note('个人回忆各自留下，共同回忆经你确认。这里没有预先安排好的故事。')}
      ${list.cut(memories.sort((a, b) => b.createdAt - a.createdAt)).map((memory) => memoryCardHtml(town, memory))}
      ${memories.length ? nothing : emptyHtml('点开一个地点，留下属于你的记忆。', '故事还没写下', sign('♡', icon('heart')))}
    `
  }
  return { title: '地点会记得', body, more: list.more }
}
