/*
 * Builds the screen of the town map and gives back its `open` and `close`. The parts share the
 * `town` object and a few local variables: an action changes these, then `draw` renders all that
 * lies over the map, while the map view draws the places. New snapshots come in through `take`,
 * whether from an opening, the minute timer, a change event or a finished operation. Async work
 * remembers the `epoch` it began in and drops its answer if that has passed. `town` is made with
 * empty `sheets` first, because `createSheets` needs the object it will belong to.
 */
import { html, nothing, render } from 'lit-html'
import { keyed } from 'lit-html/directives/keyed.js'
import { every } from '#src/platform/every'
import { MINUTE_MS } from '#src/runtime/basics/date-rules'
import { isRecord, messageOf } from '#src/runtime/basics/value-rules'
import { agent } from '#src/ui/agent'
import { createFieldKeeper } from '#src/ui/controls/field-keeper'
import { keepFocusInside } from '#src/ui/controls/keys'
import { isNearEnd, selectElement, writeClass } from '#src/ui/elements'
import { icon } from '#src/ui/icons/icon'
import { addMarkup } from '#src/ui/late-screen'
import { askToLeave } from '#src/ui/overlays/form-overlay'
import { hideOverlay, isOverlayShown, showOverlay } from '#src/ui/overlays/overlays'
import { phone } from '#src/ui/phone'
import { isIos } from '#src/ui/web-view/platform'
import { CITY_DISTRICTS } from '../../places/place-tables-rules'
import { normalizeCityState } from '../../state-rules'
import type { CitySnapshot, VemoCityMap } from '../../types'
import { addTownIcons, townIcon } from '../look/town-look'
import { sign } from '../sheets/parts'
import { createSheets } from '../sheets/sheets'
import { nameOf, placeNameOf, placeOf, type Sheet, type Town, whereIs } from '../sheets/town'
import { createMapView, type MapView } from './map-view'
import { presenceHtml } from './presence'
import markup from './town-map.html?raw'
import './town-map.css'

/** Until the town could be read. */
const NO_TOWN: CitySnapshot = { ...normalizeCityState({}), places: [], people: [], lifeEnabled: false, life: {} }

const FIRST_VIEW = { x: 45, y: 48 }
const ALL_PLACES = '全部地点'
/** From here on a title is set smaller: people name their places as they like. */
const LONG_TITLE = 24

/** What opened between two states of the town, in words. */
const foundBetween = (town: Town, before: CitySnapshot['unlocks']): string[] =>
  Object.entries(town.snapshot.unlocks).flatMap(([roleId, places]) =>
    Object.keys(places)
      .filter((placeId) => !before[roleId]?.[placeId])
      .map((placeId) => `${nameOf(town, roleId)} · ${placeNameOf(town, placeId, placeId)}`),
  )

