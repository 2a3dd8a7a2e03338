import { recordOf, textOf } from '#src/runtime/basics/value-rules'
import { agent } from '#src/ui/agent'
import { selectElement } from '#src/ui/elements'
import { hideOverlay, showOverlay } from '#src/ui/overlays/overlays'
import { showToast } from '#src/ui/overlays/toast'
import { draftPlace } from '#src/ui/stored/drafts'
import { replyInFlight } from '../chat-state'
import { goOnTyping } from '../composer/input'
import { editAndResend } from './reply-versions'

let edited = { id: '', text: '', roleId: '' }
/** An edit is stored only with its reply. Until one has come, the new words wait here for another try. */
const placeOf = (roleId: string) => draftPlace(roleId, 'edit')

const field = (): HTMLTextAreaElement => selectElement<HTMLTextAreaElement>('#edit-message-input')!

const keep = (): void => placeOf(edited.roleId).keep({ id: edited.id, before: edited.text, content: field().value })

/** Another message may have been taken up meanwhile. */
const drop = ({ id, roleId }: typeof edited): void => {
  if (recordOf(placeOf(roleId).read()).id === id) placeOf(roleId).drop()
}

export const openEditOverlay = (id: string, text: string): void => {
  edited = { id, text, roleId: agent().getSettings().activeProfileId }
  const waiting = recordOf(placeOf(edited.roleId).read())
  // Another text may have been stored before the page ended.
  const words = waiting.id === id && waiting.before === text ? textOf(waiting.content) : text
  field().value = words
  showOverlay('ov-edit-message')
  requestAnimationFrame(() => {
    field().focus()
    field().setSelectionRange(words.length, words.length)
  })
}

/** While a reply is on its way the text stays where it was typed. */
const save = async (): Promise<void> => {
  if (replyInFlight()) return showToast('TA 还在回话，等这句说完再保存')
  const mine = edited
  const { id, text } = mine
  const content = field().value.trim()
  hideOverlay('ov-edit-message')
  goOnTyping()
  if (!id || !content || content === text.trim() || (await editAndResend(id, content))) drop(mine)
}

export const startEditMessage = (): void => {
  selectElement('#edit-message-save')!.addEventListener('click', save)
  // A tap beside the sheet and the way back press it by script. Then the new words wait.
  selectElement('#ov-edit-message [data-close]')!.addEventListener(
    'click',
    ({ isTrusted }) => isTrusted && drop(edited),
  )
  field().addEventListener('input', keep)
}
