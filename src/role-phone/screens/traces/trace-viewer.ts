import { html, render } from 'lit-html'
import { messageOf } from '#src/runtime/basics/value-rules'
import { agent, findRole } from '#src/ui/agent'
import { isNearEnd, selectElement, writeClass } from '#src/ui/elements'
import { icon } from '#src/ui/icons/icon'
import { addMarkup } from '#src/ui/late-screen'
import { ask } from '#src/ui/overlays/dialog'
import { hideOverlay, isOverlayShown, showOverlay } from '#src/ui/overlays/overlays'
import { phone } from '#src/ui/phone'
import { MEMOS_CHANGED } from '../../traces/heart-trace-rules'
import type { HeartTraceMemo } from '../../types'
import { listHtml, memoHtml } from './trace-pages'
import './trace-viewer.css'
import markup from './trace-viewer.html?raw'

const PAGE = 'ios-phone-memos'
const CARDS_AT_ONCE = 12

/** The memos that a role never sent: their list, and one of them on its paper. */
export const createTraceViewer = () => {
  addMarkup(markup)
  const page = selectElement(`#${PAGE}`)!
  const main = () => page.querySelector('main')!
  let owner = ''
  let memos: HeartTraceMemo[] = []
  let list = { shown: CARDS_AT_ONCE, scrollTop: 0 }
  let reading: { id: string; menu?: boolean; deleting?: boolean; failure?: string } | undefined

  const draw = () => {
    const name = findRole(owner)?.character.name || 'TA'
    const at = memos.findIndex(({ id }) => id === reading?.id)
    const memo = memos[at]
    const end = memo
      ? html`<button class="icon-button" aria-label="更多操作" aria-expanded=${!!reading?.menu} @click=${toggleMenu}>${icon('more')}</button>`
      : html`<button class="icon-button" aria-label="关闭" data-close>${icon('close')}</button>`
    render(
      html`
        <header class="trace-nav">
          <button class="icon-button" data-pm="back" aria-label=${memo ? '返回心痕列表' : '返回小手机'}
            @click=${() => stepBack() || hideOverlay(PAGE)}>${icon('back')}</button>
          <span class="trace-caps">HEART TRACES</span>
          ${end}
        </header>
        <main class="trace-main" @scroll=${scrolled} @click=${() => reading?.menu && toggleMenu()}>
          ${memo ? memoHtml(memo, at + 1, name) : listHtml({ name, memos, shown: list.shown, open: read })}
        </main>
        <div class="trace-menu" ?hidden=${!reading?.menu}>
          <button ?disabled=${reading?.deleting} @click=${remove}>删除这条心痕</button>
        </div>
        <p class="told" role="status">${reading?.failure}</p>
      `,
      page,
    )
  }

  const drawAt = (scrollTop: number) => {
    draw()
    main().scrollTop = scrollTop
    writeClass(page, 'moved', scrollTop > 0)
    // The card or the button that had the focus is gone.
    if (!page.contains(document.activeElement)) page.focus({ preventScroll: true })
  }

  const scrolled = () => {
    writeClass(page, 'moved', main().scrollTop > 0)
    if (reading || list.shown >= memos.length || !isNearEnd(main())) return
    list.shown += CARDS_AT_ONCE
    draw()
  }

  const read = (id: string) => {
    list.scrollTop = main().scrollTop
    reading = { id }
    drawAt(0)
  }

  const stepBack = (): boolean => {
    if (!reading) return false
    reading = undefined
    drawAt(list.scrollTop)
    return true
  }

  const toggleMenu = () => {
    if (reading) reading.menu = !reading.menu
    draw()
  }

  const remove = async () => {
    const memo = reading
    const question = { title: '删除这条心痕？', note: '删除后无法恢复。', yes: '删除', no: '取消', danger: true }
    if (!memo || !(await ask(question))) return
    memo.deleting = true
    draw()
    try {
      await agent().deletePhoneMemo(owner, memo.id)
    } catch (error) {
      Object.assign(memo, { deleting: false, failure: messageOf(error) })
      draw()
    }
  }

  phone().events.on(MEMOS_CHANGED, (changed) => {
    if (!isOverlayShown(PAGE) || changed.owner !== owner) return
    memos = agent().getPhoneMemos(owner)
    if (reading && !memos.some(({ id }) => id === reading?.id)) stepBack()
    else draw()
  })

  return {
    open(roleId?: string) {
      owner = roleId || agent().getSettings().activeProfileId
      memos = agent().getPhoneMemos(owner)
      list = { shown: CARDS_AT_ONCE, scrollTop: 0 }
      reading = undefined
      draw()
      showOverlay(PAGE, { isPlace: true, ofRole: 'always', back: stepBack })
      drawAt(0)
    },
  }
}
