import { html, render } from 'lit-html'
import { hideOverlay, showOverlay } from './overlays'

export interface SheetAction {
  label: string
  danger?: boolean
  run(): unknown
}

/** A choice of a few things to do with one thing; beside them is the way back. */
export const chooseAction = (title: string, actions: SheetAction[]): void => {
  const host = document.createElement('div')
  const id = 'ov-action-sheet'
  const close = () => {
    hideOverlay(id)
    setTimeout(() => host.remove(), 400)
  }
  const choose = (action: SheetAction) => () => {
    close()
    action.run()
  }
  render(
    html`
      <div class="sheet" id=${id} role="dialog" aria-modal="true" aria-label=${title}>
        <div class="panel action-sheet">
          <p class="title">${title}</p>
          ${actions.map(
            (action) =>
              html`<button class="button wide ${action.danger ? 'danger' : 'quiet'}" @click=${choose(action)}>${action.label}</button>`,
          )}
          <button class="button wide plain" data-close @click=${close}>取消</button>
        </div>
      </div>
    `,
    host,
  )
  document.body.append(host)
  void host.offsetHeight // laid out once, so that it moves in
  showOverlay(id)
}
