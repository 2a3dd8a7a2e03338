import type { UnreadSummary } from '#src/chat/message-count-rules'
import { afterReady } from '#src/ui/ready'
import type { WidgetData } from '../../types'
import { createWidgetLoaders, type LoadedKind } from './loaders'

export interface WidgetDataSource {
  /** The latest of each kind. */
  cache: Partial<WidgetData>
  /** Reads these kinds anew, or all. What cannot be read keeps its last state. */
  refresh(...kinds: LoadedKind[]): Promise<unknown>
  /** Somebody wants to see the appointments, though no widget on the home shows them. */
  readCalendar(): Promise<unknown>
  /** The home has listed its chats and counted what is unread. */
  showUnread(unread: UnreadSummary): Promise<unknown>
}

interface DataOptions {
  changed(): void
  /** The phone asks for a permission before it shows its calendar: nobody is asked for what they do not look at. */
  showsCalendar(): boolean
}

export const createWidgetData = ({ changed, showsCalendar }: DataOptions): WidgetDataSource => {
  const cache: Partial<WidgetData> = { calendar: { monthDays: [], events: [] } }
  let unread: UnreadSummary | undefined
  let isReady = false
  afterReady(() => {
    isReady = true
  })
  const loaders = createWidgetLoaders(() => unread ?? { conversations: {}, groups: {}, momentsUnread: 0 })
  /** Loads may overlap: only the newest of a kind counts. */
  const newest = new Map<LoadedKind, number>()

  const load = async (kind: LoadedKind) => {
    // Before the home has listed its chats, there only seem to be none.
    if (!isReady || (kind === 'recent-chat' && !unread)) return
    const mine = (newest.get(kind) ?? 0) + 1
    newest.set(kind, mine)
    try {
      const data = await loaders[kind]()
      if (newest.get(kind) !== mine) return
      Object.assign(cache, { [kind]: data })
      changed()
    } catch (error) {
      console.warn('[ear-widgets] load failed', kind, error)
    }
  }

  const refresh = (...kinds: LoadedKind[]) => {
    const wanted = kinds.length ? kinds : (Object.keys(loaders) as LoadedKind[])
    return Promise.all(wanted.filter((kind) => kind !== 'calendar' || showsCalendar()).map(load))
  }

  return {
    cache,
    refresh,
    readCalendar: () => load('calendar'),
    showUnread(counted) {
      const isNews = counted.momentsUnread !== unread?.momentsUnread
      unread = counted
      return isNews ? refresh('recent-chat', 'moments') : refresh('recent-chat')
    },
  }
}
