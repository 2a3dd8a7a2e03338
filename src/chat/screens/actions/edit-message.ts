import { selectElement } from '#src/ui/elements'
import { hideOverlay, showOverlay } from '#src/ui/overlays/overlays'
import { replyInFlight } from '../chat-state'
import { editAndResend } from './reply-versions'

let edited = { id: '', text: '' }
/** An edit is stored only with its reply. When none came, the new words wait here for another try. */
let unsent: { id: string; content: string } | undefined

const field = (): HTMLTextAreaElement => selectElement<HTMLTextAreaElement>('#edit-message-input')!

export const openEditOverlay = (id: string, text: string): void => {
  edited = { id, text }
  const words = unsent?.id === id ? unsent.content : text
  unsent = undefined
  field().value = words
  showOverlay('ov-edit-message')
  requestAnimationFrame(() => {
    field().focus()
    field().setSelectionRange(words.length, words.length)
  })
}

/** While a reply is on its way the text stays where it was typed. */
const save = async (): Promise<void> => {
  if (replyInFlight()) return
  const { id, text } = edited
  const content = field().value.trim()
  hideOverlay('ov-edit-message')
  if (!id || !content || content === text.trim()) return
  if (!(await editAndResend(id, content))) unsent = { id, content }
}

export const startEditMessage = (): void => selectElement('#edit-message-save')!.addEventListener('click', save)
