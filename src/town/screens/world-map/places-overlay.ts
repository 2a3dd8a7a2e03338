/*
 * Runs the overlay where a user searches for, names, pins, saves and edits places. The form's
 * state lives in the closure of one factory call, which returns the function that opens the
 * overlay. Search results, chips, the place list and the mini map all move the pin through
 * `movePin`, which also reloads the chips of nearby places. Searches, saves and nearby requests
 * may finish late, so each remembers a counter or request object from its start and compares it
 * before touching the form.
 */
import { html, render } from 'lit-html'
import { messageOf } from '#src/runtime/basics/value-rules'
import { agent } from '#src/ui/agent'
import { attempt } from '#src/ui/attempt'
import { nextFrame, selectElement, writeText } from '#src/ui/elements'
import { addMarkup } from '#src/ui/late-screen'
import { askToLeave } from '#src/ui/overlays/form-overlay'
import { hideOverlay, showOverlay } from '#src/ui/overlays/overlays'
import { PLACE_CATEGORIES } from '../../map-places/map-place-rules'
import type { MapPlace, PlaceCategory } from '../../types'
import { SEARCH_PAUSE_MS } from './map-services'
import { createMiniMap } from './mini-map'
import { type PlaceActions, placeCardHtml, positionOf, signHtml } from './place-card'
import { type FoundPlace, findNearbyPlaces, findPlaces, type NearbyPlace, type Position } from './place-search'
import markup from './places-overlay.html?raw'

const ID = 'ov-map-places'
const FIRST_POSITION: Position = { lat: 39.90923, lng: 116.397428 }

const say = (text: string): void => writeText('place-status', text)

