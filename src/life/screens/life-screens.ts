/*
 * Connects the life pages and the role's room to the home cells, to the app's page openers and, on
 * the phones, to objects on `window`. The screens are imported on demand through `lateScreen`, so
 * their openers are asynchronous. `start` puts the `window` objects in place, so native code can
 * use them only after it has run.
 */
import type { FeatureScreens } from '#src/ui/feature-screens'
import { lateScreen } from '#src/ui/late-screen'
import { hideOverlay } from '#src/ui/overlays/overlays'
import { afterReady } from '#src/ui/ready'
import { isAndroid, isIos, isNativeApp } from '#src/ui/web-view/platform'
import { fillAndroidLifeSettings } from './android-life-settings'
import type { ShownDay } from './journal/day-cards'
import { startWorldStatus } from './world-status'

declare global {
  interface Window {
    /** In the phone apps: the room of the active role. */
    VemoLifeRoom?: { open(): Promise<void>; close(): void }
    /** In the phone apps: the two pages about a role's life. */
    VemoLifeLegacy?: { archive(): Promise<void>; settings(): Promise<void> }
    /** In the phone apps: `render` draws a day as the room tells it, `prepare` draws those two pages anew. */
    VemoLifeJournal?: { prepare(): Promise<void>; render(day: ShownDay): Promise<void> }
  }
}

export const createLifeScreens = () => {
  const worldPages = lateScreen(() => import('./days/world-pages').then((m) => m.createWorldPages()))
  // The same id is used to build the room and to hide it, so the two must not drift apart.
  const roomId = isIos() ? 'ios-life-room' : 'android-life-room'
  const room = lateScreen(() => import('./room/life-room').then((m) => m.createLifeRoom(roomId)))
  const openLifeRoom = async () => (await room()).open()
  const openWorldPage = async (status?: string) => (await worldPages()).openSettings(status)
  const openWorldArchive = async () => (await worldPages()).openArchive()
  // The spark cell is wrapped so that no argument of the caller ends up as the settings page's
  // status. 'home-world' leads to the room on the phones and to the archive in the browser.
  return {
    pages: { openWorldPage, openWorldArchive },
    cells: {
      'home-world': isNativeApp() ? openLifeRoom : openWorldArchive,
      'home-detail-chat-spark': () => openWorldPage(),
    },
    start() {
      startWorldStatus()
      if (isAndroid()) afterReady(fillAndroidLifeSettings)
      // The browser stops here and gets none of the three objects.
      if (!isNativeApp()) return
      window.VemoLifeRoom = { open: openLifeRoom, close: () => hideOverlay(roomId) }
      window.VemoLifeJournal = {
        prepare: async () => (await worldPages()).draw(),
        // Imports the cards directly, without loading the two pages.
        render: async (day) => (await import('./journal/day-cards')).showLifeJournal(day),
      }
      window.VemoLifeLegacy = { archive: openWorldArchive, settings: () => openWorldPage() }
    },
  } satisfies FeatureScreens
}