export const createTownMap = (): VemoCityMap => {
  addTownIcons()
  addMarkup(markup)
  const screen = selectElement('.ct-map')!
  const overMap = selectElement('.ct-over-map')!
  const ID = isIos() ? 'ios-city' : 'android-city'
  screen.id = ID

  let view: MapView | undefined
  /** Raised at every opening and closing: what was begun before changes nothing after. */
  let epoch = 0
  // While true, `run` starts no second operation, and the timer and the change event leave the
  // town as it is.
  let busy = false
  /** Its answer will bring all that changes meanwhile. */
  let refreshing = false
  // The active profile at the last opening. Form words are kept under it, and it becomes the
  // focused role if the profile changes later.
  let openedFor = ''
  /** The one that was chosen; empty for the whole town. */
  let district = ''
  let status = ''
  let clearing: ReturnType<typeof setTimeout> | undefined
  let sheet: Sheet | undefined
  // What `sheet.body()` gave last. `draw` uses it again, so a new status or busy mark does not
  // build the sheet anew; only `putSheet`, `redrawSheet` and, for a live sheet, `take` renew it.
  let sheetBody: unknown

  const sheetHtml = ({ title, placeId, isForm, more }: Sheet) => {
    const scrolled = ({ target }: Event) => isNearEnd(target as Element, 2) && more?.()
    return html`
      <section class="ct-sheet" tabindex="-1" aria-label=${title} data-place=${placeId ?? nothing}>
        <header class="ct-sheet-head">
          <div class="ct-titles">
            <p class="ct-over">OUR LITTLE TOWN</p>
            <h2 class="say ${title.length > LONG_TITLE ? 'ct-long' : ''}">${title}</h2>
          </div>
          <button class="icon-button" data-action="dismiss" aria-label="收起" @click=${town.hideSheet}>${icon('close')}</button>
        </header>
        ${keyed(isForm || !placeId ? sheet : title + placeId, html`<div class="ct-sheet-body" @scroll=${scrolled}>${sheetBody}</div>`)}
      </section>
    `
  }

  const draw = () => {
    const { sheets, snapshot } = town
    const heading = CITY_DISTRICTS.find(({ id }) => id === district)?.label ?? ALL_PLACES
    writeClass(screen, 'ct-under-sheet', sheet !== undefined)
    writeClass(screen, 'ct-at-place', sheet?.placeId !== undefined)
    writeClass(screen, 'ct-busy', busy)
    const awaitsUser = snapshot.memories.some((memory) => memory.status === 'pending')
    render(
      html`
        <header class="ct-head">
          <button class="icon-button raised" data-action="close" data-close aria-label="返回">${icon('back')}</button>
          <button class="ct-district ct-float" aria-label="选择小城街区" @click=${sheets.districts}>${heading} ${sign('▾', icon('down'))}</button>
          <button class="icon-button raised" aria-label="地图设置与收藏" @click=${sheets.menu}>${icon('more')}</button>
        </header>
        ${snapshot.people.length ? presenceHtml(town) : nothing}
        <div class="ct-zoom ct-float">
          <button class="icon-button" aria-label="放大" @click=${() => view?.zoomIn()}>${icon('plus')}</button>
          <button class="icon-button" aria-label="缩小" @click=${() => view?.zoomOut()}>${townIcon('minus')}</button>
          <button class="icon-button" aria-label="全城总览" @click=${town.overview}>${townIcon('whole')}</button>
        </div>
        <p class="toast ct-status" role="status">${status}</p>
        <footer class="tabbar ct-tabs">
          <button class="tab" @click=${sheets.places}>${sign('⌖', townIcon('spot'))}地点</button>
          <button class="tab" @click=${sheets.visits}>${sign('♧', townIcon('steps'))}足迹</button>
          <button class="tab" @click=${sheets.memories}>
            ${sign('♡', icon('heart'))}回忆${awaitsUser ? html`<i class="badge" role="img" aria-label="有回忆等你确认"></i>` : nothing}
          </button>
        </footer>
        ${sheet ? sheetHtml(sheet) : nothing}
      `,
      overMap,
    )
  }

  const unsaved = createFieldKeeper(screen)

  // Every opening, change and closing of a sheet passes here; `undefined` closes it. The order
  // matters: the old form is dropped while `sheet` still names it, and the new one begins only
  // after `draw`, when its fields are on the page.
  const putSheet = (next: Sheet | undefined) => {
    // Its words were saved or given up.
    if (sheet?.isForm) unsaved.drop()
    sheet = next
    sheetBody = next?.body()
    // A place outside the chosen district lifts that choice, so the heading does not name a
    // district the place is not in.
    if (next?.placeId && placeOf(town, next.placeId)?.district !== district) district = ''
    view?.keepInSight(next?.placeId !== undefined)
    draw()
    if (next?.isForm) unsaved.begin(openedFor, ['town', next.title, next.placeId, next.subject].join(' '))
  }

  // The snapshot is set first, since the map view and the sheet bodies read it from `town`. A
  // sheet that is not live keeps the body it had.
  const take = (snapshot: CitySnapshot) => {
    town.snapshot = snapshot
    view?.draw(town)
    if (sheet?.isLive) sheetBody = sheet.body()
    draw()
  }

  const town: Town = {
    snapshot: NO_TOWN,
    focusedRole: '',
    storyFilter: 'all',
    sheets: {} as Town['sheets'],
    show(next) {
      putSheet(next)
      // What had the focus may have gone with the sheet before.
      if (!screen.contains(document.activeElement)) selectElement('.ct-sheet')!.focus({ preventScroll: true })
    },
    redrawSheet() {
      sheetBody = sheet?.body()
      draw()
    },
    hideSheet: () => putSheet(undefined),
    // Runs one operation at a time; a call during another is dropped. The operation receives
    // `isWanted`, so it can ask after a wait whether the screen is still in the same opening. If
    // it fails, the snapshot stays and `then` is skipped.
    async run(operation, then) {
      if (busy) return
      busy = true
      draw()
      const mine = epoch
      const isWanted = () => mine === epoch
      // Held before the operation, so that newly opened places can be told from those already
      // open.
      const before = town.snapshot.unlocks
      try {
        const answer = await operation(isWanted)
        if (!isWanted()) return
        // An answer with `people` in it counts as the new snapshot; after any other the town is
        // read again from the agent.
        take(isRecord(answer) && 'people' in answer ? (answer as unknown as CitySnapshot) : agent().getCityMap!())
        then?.()
        const found = foundBetween(town, before)
        if (found.length) town.say(`一起发现了：${found.join('、')}`, 5000)
        else town.say('已保存到小城', 2000)
      } catch (error) {
        if (!isWanted()) return
        town.say(messageOf(error))
        // An open form shows the message within itself as well.
        const formStatus = selectElement('.ct-form-status')
        if (formStatus) formStatus.textContent = messageOf(error)
      } finally {
        // After a closing, `hidden` has cleared `busy` already, and a later opening may have set
        // it for its own operation. This one must not clear it then.
        if (isWanted()) {
          busy = false
          draw()
        }
      }
    },
    // Without `forMs` the text stays until the next call. The old timer is cleared first: a 2000
    // ms text replaced after 1500 ms would otherwise take the new one away 500 ms later.
    say(text, forMs) {
      clearTimeout(clearing)
      status = text
      draw()
      if (forMs) clearing = setTimeout(() => town.say(''), forMs)
    },
    locate(placeId) {
      const place = placeOf(town, placeId)
      if (!place) return
      town.sheets.place(placeId)
      view?.show(place, 0.3, true)
    },
    // The id must be one of `CITY_DISTRICTS`; the lookup has no fallback.
    showDistrict(districtId) {
      const { x, y } = CITY_DISTRICTS.find(({ id }) => id === districtId)!
      // Set before `hideSheet`, which draws the heading from it.
      district = districtId
      town.hideSheet()
      view?.show({ x, y }, 0)
    },
    overview() {
      district = ''
      town.hideSheet()
      view?.overview()
    },
    center: () => view!.center(),
  }
  town.sheets = createSheets(town)

  /** True when the town is up to date and the person still there. */
  const refresh = async (): Promise<boolean> => {
    const mine = epoch
    refreshing = true
    try {
      const snapshot = await agent().refreshCityMap!()
      if (mine === epoch) take(snapshot)
    } catch (error) {
      if (mine === epoch) town.say(`暂未同步：${messageOf(error)}`)
      return false
    } finally {
      // A refresh from an earlier opening leaves the flag alone, as it may now belong to a newer
      // one.
      if (mine === epoch) refreshing = false
    }
    return mine === epoch
  }

  // Guards the updates that nobody asked for: a running operation or refresh brings the new state
  // itself, and a form is not redrawn under the one who types.
  const isAtRest = () => isOverlayShown(ID) && !busy && !refreshing && !sheet?.isForm

  every(phone().clock, MINUTE_MS, () => {
    if (isAtRest() && !document.hidden) void refresh()
  })
  phone().events.on('vemo-city-changed', () => {
    if (isAtRest()) take(agent().getCityMap!())
  })
  phone().events.on('morvik-profile-changed', () => {
    // A form that stays was meant for the role before.
    town.focusedRole ||= openedFor
  })
  // What was typed and not stored goes only when the person says so. Then the press counts.
  const keepWords = async (event: Event) => {
    const control = (event.target as Element).closest('button')
    const form = selectElement<HTMLFormElement>('.ct-form')
    // Presses in the sheet's body and on the zoom buttons pass without a question; zooming leaves
    // the sheet as it is.
    if (!form || !control || control.closest('.ct-sheet-body, .ct-zoom')) return
    const fields = [...form.querySelectorAll<HTMLInputElement>('input, textarea')]
    if (fields.every(({ value, defaultValue }) => value === defaultValue)) return
    event.stopPropagation()
    if (!(await askToLeave())) return
    // With the fields back at their defaults, the repeated click finds nothing changed and passes
    // the check above. Without the reset it would ask again.
    form.reset()
    control.click()
  }
  // Listens in the capture phase, so it runs before the button's own handler and can hold the
  // press back. The handler cannot wait for an answer, so the press is stopped and repeated later.
  screen.addEventListener('click', keepWords, true)
  screen.addEventListener('keydown', (event) => {
    const shown = selectElement('.ct-sheet')
    if (event.key === 'Tab' && shown) keepFocusInside(shown, event)
  })

  const showScreen = () => {
    // It comes to the top, wherever it lay.
    hideOverlay(ID)
    epoch += 1
    showOverlay(ID, {
      isPlace: true,
      losesWords: unsaved.drop,
      ofRole: true,
      // Goes through a click on the sheet's own button, so that `keepWords` can ask about unsaved
      // words first. The result says whether there was a sheet, even if the person then stays with
      // the form.
      back() {
        const dismiss = selectElement('.ct-sheet [data-action="dismiss"]')
        dismiss?.click()
        return dismiss !== null
      },
      hidden() {
        epoch += 1
        refreshing = false
        // A reply may take its time. Whoever comes back meanwhile does not find all buttons dead.
        busy = false
      },
    })
  }

  const pressed = {
    // A form stays open here: closing it directly would pass by the question in `keepWords`, which
    // looks at buttons alone.
    map: () => sheet?.isForm || town.hideSheet(),
    place(placeId: string) {
      town.sheets.place(placeId)
      view!.bringToMiddle(placeOf(town, placeId)!)
    },
  }

  return {
    // Shows what the agent already holds, then refreshes. The steps towards a role, a place or an
    // invitation come after that, and are skipped if the refresh fails or the screen was left
    // meanwhile.
    async open({ characterId = '', placeId, invitationId, view: wanted } = {}) {
      showScreen()
      town.focusedRole = characterId
      openedFor = agent().getSettings().activeProfileId
      town.storyFilter = characterId || 'all'
      status = ''
      district = ''
      town.hideSheet()
      // Before there is much to lay out.
      selectElement(`#${ID} [data-action="close"]`)!.focus({ preventScroll: true })
      // Made at the first opening and used again at later ones.
      view ??= createMapView(screen, selectElement('.ct-canvas')!, pressed)
      view.show(FIRST_VIEW, -0.5)
      try {
        take(agent().getCityMap!())
      } catch {
        // The refresh fails for the same reason, and says so.
      }
      if (!(await refresh())) return
      const position = whereIs(town, characterId)
      const place = position && placeOf(town, position.placeId)
      if (place) view.show(place, 0)
      // Comes after the role's own position, so a place asked for has the last word on where the
      // map looks.
      if (placeId) town.locate(placeId)
      if (invitationId) town.sheets.invitation(invitationId)
      if (wanted === 'invitations') town.sheets.invitations()
    },
    close: () => hideOverlay(ID),
  }
}
