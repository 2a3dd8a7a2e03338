/*
 * Opens the baby's screen from the home cell: the nursery room in the phone apps, a plain page in
 * the browser. Both are imported on demand.
 */
import type { FeatureScreens } from '#src/ui/feature-screens'
import { lateScreen } from '#src/ui/late-screen'
import { hideOverlay } from '#src/ui/overlays/overlays'
import { isIos, isNativeApp } from '#src/ui/web-view/platform'

declare global {
  interface Window {
    /** In the phone apps: the baby's room. */
    VemoNursery?: { open(): Promise<void>; close(): void }
  }
}

export const createNurseryScreens = () => {
  // Used for building the room and for hiding it.
  const roomId = isIos() ? 'ios-nursery' : 'android-nursery'
  const room = lateScreen(() => import('./nursery/nursery-room').then((m) => m.createNurseryRoom(roomId)))
  const plainPage = lateScreen(() => import('./baby/baby-page').then((m) => m.createBabyPage()))
  const openNurseryRoom = async () => (await room()).open()
  return {
    cells: {
      'home-baby': isNativeApp() ? openNurseryRoom : async () => (await plainPage()).open(),
    },
    start() {
      // In the phone apps, native code opens the same room as the cell does; the browser gets no
      // such object.
      if (isNativeApp()) window.VemoNursery = { open: openNurseryRoom, close: () => hideOverlay(roomId) }
    },
  } satisfies FeatureScreens
}
