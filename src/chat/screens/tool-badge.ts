import type { AppEvents } from '#src/runtime/events/types'
import { writeClass } from '#src/ui/elements'
import { phone } from '#src/ui/phone'
import { replyIn, shownReply } from './chat-state'
import { contentOf } from './messages/message-row'

/** Says in the reply that is being written which tool the role is using. */
const showBadge =
  (text: (tool: string) => string, done: boolean) =>
  ({ title, name, elsewhere, conversationId }: AppEvents['morvik-tool-start']) => {
    // Whoever sends these events from outside may leave the detail out.
    const reply = conversationId ? replyIn(conversationId) : shownReply()
    if (!reply || elsewhere) return
    // What has been done is not done again.
    reply.givesWay = false
    const { bubble } = reply
    if (!bubble) return
    const content = contentOf(bubble)
    let badge = content.querySelector<HTMLElement>('.tool-badge')
    if (!badge) {
      if (done) return
      badge = document.createElement('p')
      badge.className = 'tool-badge'
      content.prepend(badge)
    }
    badge.textContent = text(title || name || '工具')
    writeClass(badge, 'done', done)
  }

export const startToolBadge = (): void => {
  phone().events.on(
    'morvik-tool-start',
    showBadge((tool) => `使用「${tool}」中…`, false),
  )
  phone().events.on(
    'morvik-tool-end',
    showBadge((tool) => `已使用「${tool}」`, true),
  )
}
