import { type CustomLookKind, customLookBaseKey, THEME_KEY, themeLookKey } from '#src/looks/look-key-rules'
import { agent } from '../agent'
import { isAndroid } from '../web-view/platform'
import { localStore } from './local-store'

export const currentThemeId = (): string =>
  localStore.getItem(THEME_KEY) || document.body.dataset.chatTheme || document.body.dataset.theme || 'sky'

/** Where a look is stored now: on Android under the present theme. */
export const themeScopedKey = (baseKey: string): string =>
  isAndroid() ? themeLookKey(localStore, baseKey, currentThemeId()) : baseKey

export const customLookKey = (kind: CustomLookKind, roleId = agent().getSettings().activeProfileId): string =>
  themeScopedKey(customLookBaseKey(kind, roleId))

/** What the user chose for the chat of a role, else the active one: #rrggbb, for `bg` also a data URL; or nothing. */
export const readCustomLook = (kind: CustomLookKind, roleId?: string): string =>
  localStore.getItem(customLookKey(kind, roleId)) ?? ''
