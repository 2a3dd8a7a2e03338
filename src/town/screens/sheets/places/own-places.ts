/*
 * Places of the user's own come into the town here, either typed into a form or copied from older
 * favourites. Both ways go through `addPlace`, which refuses a name that is taken and opens the
 * list of places once the new one is stored. Another form stores a favourite for the focused role,
 * and returns to the favourites rather than to the town's places.
 */
import { html, nothing } from 'lit-html'
import { agent } from '#src/ui/agent'
import { icon } from '#src/ui/icons/icon'
import { emptyHtml, formHtml, note, sign } from '../parts'
import type { Sheet, Town } from '../town'

/** The town keeps one place of a name, and would say nothing. */
const addPlace = (town: Town, place: { name: string; note: string; x: number; y: number }) =>
  town.run(async () => {
    // The check has to come before the adding: throwing here makes the operation fail, so the
    // person is told instead of seeing nothing happen.
    if (agent().getCityPlace!(place.name)) throw new Error('小城里已经有这个名字的地方了')
    return agent().cityAddPlace!(place)
  }, town.sheets.places)

export const placeFormSheet = (town: Town): Sheet => {
  // The middle of the map is taken once, when the form opens. Moving the map while writing does
  // not move the new place.
  const at = town.center()
  const save = ({ name = '', note = '' }: Record<string, string>) => addPlace(town, { name, note, ...at })
  const body = () =>
    formHtml(
      save,
      html`
        <input class="input voice" name="name" maxlength="80" required autocomplete="off" aria-label="地点名称" placeholder="地点名称" />
        <textarea class="input voice" name="note" maxlength="300" aria-label="这里是什么地方" placeholder="这里是什么地方？"></textarea>
        ${note('放在刚才地图中心的位置；添加后可在地点列表找到。')}
      `,
      '保存地点',
    )
  return { title: '标记一个自己的地方', isForm: true, body }
}

/**
 * The common shape of both lists of favourites. Only the name is certain, so the card has to do
 * without any of the others.
 */
interface Favourite {
  name: string
  note?: string
  address?: string
  locationText?: string
  visits?: unknown[]
}

/** What was kept before there was a town. It stays as it is; the town gets a place of its own. */
export const favouritesSheet = (town: Town): Sheet => {
  const { focusedRole } = town
  const favouriteHtml = (favourite: Favourite, source: string) => {
    const { name, visits = [] } = favourite
    // `||` also passes over empty words: with a note of '' and an address of '湖边', the card shows
    // '湖边', and this is what becomes the note of the new place.
    const about = favourite.note || favourite.address || favourite.locationText || ''
    // Unlike in the form, the middle of the map is read at the click, so two favourites added
    // after moving the map land in different spots.
    const add = () => addPlace(town, { name, note: about, ...town.center() })
    return html`
      <article class="ct-card">
        <h3 class="voice">${name}</h3>
        ${about ? html`<p class="note">${about}</p>` : nothing}
        <div class="ct-card-foot">
          <span class="small figures">${source} · ${visits.length} 次旧到访</span>
          <button class="ct-link reach" @click=${add}>放入小城</button>
        </div>
      </article>
    `
  }
  const body = () => {
    // These come from the agent and not from the town's snapshot, and are read again on each draw.
    const ofWorld = agent().listMapPlaces()
    // Phone favourites belong to a role. Without a focused one none are asked for, and the button
    // that adds one is left out as well.
    const ofPhone = focusedRole ? agent().getPhonePlaces(focusedRole) : []
    return html`
      ${note('旧收藏原样保留。选择「放入小城」后会作为新地点标在当前地图中心，不改变原记录。')}
      ${ofWorld.map((place) => favouriteHtml(place, '旧世界地图'))}
      ${ofPhone.map((place) => favouriteHtml(place, '小手机收藏'))}
      ${ofWorld.length + ofPhone.length ? nothing : emptyHtml('还没有旧收藏。')}
      ${
        focusedRole
          ? html`<button class="button wide quiet ct-add" @click=${town.sheets.favouriteForm}>${sign('＋', icon('plus'))}保留一条小手机收藏</button>`
          : nothing
      }
    `
  }
  return { title: '以前收藏的地方', body }
}

export const favouriteFormSheet = (town: Town): Sheet => {
  const { focusedRole } = town
  // This stores for the focused role, not the viewed one, which could be the active role instead.
  // The favourites sheet offers the form only when there is a focused role.
  const save = ({ name, address }: Record<string, string>) =>
    town.run(() => agent().savePhonePlace(focusedRole, { name, address }), town.sheets.favourites)
  const body = () =>
    formHtml(
      save,
      html`
        <input class="input voice" name="name" maxlength="80" required autocomplete="off" aria-label="地点名称" placeholder="地点名称" />
        <input class="input" name="address" maxlength="200" autocomplete="off" aria-label="地址或一句备注" placeholder="地址或一句备注" />
      `,
      '收藏地点',
    )
  return { title: '小手机收藏', isForm: true, body }
}
