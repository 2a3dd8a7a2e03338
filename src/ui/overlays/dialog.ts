import { html, nothing } from 'lit-html'
import { isWriting } from '../web-view/app-height'
import { showPassingOverlay } from './passing-overlay'

let asked = 0

const HASTY_MS = 700

/** Whoever was writing still taps where the keyboard was, and would answer what they have not read. */
const holdBackHaste = () => {
  const until = isWriting() ? Date.now() + HASTY_MS : 0
  return { capture: true, handleEvent: (tap: Event) => Date.now() < until && tap.stopPropagation() }
}

export interface Question {
  title: string
  note?: string
  yes?: string
  /** Without a second way out the dialog only tells something. */
  no?: string
  /** What cannot be undone is asked in another colour. */
  danger?: boolean
  /** Nobody has pressed anything for it. */
  byItself?: boolean
}

/** Asks in the app's own dialog. Undefined when it is closed without an answer, which mostly means no. */
export const ask = ({ title, note, yes = '好', no, danger, byItself }: Question): Promise<boolean | undefined> =>
  new Promise((resolve) => {
    let answer: boolean | undefined
    const reply = (given: boolean) => () => {
      answer = given
      close()
    }
    // The dialog before may still be on its way out.
    const noteId = `dialog-note-${++asked}`
    const dialog = html`
      <div
        class="dialog"
        role="alertdialog"
        aria-modal="true"
        aria-label=${title}
        aria-describedby=${note ? noteId : nothing}
        @click=${byItself ? holdBackHaste() : nothing}
      >
        <div class="panel">
          <p class="title">${title}</p>
          ${note ? html`<p class="note" id=${noteId}>${note}</p>` : nothing}
          <div class="actions">
            ${no ? html`<button class="button quiet" @click=${reply(false)}>${no}</button>` : nothing}
            <button class="button ${danger ? 'danger' : ''}" ?data-close=${!no} @click=${reply(true)}>${yes}</button>
          </div>
        </div>
      </div>
    `
    const close = showPassingOverlay(dialog, () => resolve(answer))
  })

/** Questions of the runtime come as one text. */
export const dialogs = {
  confirm: async (text: string): Promise<boolean> =>
    (await ask({ ...split(text), yes: '确定', no: '取消', byItself: true })) === true,
  alert: async (text: string): Promise<void> => {
    await ask({ ...split(text), yes: '知道了' })
  },
}

const split = (text: string): Pick<Question, 'title' | 'note'> => {
  const [title = '', ...rest] = text.trim().split('\n')
  return { title, note: rest.join('\n').trim() }
}
