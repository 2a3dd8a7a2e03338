/*
 * Runs the screen of the town's scenes: the list of all, one scene with its talk, and the
 * settings, all drawn into one overlay. The shared state is `visit`, which the views receive
 * together with its actions. Actions on the town go through `act`, whose answer `take` stores,
 * draws and offers to the voice. A status from `tell` lands in the same drawing. A change of view
 * or the hiding of the screen silences the voice. Lines that arrive from outside enter by
 * `lineSpoken`, which updates the scene being looked at or raises the notice.
 */
import { html, nothing, render } from 'lit-html'
import { keyed } from 'lit-html/directives/keyed.js'
import { textOf } from '#src/runtime/basics/value-rules'
import { agent } from '#src/ui/agent'
import { tellIfClosed } from '#src/ui/closed-door'
import { fitHeight } from '#src/ui/controls/growing-field'
import { drawOnce, selectElement } from '#src/ui/elements'
import { icon } from '#src/ui/icons/icon'
import { hideOverlay, isOverlayShown, showOverlay } from '#src/ui/overlays/overlays'
import { pages } from '#src/ui/pages'
import { phone } from '#src/ui/phone'
import { draftPlace, USER } from '#src/ui/stored/drafts'
import { onTalkChanged, userIsOnThePhone } from '#src/ui/talk-state'
import type { CitySnapshot, VemoCitySocial } from '../../types'
import '../look/town.css'
import { createSceneNotice } from './scene-notice'
import { createSceneVoice } from './scene-voice'
import './town-scenes.css'
import { archiveHtml, keepInSight, placeOf, sceneHtml, sceneOf, settingsHtml, spotOf, type Visit } from './views'

const TITLES = { archive: '城里的相遇', settings: '正宫与偶遇' }
/** In pixels: so near to its end the talk moves on with each new line. */
const NEAR_END = 50

/** The map tells of that very place, and leads to its scene. */
const isPlaceOnMap = (placeId: string): boolean => selectElement('.ct-map.show .ct-sheet')?.dataset.place === placeId

