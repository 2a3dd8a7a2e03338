import { html, nothing, render } from 'lit-html'
import { keyed } from 'lit-html/directives/keyed.js'
import { agent, findRole } from '#src/ui/agent'
import { isNearEnd, selectElement, writeAttribute } from '#src/ui/elements'
import { icon } from '#src/ui/icons/icon'
import { addMarkup } from '#src/ui/late-screen'
import { hideOverlay, showOverlay } from '#src/ui/overlays/overlays'
import type { VemoImageLibrary } from '../../types'
import markup from './library.html?raw'
import { listHtml } from './list'
import { mayLeavePicture, pictureHtml } from './picture'
import { listedItems, type Visit } from './visit'
import './library.css'

const ID = 'ios-image-library'
const BATCH = 12
const PICTURES_AT_ONCE = 48

const leave = async (visit: Visit, go: () => void) => (visit.busy || (await mayLeavePicture())) && go()

const stepBack = (visit: Visit) =>
  leave(visit, () => (visit.selectedId && !visit.busy ? visit.show('') : visit.close()))

const frameHtml = (visit: Visit) => {
  const item = visit.items.find(({ id }) => id === visit.selectedId)
  const name = findRole(visit.roleId)?.character.name.trim() || 'TA'
  return html`
    <header class="bar">
      <button class="icon-button" data-lib="back" aria-label="返回" ?disabled=${visit.busy} @click=${() => stepBack(visit)}>${icon('back')}</button>
      <div class="text">
        <p class="small">IMAGES WE KEEP</p>
        <h1 class="cut">${item ? '这张图片' : `${name}的图库`}</h1>
      </div>
      <button class="icon-button" aria-label="关闭" ?disabled=${visit.busy} @click=${() => leave(visit, visit.close)}>${icon('close')}</button>
    </header>
    <fieldset class="lib-main" ?disabled=${visit.busy}>
      ${item ? keyed(item.id, pictureHtml(visit, item)) : listHtml(visit, name)}
    </fieldset>
    <p class="lib-status" role="status">${visit.status ? html`<span>${visit.status}</span>` : nothing}</p>
  `
}

/** A few at a time, so that the first pictures do not wait for the last. */
const findAddresses = async (visit: Visit): Promise<void> => {
  const { items, addresses, selectedId, drawn } = visit
  const inSight = selectedId ? items.filter(({ id }) => id === selectedId) : listedItems(visit).slice(0, drawn)
  const images = inSight.map(({ image }) => image).filter((image) => !addresses.has(image))
  for (let at = 0; at < images.length && visit.isOpen() && visit.items === items; at += BATCH) {
    const find = async (image: string) => addresses.set(image, await agent().resolveChatImageUrl(image))
    await Promise.all(images.slice(at, at + BATCH).map(find))
    visit.paint()
  }
}

export const createLibrary = (): VemoImageLibrary['open'] => {
  addMarkup(markup)
  const root = selectElement(`#${ID}`)!
  let shown: Visit | undefined

  const newVisit = (roleId: string, pick: Visit['pick']): Visit => {
    let listScroll = 0
    const visit: Visit = {
      roleId,
      pick,
      items: [],
      filter: 'all',
      drawn: PICTURES_AT_ONCE,
      selectedId: '',
      status: '',
      busy: false,
      addresses: new Map(),
      isOpen: () => shown === visit,
      close: () => void (visit.isOpen() && hideOverlay(ID)),
      paint() {
        if (!visit.isOpen()) return
        writeAttribute(root, 'aria-busy', String(visit.busy))
        render(keyed(visit, frameHtml(visit)), root)
      },
      show(selectedId, status = '') {
        if (!visit.isOpen()) return
        if (!visit.selectedId) listScroll = root.scrollTop
        Object.assign(visit, { items: agent().getImageLibrary(roleId), selectedId, status, options: undefined })
        visit.paint()
        root.scrollTop = selectedId ? 0 : listScroll
        if (!root.contains(document.activeElement)) root.focus({ preventScroll: true })
        void findAddresses(visit)
      },
    }
    return visit
  }

  root.addEventListener('scroll', () => {
    if (!shown || shown.selectedId || !isNearEnd(root, 2)) return
    if (shown.drawn >= listedItems(shown).length) return
    shown.drawn += PICTURES_AT_ONCE
    shown.paint()
    void findAddresses(shown)
  })

  return async ({ characterId, pick } = {}) => {
    await agent().ready
    // It comes to the top, wherever it lay.
    hideOverlay(ID)
    const visit = newVisit(characterId || agent().getSettings().activeProfileId, pick)
    shown = visit
    visit.show('')
    showOverlay(ID, {
      back() {
        stepBack(visit)
        return true
      },
      hidden() {
        shown = undefined
      },
      isPlace: true,
      ofRole: true,
    })
  }
}
