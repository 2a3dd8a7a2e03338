import { selectElement } from '../../../ui/elements'
import { hideOverlay, showOverlay } from '../../../ui/overlays'
import { replyInFlight } from '../chat-state'
import { editAndResend } from './reply-versions'

let edited = { id: '', text: '' }

const field = (): HTMLTextAreaElement => selectElement<HTMLTextAreaElement>('#edit-message-input')!

export const openEditOverlay = (id: string, text: string): void => {
  edited = { id, text }
  field().value = text
  showOverlay('ov-edit-message')
  requestAnimationFrame(() => {
    field().focus()
    field().setSelectionRange(text.length, text.length)
  })
}

/** While a reply is on its way the text stays where it was typed. */
const save = (): void => {
  if (replyInFlight()) return
  const { id, text } = edited
  const content = field().value.trim()
  hideOverlay('ov-edit-message')
  if (id && content && content !== text.trim()) void editAndResend(id, content)
}

export const startEditMessage = (): void => selectElement('#edit-message-save')!.addEventListener('click', save)
