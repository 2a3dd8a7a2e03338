import { agent } from '#src/ui/agent'
import { selectElement, writeAttribute, writeText } from '#src/ui/elements'
import { phone } from '#src/ui/phone'
import { chatState } from '../../chat-state'

const notice = (): HTMLElement => selectElement('#android-context-notice')!

const tell = (text: string): void => {
  writeText('android-context-text', text)
  writeAttribute(notice(), 'hidden', text ? null : '')
}

/** Why the older messages of the open chat could not be summed up. */
const showContextNotice = (): void => tell(agent().getAndroidContextNotice(chatState.openConversationId ?? ''))

export const hideContextNotice = (): void => tell('')

/** A later summary that succeeded takes the notice away. */
export const refreshContextNotice = (): void => {
  if (!notice().hidden) showContextNotice()
}

export const startContextNotice = (): void => {
  selectElement('#android-context-close')!.addEventListener('click', hideContextNotice)
  phone().events.on('vemo-android-context', ({ conversationId }) => {
    if (conversationId === chatState.openConversationId) showContextNotice()
  })
}
