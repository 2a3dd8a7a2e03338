import type { ChatMessage, Conversation } from '#src/agent/types'
import { agent } from '#src/ui/agent'
import { callLocalApi } from '#src/ui/local-api'
import { keepDraftPictures, readDraftPictures } from '#src/ui/stored/draft-pictures'
import { draftPlace } from '#src/ui/stored/drafts'
import { unsentIn } from '#src/ui/stored/unsent'
import { inputElement, writeInput } from './input'
import { hasPendingImage, showPendingImage } from './pending-image'

/** Whose words stand in the box. Another role may be the active one a moment earlier. */
let owner = ''
/** Roles that were here since the page began: what is on its way to them will tell how it ends. */
const seen = new Set<string>()

const unsentOf = (roleId: string) => unsentIn(draftPlace(roleId, 'chat'))

export const keepWords = (): void => unsentOf(owner).keepWords(inputElement().value)

/** With an empty text the picture is taken away. */
export const choosePicture = (image: string): void => {
  showPendingImage(image)
  keepDraftPictures(owner, image ? [image] : [])
}

/** The message leaves the box. Answers what there is to do as soon as it is stored. */
export const beginSending = (text: string): (() => void) => {
  const roleId = owner
  const endSending = unsentOf(roleId).beginSending(text)
  writeInput('')
  return () => {
    endSending()
    // The next picture may have been chosen already.
    if (roleId !== owner || !hasPendingImage()) keepDraftPictures(roleId, [])
  }
}

/** Of the active role. */
const storedMessages = async (): Promise<ChatMessage[]> => {
  const conversations = await callLocalApi<Conversation[]>('/conversations')
  return conversations.flatMap(({ id }) => agent().readConversation(id).messages)
}

const showPicture = async (roleId: string): Promise<void> => {
  if (unsentOf(roleId).isSending()) return
  const [picture] = await readDraftPictures(roleId)
  if (picture && roleId === owner && !hasPendingImage()) showPendingImage(picture)
}

/** A message that was not stored returns to the box. */
export const takeBackUnstored = async (): Promise<void> => {
  const roleId = owner
  const unsent = unsentOf(roleId)
  if (unsent.isSending()) {
    const stored = await storedMessages().catch(() => [])
    if (roleId !== owner) return
    if (unsent.takeBack(stored)) writeInput(unsent.words())
    else keepDraftPictures(roleId, [])
  }
  await showPicture(roleId)
}

/** The role's own words and picture take the place of another's. */
export const fillBox = (roleId: string): void => {
  owner = roleId
  writeInput(unsentOf(roleId).words())
  showPendingImage('')
  void (seen.has(roleId) ? showPicture(roleId) : takeBackUnstored())
  seen.add(roleId)
}

/** The chat is gone, and what was meant for it. */
export const emptyBox = (): void => {
  writeInput('')
  choosePicture('')
  draftPlace(owner, 'edit').drop()
}
