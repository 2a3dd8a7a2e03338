import { html, render } from 'lit-html'
import { icon } from './icons/icon'
import type { IconName } from './icons/names'
import { hideOverlay, showOverlay } from './overlays'

export interface SheetAction {
  icon: IconName
  /** What follows in brackets is set smaller, on a line of its own. */
  label: string
  danger?: boolean
  run(): unknown
}

let shown = 0

/** A choice of a few things to do with one thing; beside them is the way back. */
export const chooseAction = (title: string, actions: SheetAction[]): void => {
  const host = document.createElement('div')
  // The one before may still be on its way out.
  const id = `ov-action-sheet-${++shown}`
  const close = () => {
    hideOverlay(id)
    setTimeout(() => host.remove(), 400)
  }
  const row = (action: SheetAction) => {
    const [what, more] = action.label.split(/(?=（)/)
    const choose = () => {
      close()
      action.run()
    }
    return html`
      <button class="row ${action.danger ? 'danger' : ''}" @click=${choose}>
        ${icon(action.icon)}<span class="text"><span>${what}</span><span class="note">${more}</span></span>
      </button>
    `
  }
  render(
    html`
      <div class="sheet" id=${id} role="dialog" aria-modal="true" aria-label=${title}>
        <div class="panel action-sheet">
          <p class="title">${title}</p>
          ${actions.map(row)}
          <button class="button wide quiet" data-close @click=${close}>取消</button>
        </div>
      </div>
    `,
    host,
  )
  document.body.append(host)
  void host.offsetHeight // laid out once, so that it moves in
  showOverlay(id)
}