/** The scenes of the town, one of them with its talk, and who may know what. Made when first needed. */
export const createTownScenes = () => {
  // Each call adds a section to the page and listeners that are not taken off again, so it should
  // be made once.
  const id = `${phone().platform}-city-social`
  document.body.append(
    drawOnce(
      html`<section class="overlay ct-screen ct-scenes" id=${id} role="dialog" aria-modal="true" aria-label="小城现场"></section>`,
    ),
  )
  const root = selectElement(`#${id}`)!
  /** Scenes that were opened or announced; they are not announced again. */
  const seen = new Set<string>()
  let busy = false
  // The view and scene last drawn; `draw` tells by it whether it shows something new or updates
  // what is there.
  let drawn = ''
  /** The user has come to this view from all scenes, and goes back there. */
  let isFurtherIn = false

  const isOpen = () => isOverlayShown(id)
  const body = () => root.querySelector('.ct-scene-body')

  // The callbacks are wrapped because `tell` and `silence` are defined further down: naming them
  // directly here would throw.
  const voice = createSceneVoice(
    (status) => tell(status),
    (reason) => {
      // Silence comes first: `voice.stop` empties the status and would wipe out the reason.
      silence()
      tell(reason)
    },
  )
  const silence = () => {
    // Set before `stop`, which may already draw by emptying the status.
    visit.voiceOn = false
    voice.stop()
  }

  const tell = (status: string) => {
    if (status === visit.status) return
    visit.status = status
    draw()
  }

  const visit: Visit = {
    view: 'archive',
    sceneId: '',
    town: {} as CitySnapshot,
    voiceOn: false,
    status: '',
    unfolded: new Set(),
    drafts: {
      get: (sceneId) => textOf(draftPlace(USER, sceneId).read()),
      set: (sceneId, words) => draftPlace(USER, sceneId).keep(words),
    },

    unfold(day) {
      visit.unfolded.add(day)
      draw()
    },
    show(view, sceneId = '') {
      // Lines of the scene before are not read over the next view.
      silence()
      if (sceneId) seen.add(sceneId)
      isFurtherIn = view !== 'archive'
      Object.assign(visit, { view, sceneId })
      draw()
      if (!root.contains(document.activeElement)) root.focus({ preventScroll: true })
    },
    openMap(placeId) {
      hideOverlay(id)
      void pages.openTown({ placeId })
    },
    toggleVoice() {
      // Read before `silence`, which sets `voiceOn` to false; afterwards the answer would be true
      // each time.
      const on = !visit.voiceOn
      silence()
      visit.voiceOn = on
      draw()
      speak()
    },
    say(event) {
      event.preventDefault()
      const field = (event.target as HTMLFormElement).elements.namedItem('scene-message') as HTMLTextAreaElement
      // Held now, because another scene may be on view by the time the answer comes.
      const { sceneId } = visit
      void act(async () => {
        const { value } = field
        const town = await agent().citySceneSend!(sceneId, value)
        // What was typed meanwhile stays.
        const typed = visit.drafts.get(sceneId)
        // If "hi" was sent and the draft has grown to "hi there", " there" remains. A draft that
        // no longer begins with the sent words stays whole.
        field.value = typed.startsWith(value) ? typed.slice(value.length) : typed
        visit.drafts.set(sceneId, field.value)
        fitHeight(field)
        return town
      })
    },
    goOn: () => void act(() => agent().citySceneContinue!(visit.sceneId)),
    putAway: () =>
      void act(async () => {
        const town = await agent().citySceneClose!(visit.sceneId)
        // Shows the list before `act` takes the new town, so the voice is off and no line of the
        // closed scene is read.
        visit.show('archive')
        return town
      }),
    async savePartner(event) {
      event.preventDefault()
      const partner = String(new FormData(event.target as HTMLFormElement).get('partner') ?? '')
      if (!(await tellIfClosed(partner, '不能设为正宫'))) void act(() => agent().citySetPartner!(partner))
    },
    grant: (granted, requestId) => void act(() => agent().cityGrantTracking!(granted, requestId)),
    switchEncounters: (on) => void act(() => agent().citySetSocialEnabled!(on)),
  }

  const viewHtml = () => {
    // A scene that the snapshot does not hold leaves this undefined, and the list of all scenes is
    // laid out in its stead.
    const scene = visit.view === 'scene' ? sceneOf(visit.town, visit.sceneId) : undefined
    const place = placeOf(visit.town, scene?.placeId)
    const title = visit.view === 'scene' ? place.name : TITLES[visit.view]
    return html`
      <header class=${scene ? `ct-view ${scene.messages.length > 7 ? 'ct-long' : ''}` : 'ct-plain'} style=${spotOf(place)}>
        <button class="icon-button raised" aria-label="返回" @click=${stepBack}>${icon('back')}</button>
        <div class="ct-titles"><p class="ct-over">VEMO · MOMENTS TOGETHER</p><h1 class="say cut">${title}</h1></div>
        <button class="icon-button raised" data-social-close data-close aria-label="关闭">${icon('close')}</button>
      </header>
      <div class="ct-scene-body">
        ${visit.view === 'settings' ? settingsHtml(visit) : scene ? sceneHtml(visit, scene) : archiveHtml(visit)}
        <p class="ct-scene-status" role="status">${visit.status || nothing}</p>
      </div>
    `
  }

  const draw = () => {
    if (!isOpen()) return
    const key = `${visit.view} ${visit.sceneId}`
    const isNew = key !== drawn
    drawn = key
    // Measuring lays the page out; the long list of all scenes is spared that.
    const before = visit.view === 'scene' && !isNew ? body() : null
    // Height and position are taken before `render`; afterwards the old height would be gone.
    const height = before?.scrollHeight ?? 0
    // With a height of 1000, a window of 600 and a scroll position of 360, 40 pixels are left, so
    // the talk follows. At 300 it would be 100, and the user's place is kept.
    const wasAtEnd = before && height - before.scrollTop - before.clientHeight <= NEAR_END
    render(keyed(key, viewHtml()), root)
    // New lines come into sight, unless the user is reading further up.
    if (visit.view !== 'scene') return
    const field = root.querySelector<HTMLTextAreaElement>('.ct-speak textarea')
    if (isNew && field?.value) fitHeight(field)
    const latest = root.querySelector('.ct-speak') ?? root.querySelector('.ct-line:last-child')
    if (isNew) latest?.scrollIntoView({ block: 'nearest' })
    else if (wasAtEnd && before.scrollHeight > height) before.scrollTop = before.scrollHeight
  }

  const speak = () => {
    if (!visit.voiceOn) return
    if (userIsOnThePhone()) {
      silence()
      return tell('通话结束后再播放现场声音。')
    }
    // All messages are given each time, and the voice skips those it has queued. After a stop its
    // memory is empty, so switching it on reads from the first line.
    voice.enqueue(sceneOf(visit.town, visit.sceneId)?.messages ?? [])
  }

  const take = (town: CitySnapshot) => {
    visit.town = town
    draw()
    speak()
  }

  /** One at a time; the ways out of the screen stay open. */
  const act = async (work: () => Promise<CitySnapshot>) => {
    // A second action during the first is dropped, not queued.
    if (busy) return
    busy = true
    visit.status = ''
    try {
      take(await work())
    } catch (error) {
      tell((error as Error).message)
    } finally {
      busy = false
    }
  }

  // Differs from the overlay's `back`: it leads to the list even from a view that was opened
  // directly.
  const stepBack = () => (visit.view === 'archive' ? hideOverlay(id) : visit.show('archive'))

  const open: VemoCitySocial['open'] = async ({ view, sceneId = '' } = {}) => {
    notice.hide()
    visit.town = agent().getCityMap!()
    // Hidden first, so that opening again starts from a closed overlay.
    hideOverlay(id)
    showOverlay(id, {
      back() {
        const goesBack = isFurtherIn
        if (goesBack) visit.show('archive')
        return goesBack
      },
      hidden: silence,
      isPlace: true,
      ofRole: true,
    })
    visit.show(view ?? (sceneId ? 'scene' : 'archive'), sceneId)
    // `show` has just set this for a scene or the settings. Opened directly, they were not reached
    // from the list, so `back` must not lead there.
    isFurtherIn = false
    try {
      // The known town is on view already; this brings the newer one, and a failure leaves the old
      // in place with a status.
      take(await agent().refreshCityMap!())
    } catch (error) {
      tell((error as Error).message)
    }
  }

  const notice = createSceneNotice((sceneId) => void open({ sceneId }))

  /** A role has said something; whoever does not look at that scene hears of it once. */
  const lineSpoken = (sceneId: string) => {
    const town = agent().getCityMap!()
    const scene = sceneOf(town, sceneId)
    const line = scene?.messages[scene.messages.length - 1]
    // Also covers a scene that is not in the town, so `scene` is certain below.
    if (!line) return
    if (isOpen() && visit.view === 'scene' && visit.sceneId === sceneId) return take(town)
    if (seen.has(sceneId) || isPlaceOnMap(scene!.placeId)) return
    seen.add(sceneId)
    notice.show(town, scene!, line)
  }

  // During an action the event is passed over, as the answer of the action brings the town.
  phone().events.on('vemo-city-changed', () => isOpen() && !busy && take(agent().getCityMap!()))
  phone().events.on('morvik-profile-changed', notice.hide)
  document.addEventListener('visibilitychange', () => {
    if (!document.hidden) return
    silence()
    notice.hide()
  })
  // What is typed into stays in sight when the keyboard takes its room.
  window.addEventListener('resize', () => {
    if (document.activeElement) keepInSight(document.activeElement)
  })
  // When a call begins, `speak` switches the voice off and says why. It does not come back by
  // itself after the call.
  onTalkChanged(() => {
    if (visit.voiceOn) speak()
  })

  return { open, close: () => hideOverlay(id), lineSpoken }
}
