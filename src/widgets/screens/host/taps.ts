import { attempt } from '#src/ui/attempt'
import { homeCells } from '#src/ui/feature-screens'
import { pages } from '#src/ui/pages'
import type { WidgetKind } from '../../types'
import { isWidgetKind } from '../../widget-rules'

const CELLS: Partial<Record<WidgetKind, string>> = {
  mood: 'home-mood',
  diary: 'home-diary',
  calendar: 'home-calendar',
  anniversary: 'home-anniv',
  moments: 'home-moments-entry',
  gomoku: 'home-gomoku',
}

/** The whole card opens its chat; of several chats in it, each opens itself. */
const openChat = (widget: HTMLElement, action: HTMLElement | null) => {
  if (action?.dataset.act === 'all') return pages.openRecentChats()
  const { kind, id } = (action ?? widget.querySelector<HTMLElement>('[data-act="open"]'))?.dataset ?? {}
  const chat = pages.homeChats().find((one) => one.kind === kind && one.id === id)
  return chat ? pages.openHomeChat(chat) : pages.newChat()
}

/** What a tap on a widget does while the home is not being edited. */
export const openWidget = (widget: HTMLElement, tapped: Element): void => {
  const kind = widget.dataset.type
  if (!isWidgetKind(kind)) return
  const action = tapped.closest<HTMLElement>('[data-act]')
  const open = kind === 'recent-chat' ? () => openChat(widget, action) : homeCells[CELLS[kind] ?? '']
  if (open) void attempt(open, '暂时打不开')
}
