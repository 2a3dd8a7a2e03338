import { html, nothing } from 'lit-html'
import type { Dialogs } from '#src/platform/phone'
import { isInField, whenWritingRests } from '../controls/writing'
import { showPassingOverlay } from './passing-overlay'

let asked = 0

const HASTY_MS = 700

/** Whoever was writing still taps where the keyboard was, or puts it away, and would answer what they have not read. */
let hastyUntil = 0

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
    if (byItself && isInField()) hastyUntil = performance.now() + HASTY_MS
    const isHasty = () => !!byItself && performance.now() < hastyUntil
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
        @click=${{ capture: true, handleEvent: (tap: Event) => isHasty() && tap.stopPropagation() }}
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
    const close = showPassingOverlay(dialog, () => resolve(answer), isHasty)
  })

const confirm = async (text: string, byItself?: boolean): Promise<boolean> =>
  (await ask({ ...split(text), yes: '确定', no: '取消', byItself })) === true

/** For questions that come as one text. */
export const dialogs: Dialogs = {
  confirm: (text) => confirm(text),
  alert: async (text) => {
    await ask({ ...split(text), yes: '知道了' })
  },
}

/** A role may ask at any moment, and does not break into a sentence. */
export const dialogsOfRoles: Dialogs = {
  ...dialogs,
  async confirm(text, signal) {
    await whenWritingRests()
    return !signal?.aborted && confirm(text, true)
  },
}

const split = (text: string): Pick<Question, 'title' | 'note'> => {
  const [title = '', ...rest] = text.trim().split('\n')
  return { title, note: rest.join('\n').trim() }
}
