import { lateScreen } from '#src/ui/late-screen'
import { pages } from '#src/ui/pages'
import { isIos } from '#src/ui/web-view/platform'
import type { AppPageName } from '../desktop/app-page'
import type { Site } from '../records/sites'
import type { OpenPhone } from './phone-view'

const appPage = lateScreen(() => import('../desktop/app-page').then((m) => m.createAppPage()))

const inAppPage = (name: AppPageName) => async (phone: OpenPhone) => (await appPage())(phone, name)

export const openBrowser = (phone: OpenPhone, only?: Site): Promise<void> =>
  phone.showView('browser', () => import('../records/browser-view').then((m) => (view) => m.showBrowser(view, only)))

/**
 * What the buttons of a phone open; a button without a line here is not drawn. An app is a view inside the
 * phone, or a screen of its own above it. Whatever lies above the phone closes with it.
 */
export const phoneApps: Record<string, ((phone: OpenPhone) => unknown) | undefined> = {
  // Chats and heart traces
  'ph-app-wechat': (phone) =>
    phone.showView('friends', () => import('../friends/friends-app').then((m) => m.showFriends)),
  traces: ({ ownerId }) => pages.openHeartTraces(ownerId),

  // The role's records
  'ph-app-diary': (phone) =>
    isIos()
      ? pages.openJournal('phone', phone.ownerId)
      : phone.showView('diary', () => import('../records/diary-view').then((m) => m.showDiary)),
  'ph-app-wishlist': (phone) =>
    phone.showView('wishlist', () => import('../records/wishlist-view').then((m) => m.showWishlist)),
  'ph-app-browser': openBrowser,
  'ph-app-period': (phone) =>
    phone.showView('period', () => import('../records/period-view').then((m) => m.showPeriod)),
  'ph-app-alipay': (phone) => phone.showView('alipay', () => import('../wallet/wallet-view').then((m) => m.showWallet)),
  'ph-app-shop': (phone) =>
    phone.showView('shop', () => import('../shop/shop-view').then((m) => m.loadShop(phone.ownerId))),

  // The desktop's own
  album: ({ ownerId }) => pages.openImageLibrary({ characterId: ownerId }),
  map: ({ ownerId }) => pages.openTown({ characterId: ownerId }),
  settings: inAppPage('settings'),
  wallpaper: inAppPage('wallpaper'),
  music: inAppPage('music'),
  clock: inAppPage('clock'),
  calendar: inAppPage('calendar'),
}
