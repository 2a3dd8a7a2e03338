import { html, nothing } from 'lit-html'
import { writeAttribute, writeClass } from '#src/ui/elements'
import { icon } from '#src/ui/icons/icon'

interface Fold {
  /** The classes of the button and of what it folds; the second holds the first. */
  button: string
  part: string
  /** What the button says while the part is closed, and while it is open. */
  labels: [closed: string, open: string]
  open?: boolean
  /** For those who hear the page, where the labels do not say enough. */
  name?: string
}

/** Opens and closes a part of a message; the part has the class "open" or "collapsed". */
export const foldButton = ({ button, part, labels, open = false, name }: Fold) => {
  const fold = ({ currentTarget }: Event) => {
    const pressed = currentTarget as HTMLElement
    const opens = pressed.getAttribute('aria-expanded') !== 'true'
    const folded = pressed.closest(`.${part}`)!
    writeClass(folded, 'open', opens)
    writeClass(folded, 'collapsed', !opens)
    writeAttribute(pressed, 'aria-expanded', String(opens))
    pressed.firstElementChild!.textContent = labels[opens ? 1 : 0]
  }
  return html`<button class="fold small ${button}" aria-label=${name ?? nothing} aria-expanded=${String(open)} @click=${fold}><span>${labels[open ? 1 : 0]}</span>${icon('down')}</button>`
}
