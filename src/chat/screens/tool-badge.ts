import { writeClass } from '#src/ui/elements'
import { chatState } from './chat-state'
import { contentOf } from './messages/message-row'

interface ToolUse {
  title?: string
  name?: string
  /** Outside the user's own chat: in a group, say, while a reply is written here. */
  elsewhere?: boolean
}

/** Says in the reply that is being written which tool the role is using. */
const showBadge = (text: (tool: string) => string, done: boolean) => (event: Event) => {
  const bubble = chatState.reply?.bubble
  const { title, name, elsewhere } = (event as CustomEvent<ToolUse>).detail ?? {}
  if (!bubble || elsewhere) return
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
  window.addEventListener(
    'morvik-tool-start',
    showBadge((tool) => `使用「${tool}」中…`, false),
  )
  window.addEventListener(
    'morvik-tool-end',
    showBadge((tool) => `已使用「${tool}」`, true),
  )
}
