import type { PhoneView } from './phone-view'

export interface OpenPhone {
  ownerId: string
  /** Loads an app and lets it draw inside the phone, as the view of that name. */
  showView(name: string, load: () => Promise<(view: PhoneView) => void>): Promise<void>
}

/**
 * What the buttons of a phone open; a button without a line here is not drawn. An app is a view inside the
 * phone, or a screen of its own above it. Whatever lies above the phone closes with it.
 */
export const phoneApps: Record<string, ((phone: OpenPhone) => unknown) | undefined> = {
  // Chats and heart traces: 'ph-app-wechat', 'traces'
  // The role's records
  // Shop and pictures: 'ph-app-shop', 'album'
}
