import { html } from 'lit-html'
import { icon } from '../icons/icon'
import type { IconName } from '../icons/names'
import { showPassingOverlay } from './passing-overlay'

export interface SheetAction {
  icon: IconName
  /** What follows in brackets is set smaller, on a line of its own. */
  label: string
  danger?: boolean
  run(): unknown
}

/** A choice of a few things to do with one thing; beside them is the way back. */
export const chooseAction = (title: string, actions: SheetAction[]): void => {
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
  const close = showPassingOverlay(html`
    <div class="sheet" role="dialog" aria-modal="true" aria-label=${title}>
      <div class="panel action-sheet">
        <p class="title">${title}</p>
        ${actions.map(row)}
        <button class="button wide quiet" data-close>取消</button>
      </div>
    </div>
  `)
}
