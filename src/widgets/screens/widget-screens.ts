import type { UnreadSummary } from '#src/chat/message-count-rules'
import type { FeatureScreens } from '#src/ui/feature-screens'
import { homeIsShown } from '#src/ui/home-shown'
import { phone } from '#src/ui/phone'
import { afterReady, dressBeforeShown } from '#src/ui/ready'
import { isIos } from '#src/ui/web-view/platform'
import type { LoadedKind } from './host/loaders'
import type { WidgetHost } from './host/widget-host'

const HIDDEN_DELAY_MS = 600

/** Opening a chat does not wait for a page that nobody sees; when that comes back, it is up to date. */
const inTime = (task: () => unknown): void => {
  if (homeIsShown()) task()
  else setTimeout(task, HIDDEN_DELAY_MS)
}

export const createWidgetScreens = () => {
  let host: WidgetHost | null = null
  let unread: UnreadSummary | undefined

  /** The boot screen waits for the widgets with what they show, so that nothing fills in before the person's eyes. */
  const showWidgets = async () => {
    host = (await import('./widget-home')).initEarWidgets()
    await new Promise<void>((resolve) => afterReady(resolve))
    await Promise.all([host?.refresh(), unread && host?.showUnread(unread)])
    await host?.picturesShown()
  }

  return {
    pages: {
      refreshWidgets: (...kinds: LoadedKind[]) => inTime(() => host?.refresh(...kinds)),
      showUnreadOnWidgets(counted: UnreadSummary) {
        unread = counted
        inTime(() => host?.showUnread(counted))
      },
    },
    start() {
      if (!isIos()) return
      dressBeforeShown(showWidgets(), '[ear-widgets]')
      document.addEventListener('visibilitychange', () => {
        if (!document.hidden) afterReady(() => host?.refresh())
      })
      phone().events.on('morvik-moments-changed', () => void host?.refresh('moments'))
    },
  } satisfies FeatureScreens
}
