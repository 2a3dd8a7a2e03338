import type { ChatMessage } from '#src/agent/types'
import { agent } from '#src/ui/agent'
import { callLocalApi } from '#src/ui/local-api'
import { keepDraftPictures, readDraftPictures } from '#src/ui/stored/draft-pictures'
import { draftPlace } from '#src/ui/stored/drafts'
import { unsentIn } from '#src/ui/stored/unsent'
import { inputElement, writeInput } from './input'
import { hasPendingImage, showPendingImage } from './pending-image'

/** Whose words stand in the box. Another role may be the active one a moment earlier. */
let owner = ''
/** Roles whose words were compared with what is stored; from then on this page knows better. */
const compared = new Set<string>()

const unsentOf = (roleId: string) => unsentIn(draftPlace(roleId, 'chat'))

export const keepWords = (): void => unsentOf(owner).keepWords(inputElement().value)

/** With an empty text the picture is taken away. */
export const choosePicture = (image: string): void => {
  showPendingImage(image)
  keepDraftPictures(owner, image ? [image] : [])
}

/** Of the active role. A chat's `updatedAt` does not tell of messages that nobody has answered. */
const allMessages = async (): Promise<ChatMessage[]> => {
  const conversations = await callLocalApi('/conversations')
  return conversations.flatMap(({ id }) => agent().readConversation(id).messages)
}

const showPicture = async (roleId: string): Promise<void> => {
  if (unsentOf(roleId).isSending()) return
  const [picture] = await readDraftPictures(roleId)
  if (picture && roleId === owner && !hasPendingImage()) showPendingImage(picture)
}

/** A message that was not stored returns to the box, and none that was stays there. */
const takeBackUnstored = async (roleId: string): Promise<void> => {
  const unsent = unsentOf(roleId)
  if (!unsent.isEmpty()) {
    const stored = await allMessages().catch(() => [])
    if (roleId !== owner) return
    if (!unsent.takeBack(stored)) keepDraftPictures(roleId, [])
    if (inputElement().value !== unsent.words()) writeInput(unsent.words())
  }
  compared.add(roleId)
  await showPicture(roleId)
}

export interface Sending {
  stored(): void
  /** Nothing more will come of it, whether it was stored or not. */
  ended(): void
}

/** The message leaves the box. */
export const beginSending = (text: string): Sending => {
  const roleId = owner
  const endSending = unsentOf(roleId).beginSending(text)
  let isStored = false
  writeInput('')
  return {
    stored() {
      isStored = true
      endSending()
      // The next picture may have been chosen already.
      if (roleId !== owner || !hasPendingImage()) keepDraftPictures(roleId, [])
    },
    ended() {
      if (isStored) return
      // Whoever has gone to another role finds it on returning.
      if (roleId === owner) void takeBackUnstored(roleId)
      else compared.delete(roleId)
    },
  }
}

/** The role's own words and picture take the place of another's. */
export const fillBox = (roleId: string): void => {
  owner = roleId
  writeInput(unsentOf(roleId).words())
  showPendingImage('')
  void (compared.has(roleId) ? showPicture(roleId) : takeBackUnstored(roleId))
}

/** The chat is gone, and what was meant for it. */
export const emptyBox = (): void => {
  writeInput('')
  choosePicture('')
  draftPlace(owner, 'edit').drop()
}
