/*
 * Joins the role phone, the heart traces, the wallet and the shop to the rest of the interface.
 * Their code is imported through late screens, and the cells and pages here wait for it before
 * they open anything. Starting it subscribes to events and, in the native apps, puts two entry
 * points on the window.
 */
import type { AppEvents } from '#src/runtime/events/types'
import { agent } from '#src/ui/agent'
import { attempt } from '#src/ui/attempt'
import type { FeatureScreens } from '#src/ui/feature-screens'
import { lateScreen } from '#src/ui/late-screen'
import { pages } from '#src/ui/pages'
import { phone } from '#src/ui/phone'
import { localStore } from '#src/ui/stored/local-store'
import { isNativeApp } from '#src/ui/web-view/platform'
import { BALANCE_CHANGED } from '../wallet/wallet-rules'
import { cardAlphaKey, displayCardKey } from './stored-look'

declare global {
  interface Window {
    /** In the phone apps: the heart traces of that role, else of the active one. */
    VemoPhoneMemos?: { open(roleId?: string): Promise<void> }
    /** In the phone apps. It works on a phone that is open, and never gets past the lock. */
    VemoPhoneHome?: {
      render(roleId: string): Promise<void>
      openApp(target: string, roleId: string): Promise<void>
    }
  }
}

/**
 * Clears what the screens stored under that role's id. Music tracks are deleted in the native apps
 * alone, and nobody waits for it: a failure ends as a warning.
 */
const forgetDeletedRole = ({ roleId }: AppEvents['vemo-role-deleted']) => {
  localStore.removeItem(displayCardKey(roleId))
  localStore.removeItem(cardAlphaKey(roleId))
  if (!isNativeApp()) return
  import('./desktop/music-store')
    .then((m) => m.deletePhoneTracks(roleId))
    .catch((error) => console.warn('[phone-music]', error))
}

export const createRolePhoneScreens = () => {
  const phonePage = lateScreen(() => import('./page/phone-page').then((m) => m.createPhonePage()))
  const traceViewer = lateScreen(() => import('./traces/trace-viewer').then((m) => m.createTraceViewer()))
  // What arrives here is itself the function that opens the screen, hence the second pair of
  // brackets in the cells.
  const userWallet = lateScreen(() => import('./wallet/user-wallet').then((m) => m.createUserWallet()))
  const userShop = lateScreen(() => import('./shop/user-shop').then((m) => m.createUserShop()))
  return {
    cells: {
      'home-wallet': async () => (await userWallet())(),
      'home-user-shop': async () => (await userShop())(),
    },
    pages: {
      prepareRolePhone() {
        // A failure is told when the phone is asked for.
        if (agent().getSettings().aiPhoneEnabled) phonePage().catch(() => {})
      },
      openRolePhone: (roleId, options) =>
        attempt(async () => (await phonePage()).openRolePhone(roleId, options), '暂时打不开'),
      peekRolePhone: (roleId) => attempt(async () => (await phonePage()).peek(roleId), '偷看失败'),
      // Waits for the agent before the viewer opens. With no role given, the choice is left to the
      // viewer.
      async openHeartTraces(roleId) {
        await agent().ready
        const viewer = await traceViewer()
        viewer.open(roleId)
      },
    },
    start() {
      phone().events.on('vemo-role-deleted', forgetDeletedRole)
      phone().events.on(BALANCE_CHANGED, () => pages.refreshSettingsHub())
      if (!isNativeApp()) return
      window.VemoPhoneMemos = { open: pages.openHeartTraces }
      window.VemoPhoneHome = {
        // When unlocked answers nothing for this role, the call ends quietly without drawing or
        // opening.
        render: async (roleId) => (await phonePage()).unlocked(roleId)?.redraw(),
        openApp: async (target, roleId) => (await phonePage()).unlocked(roleId)?.openApp(target),
      }
    },
  } satisfies FeatureScreens
}