export const createPlacesOverlay = () => {
  addMarkup(markup)
  const nameField = selectElement<HTMLInputElement>('#place-name')!
  const noteField = selectElement<HTMLTextAreaElement>('#place-note')!
  const searchField = selectElement<HTMLInputElement>('#place-search-text')!

  let category: PlaceCategory = 'other'
  /** Empty while the form is about a new place. */
  let editedId = ''
  /** The name as it was stored, found or tapped: nothing that somebody has typed. */
  let givenName = ''
  /** What is stored of the form's note. */
  let storedNote = ''
  /** What the form saved last, and where its pin stood. */
  let lastSave: { name: string; at: Position } | undefined
  let position = FIRST_POSITION
  /** The pin stands where the place of the form is, not only where the user looks. */
  let pinIsMeant = true
  /** Raised whenever the form is about another place: a late save or search leaves that one alone. */
  let subject = 0
  let searches = 0
  let lastSearchAt = 0
  let saving = false
  let nearbyRequest = new AbortController()

  const drawNearby = (chips: unknown[]) =>
    render(
      chips.length ? chips : html`<p class="small">附近的真实店铺会出现在这里（可点选快速命名）</p>`,
      selectElement('#place-nearby')!,
    )

  const giveName = (name: string) => {
    givenName = name
    nameField.value = name
  }

  const setPlaceCategory = (chosen: PlaceCategory) => {
    category = chosen
    const chips = PLACE_CATEGORIES.map(({ key, icon, label }) => {
      const on = key === chosen
      return html`
        <button type="button" class="chip ${on ? 'on' : ''}" aria-pressed=${on} @click=${() => setPlaceCategory(key)}>
          ${signHtml(icon, key)}${label}
        </button>
      `
    })
    render(chips, selectElement('#place-categories')!)
  }

  const nearbyHtml = (place: NearbyPlace) => {
    const choose = () => {
      setPlaceCategory(place.category)
      giveName(place.name)
      movePin(place)
    }
    return html`
      <button type="button" class="chip" @click=${choose}>${signHtml(place.icon, place.category)}${place.label}</button>
    `
  }

  // An answer counts only while its request is still the newest, so quick pin moves cannot show
  // the shops of an earlier spot. A failed or aborted request ends as an empty list, which draws
  // the hint text.
  const loadNearbyPlaces = async () => {
    nearbyRequest.abort()
    const request = new AbortController()
    nearbyRequest = request
    drawNearby([])
    const found = await findNearbyPlaces(position, request.signal).catch(() => [])
    if (request === nearbyRequest) drawNearby(found.map(nearbyHtml))
  }

  const movePin = ({ lat, lng }: Position, meant = true) => {
    // A fresh object for each move matters: saving compares positions by identity, so a pin set
    // again on the same coordinates still counts as moved.
    position = { lat, lng }
    // For a new place the pin is meant in either case. While a stored place is edited, a call with
    // `meant` false shows a spot without making it that place's location.
    pinIsMeant = meant || !editedId
    miniMap.pin(position)
    void loadNearbyPlaces()
  }

  const miniMap = createMiniMap(movePin)

  const showPlaceMiniMap = (at: Position, zoom = 16, meant = true) => {
    miniMap.show(at, zoom)
    movePin(at, meant)
  }

  const foundHtml = (place: FoundPlace) => {
    const choose = () => {
      showPlaceMiniMap(place)
      if (place.name) giveName(place.name)
    }
    return html`<button type="button" class="chip" @click=${choose}>${place.label}</button>`
  }

  const searchPlaces = async () => {
    const text = searchField.value.trim()
    if (!text) return
    searches += 1
    // A later search, or the form turning to another place, raises the counter and makes this
    // search stop at its next check.
    const mine = searches
    say('正在搜索……')
    try {
      // Spaces out requests to the search service. With a pause of 1000 ms and the last request
      // 300 ms ago, this waits 700 ms; after a long rest it waits 0.
      const pause = Math.max(0, lastSearchAt + SEARCH_PAUSE_MS - Date.now())
      await new Promise((resolve) => setTimeout(resolve, pause))
      if (mine !== searches) return
      // Set after the check, so a search that was overtaken while waiting does not delay the next
      // one.
      lastSearchAt = Date.now()
      const found = await findPlaces(text)
      if (mine !== searches) return
      const [first] = found
      if (!first) return say('没搜到这个地名，可以点小地图手动落针')
      showPlaceMiniMap(first)
      // A name that is already in the field stays; the search then just moves the pin.
      if (!nameField.value) giveName(first.name)
      say(`找到 ${found.length} 个结果，已跳到第一个；也可以继续点小地图微调`)
      drawNearby(found.map(foundHtml))
    } catch {
      if (mine === searches) say('搜索暂时不可用，可以点小地图手动落针')
    }
  }

  const savePlaceForm = async () => {
    const name = nameField.value.trim()
    if (!name) return say('先给地点起个名字')
    if (saving) return
    saving = true
    const mine = subject
    // Taken before the await, because the pin may move while the save runs; `lastSave` must hold
    // the spot that was really sent.
    const at = position
    const { lat, lng } = at
    // The form stays after a save, for a word more. With another name at another spot it is about another place.
    const isNext = lastSave !== undefined && pinIsMeant && name !== lastSave.name && at !== lastSave.at
    // After saving "A" at one spot, typing "B" and moving the pin adds a second place. Changing
    // just the name, or just the pin, updates the first one.
    const id = isNext ? '' : editedId
    const typedNote = noteField.value.trim()
    // A note left over from the previous place is not carried into the next one, and coordinates
    // are sent only when the pin is meant as the location.
    const place = {
      name,
      category,
      note: isNext && typedNote === storedNote ? '' : typedNote,
      ...(pinIsMeant && { lat, lng, locationText: `${lat.toFixed(5)}, ${lng.toFixed(5)}` }),
    }
    try {
      const saved = id ? await agent().updateMapPlace(id, place) : await agent().addMapPlace(place)
      if (mine === subject) {
        say(id ? '已更新' : '已保存到地点收藏')
        editedId = saved.id
        givenName = name
        storedNote = saved.note
        lastSave = { name, at }
        // The stored note replaces the field only if nobody typed on during the save, so newer
        // words are kept.
        if (noteField.value.trim() === typedNote) noteField.value = saved.note
      }
    } catch (error) {
      if (mine === subject) say(messageOf(error) || '保存失败')
    }
    saving = false
    renderPlaceList()
  }

  /** Fills the form with that place, or with a new one's name. */
  const takeUp = (place: Partial<MapPlace>) => {
    // Both counters go up, so a running save no longer writes to the form and a running search no
    // longer moves the pin.
    subject += 1
    searches += 1
    lastSave = undefined
    editedId = place.id ?? ''
    pinIsMeant = !editedId
    giveName(place.name ?? '')
    storedNote = place.note ?? ''
    noteField.value = storedNote
  }

  const editPlace = (place: MapPlace) => {
    const at = positionOf(place)
    // Must come before the map is shown: `movePin` reads `editedId` to decide whether the pin is
    // meant.
    takeUp(place)
    setPlaceCategory(place.category)
    if (at) showPlaceMiniMap(at, 17, false)
    say(at ? '编辑中：改完点「保存地点」' : '在小地图上点一下位置，然后点「保存地点」补定位')
    selectElement('#place-mini-map')!.scrollIntoView({ block: 'center', behavior: 'smooth' })
  }

  const change = (work: () => Promise<unknown>) =>
    attempt(async () => {
      await work()
      renderPlaceList()
    }, '保存失败')

  const actions: PlaceActions = {
    look: (at) => {
      // Looking at a saved place while another is being edited moves the pin but not the edited
      // place's stored location.
      showPlaceMiniMap(at, 17, false)
      selectElement('#place-mini-map')!.scrollIntoView({ block: 'center', behavior: 'smooth' })
    },
    edit: editPlace,
    visit: ({ id }, who) => change(() => agent().markMapPlaceVisit(id, who)),
    remove: ({ id }) =>
      change(async () => {
        await agent().deleteMapPlace(id)
        if (editedId !== id) return
        // The form is about a new place now, which stands where the pin does.
        editedId = ''
        pinIsMeant = true
      }),
  }

  const renderPlaceList = () => {
    const places = agent().listMapPlaces()
    const nothingYet = html`<p class="note">还没有保存过地点。搜一个、点一下小地图，或者让 TA 在聊天里添加。</p>`
    render(
      places.length ? places.map((place) => placeCardHtml(place, actions)) : nothingYet,
      selectElement('#place-list')!,
    )
  }

  const onSubmit = (form: string, work: () => unknown) =>
    selectElement(form)!.addEventListener('submit', (event) => {
      event.preventDefault()
      work()
    })
  onSubmit('#place-search', searchPlaces)
  onSubmit('#place-form', savePlaceForm)
  setPlaceCategory(category)
  selectElement(`#${ID} [data-close]`)!.addEventListener('click', async (event) => {
    const name = nameField.value.trim()
    // Closing goes ahead without a question when the name is empty or was not typed, and the note
    // is as stored.
    if ((!name || name === givenName) && noteField.value.trim() === storedNote) return
    // Has to happen before the await, since the event's dispatch is over by the time the user
    // answers.
    event.preventDefault()
    if (await askToLeave()) hideOverlay(ID)
  })

  return async ({ lat, lng, name }: Partial<Position> & { name?: string } = {}): Promise<void> => {
    takeUp({ name })
    say('')
    showOverlay(ID)
    renderPlaceList()
    await nextFrame()
    // Zero is a valid coordinate, so this tests for finite numbers and not for truthiness.
    const known = Number.isFinite(lat) && Number.isFinite(lng)
    showPlaceMiniMap(known ? ({ lat, lng } as Position) : FIRST_POSITION, 17)
  }
}
