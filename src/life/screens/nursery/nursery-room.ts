/*
 * Draws the nursery screen and decides what it shows: a quiet waiting room, the form that brings a
 * baby into the home, or the room with the baby in it. Opening waits for the agent, opens the
 * space and then loads the visit, and the render function reads the result on each draw. Once a
 * baby is born, the form calls the same loading step again, which swaps the form for the room. The
 * buttons and hotspots hand the visit on to the sheets, and its answer comes back as a pose, a toy
 * and a line of words.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { keyed } from 'lit-html/directives/keyed.js'
import { agent } from '#src/ui/agent'
import { writeAttribute } from '#src/ui/elements'
import { icon } from '#src/ui/icons/icon'
import { setOverlayBarInk } from '#src/ui/overlays/overlays'
import { newBirthChoice } from '../baby/birth-choice'
import { babyCell, cellStyle } from '../baby/sprites'
import { createSpace, spaceHotspots } from '../space/room-space'
import { renderNurseryCreateForm } from './birth-form'
import { type NurseryVisit, visitNursery } from './nursery-visit'
import { babyMoodLine, NURSERY_HOTSPOTS, NURSERY_STAGE_WORDS } from './nursery-words'
import { showAlbumSheet, showCareSheet, showGrowthSheet, showWardrobeSheet, touchNurseryObject } from './sheets'
import { toyHtml } from './toys'
import './nursery.css'

const pictureHtml = html`<img class="is-picture" src="rooms/nursery.jpg" alt="奶油森林宝宝房" />`

/** The room before one sees who is in it. */
const quietRoomHtml = () => html`
  <header class="is-top">
    <button class="icon-button" data-space-close aria-label="返回">${icon('back')}</button>
  </header>
  <div class="is-scene">${pictureHtml}</div>
  <footer class="is-bottom"><span class="dots" aria-label="请稍等"><i></i><i></i><i></i></span></footer>
`

const babyHtml = (visit: NurseryVisit) => {
  // The answer is there only for a while after care; without one the baby takes pose 0 and no toy
  // is drawn.
  const { baby, nursery, answer } = visit
  const { sheet, ...cell } = babyCell(nursery, answer?.pose ?? 0)
  // A new sprite for each answer: so it bounces every time.
  const sprite = html`<span class="baby-sprite ${sheet} ${answer ? 'is-bounce' : ''}" style=${cellStyle(cell)}></span>`
  return html`
    <button class="is-baby ${sheet}" aria-label="抱抱${baby.name}" @click=${() => visit.care('hug')}>
      ${keyed(answer, sprite)}
    </button>
    ${answer?.toy ? toyHtml(answer.toy, 'is-playing') : nothing}
  `
}

const renderNursery = (visit: NurseryVisit, status: TemplateResult) => {
  const { baby, nursery, answer, space } = visit
  // The switch lives on the host element, not in a variable, so it survives redraws. A missing
  // attribute counts as off.
  const hints = space.host.getAttribute('data-hints') === 'true'
  const toggleHints = () => {
    // The handler flips the value read at this draw, so a draw must follow, or a second click
    // would write the same value again.
    writeAttribute(space.host, 'data-hints', String(!hints))
    space.draw()
  }
  writeAttribute(space.host, 'data-stage', nursery.stage)
  // The answer and the space's status share one place in the footer: while the baby answers, the
  // status is not drawn.
  return html`
    <header class="is-top">
      <button class="icon-button" data-space-close aria-label="返回">${icon('back')}</button>
      <button class="icon-button" aria-label="显示可点击物件" aria-pressed=${hints} @click=${toggleHints}>${icon('ask')}</button>
      <button class="icon-button" aria-label="宝宝衣柜" @click=${() => showWardrobeSheet(visit)}>${icon('hanger')}</button>
    </header>
    <div class="is-scene">
      ${pictureHtml}
      ${spaceHotspots(NURSERY_HOTSPOTS, (object) => touchNurseryObject(visit, object))}
      ${babyHtml(visit)}
    </div>
    <footer class="is-bottom">
      <div class="is-caption">
        <h1 class="say">${baby.name}<small> · ${NURSERY_STAGE_WORDS[nursery.stage]}</small></h1>
        <p class="is-mood">${babyMoodLine(baby)}</p>
      </div>
      <div class="actions">
        <button class="button" @click=${() => showCareSheet(visit)}>照顾</button>
        <button class="button quiet" @click=${() => showAlbumSheet(visit)}>成长册</button>
        <button class="button quiet" @click=${() => showGrowthSheet(visit)}>慢慢长大</button>
      </div>
      ${answer ? html`<p class="is-feedback" role="status">${answer.words}</p>` : status}
    </footer>
  `
}

export const createNurseryRoom = (id: string) => {
  const space = createSpace(id, '宝宝的房间')
  setOverlayBarInk(space.host, 'dark')

  return {
    async open() {
      await agent().ready
      // Made once per opening and outside the render function, so that redraws give the form the
      // same choice.
      const choice = newBirthChoice()
      // Three cases: undefined while loading, an object without a visit when the home has no baby,
      // and an object with one.
      let home: { visit?: NurseryVisit } | undefined
      // The render function names enter before it is defined. That holds because a draw with no
      // home returns before reaching it.
      const isCurrent = space.open((status) => {
        if (!home) return quietRoomHtml()
        return home.visit
          ? renderNursery(home.visit, status)
          : renderNurseryCreateForm({ space, choice, born: enter }, status)
      })
      const enter = async () => {
        home = { visit: await visitNursery(space, isCurrent) }
        space.draw()
      }
      // Only the first load is caught here. When the form calls enter, a failure goes back to the
      // form.
      try {
        await enter()
      } catch (error) {
        // Someone who has already left gets neither sheet nor error.
        if (!isCurrent()) return
        space.sheet(
          '暂时没打开宝宝房',
          html`<div class="actions"><button class="button" data-space-close>返回</button></div>`,
        )
        space.error(error)
      }
    },
    close: space.close,
  }
}
