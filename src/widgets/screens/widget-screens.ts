import type { UnreadSummary } from '../../chat/message-count-rules'
import type { FeatureScreens } from '../../ui/feature-screens'
import { afterReady, dressBeforeShown } from '../../ui/ready'
import { isIos } from '../../ui/web-view/platform'
import type { LoadedKind } from './loaders'
import type { WidgetHost } from './widget-host'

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
      refreshWidgets: (...kinds: LoadedKind[]) => void host?.refresh(...kinds),
      showUnreadOnWidgets(counted: UnreadSummary) {
        unread = counted
        void host?.showUnread(counted)
      },
    },
    start() {
      if (!isIos()) return
      dressBeforeShown(showWidgets(), '[ear-widgets]')
      document.addEventListener('visibilitychange', () => {
        if (!document.hidden) afterReady(() => host?.refresh())
      })
      window.addEventListener('morvik-moments-changed', () => void host?.refresh('moments'))
    },
  } satisfies FeatureScreens
}
