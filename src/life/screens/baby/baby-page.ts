import { html, nothing, render, type TemplateResult } from 'lit-html'
import { messageOf, textOf } from '#src/runtime/basics/value-rules'
import { agent, findRole } from '#src/ui/agent'
import { selectElement } from '#src/ui/elements'
import { icon } from '#src/ui/icons/icon'
import { addMarkup } from '#src/ui/late-screen'
import { isOverlayShown, showOverlay } from '#src/ui/overlays/overlays'
import { homeAvatarHtml } from '#src/ui/pictures/avatar'
import { formatDateTime } from '#src/ui/text/dates'
import { babyAgeDays } from '../../nursery/growth-rules'
import type { Baby, BabyEvent } from '../../types'
import markup from './baby-page.html?raw'
import { BABY_CARE_WORDS, BABY_STAGE_WORDS, babyAgeText, babyEventLabel } from './baby-words'
import { BABY_ORIGIN_WORDS, chooseCoParent, newBirthChoice, originsHtml, welcomeBaby } from './birth-choice'
import { needsHtml } from './needs'
import { babyCell, cellStyle } from './sprites'
import './baby-page.css'

const PAGE = 'baby-page'

const babyHtml = (baby: Baby) => {
  const { sheet, ...cell } = babyCell({ stage: baby.stage, outfit: 'bunny' }, 0)
  const coParent = findRole(baby.coParentCharacterId)?.character.name.trim() || 'TA'
  const age = babyAgeText(babyAgeDays(baby, Date.now()))
  return html`
    <section class="baby-head">
      <span class="baby-sprite ${sheet}" role="img" aria-label="👶" style=${cellStyle(cell)}></span>
      <div>
        <h2 class="say">${baby.name}</h2>
        <p class="note">${baby.temperamentTraits.join(' · ')}</p>
      </div>
    </section>
    <p class="baby-chips">
      <span class="chip">${BABY_STAGE_WORDS[baby.stage]} · ${age}</span>
      <span class="chip">${BABY_ORIGIN_WORDS[baby.origin]}</span>
      <span class="chip"><span class="cut">和 ${coParent} 一起照顾</span></span>
      ${baby.wellbeing.healthState === 'unwell' ? html`<span class="chip baby-unwell">有点不舒服，多抱抱</span>` : nothing}
      <span class="chip">今天心情：${baby.wellbeing.moodState}</span>
    </p>
  `
}

const eventHtml = (event: BabyEvent) => html`
  <div class="baby-entry">
    <p>${babyEventLabel(event)}</p>
    ${event.payload.note ? html`<p class="voice">${textOf(event.payload.note)}</p>` : nothing}
    <p class="small figures">${formatDateTime(event.occurredAt)}</p>
  </div>
`

/** The baby in a browser: no room to walk into, but all that matters. */
export const createBabyPage = () => {
  addMarkup(markup)
  const body = selectElement(`#${PAGE} .baby-page`)!
  let choice = newBirthChoice()
  /** Stands under the buttons until the next tap. */
  let told = ''
  let busy = false

  const toldHtml = () => html`<p class="told" role="status">${told}</p>`

  /** What the tap has changed shows; a failure is told where the tap was. */
  const act = async (draw: () => void, work: () => Promise<unknown>) => {
    if (busy) return
    busy = true
    told = ''
    draw()
    let failure = ''
    try {
      await work()
    } catch (error) {
      failure = messageOf(error) || '没有成功，再试一次'
    }
    busy = false
    told = failure
    if (failure) draw()
    else await show()
  }

  const renderBabyCreateForm = (): TemplateResult => {
    const { profiles } = agent().getSettings()
    const draw = () => render(renderBabyCreateForm(), body)
    const parentHtml = ({ id, character }: (typeof profiles)[number]) => {
      const name = character.name.trim() || '未命名'
      const chosen = id === choice.coParentCharacterId
      const choose = () => {
        chooseCoParent(choice, id)
        draw()
      }
      return html`
        <button class="row" type="button" aria-pressed=${chosen} @click=${choose}>
          ${homeAvatarHtml(character.avatar, name)}
          <span class="text"><span class="cut">${name}</span><span class="small">选 TA 当共同养育的人</span></span>
          ${chosen ? html`<span class="sign">✓${icon('check')}</span>` : nothing}
        </button>
      `
    }
    const welcome = (event: Event) => {
      event.preventDefault()
      void act(draw, async () => {
        await welcomeBaby(choice, event.target as HTMLFormElement)
        choice = newBirthChoice()
      })
    }
    return html`
      <form @submit=${welcome}>
        <h2 class="say">迎来一个小宝宝</h2>
        <p class="note">先选一位共同养育的角色——创建后这位就是固定的 TA，换聊天角色也不会变。</p>
        <div class="group baby-parents">
          ${profiles.length ? profiles.map(parentHtml) : html`<p class="row note">还没有角色，先去创建一个角色吧。</p>`}
        </div>
        <h3 class="section">TA 是怎么来的</h3>
        ${originsHtml(choice, draw)}
        <input
          class="input"
          name="name"
          maxlength="24"
          aria-label="宝宝的名字"
          placeholder="给宝宝起个名字（不填就叫「宝宝」）"
          autocomplete="off"
        />
        <button class="button wide" ?disabled=${busy || !choice.coParentCharacterId}>迎来宝宝</button>
        ${toldHtml()}
      </form>
    `
  }

  const renderBabyOverview = (baby: Baby, events: BabyEvent[]): TemplateResult => {
    const draw = () => render(renderBabyOverview(baby, events), body)
    const care = (action: string) => act(draw, () => agent().careForBaby({ babyId: baby.id, action }))
    return html`
      ${babyHtml(baby)}
      <h3 class="section">照顾一下</h3>
      ${needsHtml(baby, BABY_CARE_WORDS, care, busy)} ${toldHtml()}
      <h3 class="section">最近的事</h3>
      ${events.length ? events.map(eventHtml) : html`<p class="note">还没有记录，喂第一顿饭吧。</p>`}
    `
  }

  const show = async () => {
    try {
      const { baby, events } = await agent().getBabyOverview()
      render(baby ? renderBabyOverview(baby, events) : renderBabyCreateForm(), body)
    } catch (error) {
      render(html`<p class="note">${messageOf(error)}</p>`, body)
    }
  }

  return {
    async open() {
      if (isOverlayShown(PAGE)) return
      told = ''
      render(html`<p class="note">正在看看宝宝……</p>`, body)
      showOverlay(PAGE, { isPlace: true })
      await agent().ready
      await show()
    },
  }
}
