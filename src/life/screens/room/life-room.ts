/*
 * Draws a role's room and keeps its day current. Opening waits for the agent, fixes the role for
 * the whole visit, opens the space and then brings the day up to date in the background. Each draw
 * reads the room, the clock and the timeline anew, so a saved change or nightfall shows without
 * being passed along. The visit object made here is what the sheets work with: it reads and saves
 * the room and tells whether the user is still there.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { isMinorCharacter } from '#src/relations/minors/minor-rules'
import { isBusyEntry } from '#src/town/places/life-entry-rules'
import { agent, findRole } from '#src/ui/agent'
import { writeAttribute } from '#src/ui/elements'
import { icon } from '#src/ui/icons/icon'
import { setOverlayBarInk } from '#src/ui/overlays/overlays'
import { phone } from '#src/ui/phone'
import { entryAt, lifeEntryPlace, lifeEntryTitle } from '../../pages/journal-rules'
import { zonedDateParts } from '../../zone-rules'
import { createSpace, spaceHotspots } from '../space/room-space'
import { roomStyleOf } from './room-styles'
import type { RoomVisit } from './room-visit'
import { goToLifeSettings, showRoomNotes, showRoomSettings, touchRoomObject } from './sheets'
import './life-room.css'

const isNight = (): boolean => {
  const { hour } = zonedDateParts(Date.now(), agent().getWorldSettings().timezone)
  // Night runs from 20:00 up to but not including 6:00 in the world's timezone, not the device's:
  // 19:59 and 6:00 are day, 20:00 and 5:59 are night.
  return hour >= 20 || hour < 6
}

const captionHtml = (visit: RoomVisit) => {
  const today = agent().getWorldTimeline({ characterId: visit.roleId })
  const now = entryAt(today, Date.now())
  // An outing is asked for only during an entry that does not count as busy, so a busy entry keeps
  // its own title. The method may be absent, and then the entry is shown as well.
  const outing = now && !isBusyEntry(now) && agent().getCityOuting?.(visit.roleId)
  if (outing) return html`${outing}`
  if (now) {
    const place = lifeEntryPlace(now)
    const from = now.source === 'existing_calendar' ? '日历上：' : ''
    return html`${from}${lifeEntryTitle(now, true)}${place ? html`<small> · ${place}</small>` : nothing}`
  }
  // Tells a day with entries but a gap right now from a day with no entries or no timeline at all.
  if (agent().getWorldSettings().enabled) return today?.entries.length ? '这会儿没有安排' : '今天还没有可显示的日程'
  // goToLifeSettings is called during the draw but only returns the click handler; nothing is left
  // until the click.
  return html`<button class="is-way" @click=${goToLifeSettings(visit)}>开启角色生活，让房间连上他的日常${icon('next')}</button>`
}

const sceneHtml = (visit: RoomVisit, status: TemplateResult) => {
  const { host } = visit.space
  const { style, photo, title } = visit.room()
  const { name, picture, hotspots } = roomStyleOf(style)
  const hints = host.getAttribute('data-hints') === 'true'
  const toggleHints = () => {
    writeAttribute(host, 'data-hints', String(!hints))
    visit.space.draw()
  }
  // Asked once per draw, so the attribute and the bar's ink cannot disagree when the hour turns in
  // between.
  const night = isNight()
  writeAttribute(host, 'data-life-style', style)
  writeAttribute(host, 'data-night', String(night))
  setOverlayBarInk(host, night ? 'light' : 'dark')
  // Gives back a handler, so the footer buttons take the same way as the hotspots: 今日行程 opens what
  // the clock in the room opens.
  const touch = (object: Parameters<typeof touchRoomObject>[1]) => () => touchRoomObject(visit, object)
  return html`
    <header class="is-top">
      <button class="icon-button" data-space-close aria-label="返回">${icon('back')}</button>
      <button class="icon-button" aria-label="显示可点击物件" aria-pressed=${hints} @click=${toggleHints}>${icon('ask')}</button>
      <button class="icon-button" aria-label="布置房间" @click=${() => showRoomSettings(visit)}>${icon('more')}</button>
    </header>
    <div class="is-scene">
      <img class="is-picture" src=${picture} alt=${visit.inItsWords(`${name}双人卧室`)} />
      <div class="is-night"></div>
      ${photo ? html`<img class="is-photo" src=${photo} alt="房间照片" />` : nothing}
      ${spaceHotspots(
        hotspots.map(([object, label, ...place]) => [object, visit.inItsWords(label), ...place] as const),
        (object) => touchRoomObject(visit, object),
      )}
    </div>
    <footer class="is-bottom">
      <div class="is-caption">
        ${title ? html`<p class="small">${title}</p>` : nothing}
        <p class="say">${captionHtml(visit)}</p>
      </div>
      <div class="actions">
        <button class="button" @click=${touch('schedule')}>今日行程</button>
        <button class="button quiet" @click=${() => showRoomNotes(visit)}>最近的小事</button>
        <button class="button quiet" @click=${touch('window')}>去小城</button>
      </div>
      ${status}
    </footer>
  `
}

export const createLifeRoom = (id: string) => {
  const space = createSpace(id, '角色的房间')
  // Both listeners belong to the screen and are set once here, not at each opening.
  phone().events.on('vemo-android-life-changed', space.draw)
  // The app may have lain in the background until the evening.
  document.addEventListener('visibilitychange', space.draw)

  /** The day up to now; what is typed meanwhile stays. */
  const bringDayUpToDate = async ({ isCurrent }: RoomVisit) => {
    if (!agent().getWorldSettings().enabled) return
    // Storing years of chats takes its time; what is new shows before.
    const applied = () => void (isCurrent() && space.draw())
    try {
      // The callback may come after the user has left, hence its own check before drawing.
      await agent().runWorldSchedule({ forceToday: true, notify: false, applied })
    } catch (error) {
      if (isCurrent()) space.error(error)
    }
  }

  return {
    async open() {
      await agent().ready
      // Reads and saves stay with this role even when another becomes active later.
      const roleId = agent().getSettings().activeProfileId
      const character = findRole(roleId)?.character
      const visit: RoomVisit = {
        space,
        roleId,
        name: character?.name.trim() || 'TA',
        // For a minor 双人床 becomes 床, and 冷淡极简双人卧室 becomes 冷淡极简卧室. Only the first 双人 in the words
        // is taken out.
        inItsWords: (words) => (isMinorCharacter(character) ? words.replace('双人', '') : words),
        // The arrow is needed: isOpen gets its value further down, and naming it directly here
        // would throw.
        isCurrent: () => isOpen(),
        isOfActiveRole: () => agent().getSettings().activeProfileId === roleId,
        room: () => agent().getLifeRoom!(roleId),
        save: (patch, then = space.closeSheet) =>
          space.whileBusy(async () => {
            await agent().saveLifeRoom!(roleId, patch)
            // The save itself is already done by now. What follows is only about the screen:
            // nothing if the user left, the follow-up if the role is still active, and otherwise
            // the room closes, as it belongs to a role no longer active.
            if (!isOpen()) return
            if (visit.isOfActiveRole()) then()
            else space.close()
          }),
      }
      const isOpen = space.open((status) => sceneHtml(visit, status))
      // Not awaited, so opening does not wait for the day's work. The function catches its own
      // errors.
      void bringDayUpToDate(visit)
    },
    close: space.close,
  }
}
