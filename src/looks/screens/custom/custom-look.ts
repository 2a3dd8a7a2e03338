import { writeClass } from '#src/ui/elements'
import { phone } from '#src/ui/phone'
import { afterReady } from '#src/ui/ready'
import { customLookKey, readCustomLook, themeScopedKey } from '#src/ui/stored/custom-look'
import { isFloralHomeOn } from '#src/ui/stored/floral-home'
import { localStore } from '#src/ui/stored/local-store'
import { isAndroid } from '#src/ui/web-view/platform'
import { bubbleCss, customBubbleText, pictureCss } from '../../backgrounds/custom-look-rules'
import { isHexColor } from '../../color-rules'
import {
  CARD_ALPHA_KEY,
  CUSTOM_LOOK_KINDS,
  type CustomLookKind,
  customLookBaseKey,
  HOME_BG_KEYS,
  keyInTheme,
  movedMarkOf,
} from '../../look-key-rules'
import { CHAT_THEMES } from '../../theme-rules'
import { writeRules } from '../theme-styles'

const MIGRATED = 'vemo_custom_look_profile_migration_v1'

/** Throws when the storage is full. */
export const writeCustomLook = (kind: CustomLookKind, value: string): void =>
  value ? localStore.setItem(customLookKey(kind), value) : localStore.removeItem(customLookKey(kind))

const backgroundCss = (stored: string): string => {
  if (isHexColor(stored)) return stored
  const picture = pictureCss(stored)
  return picture && `${picture} center / cover no-repeat var(--t-bg)`
}

/** Dresses the chat as the user has chosen for the active role. */
export const applyCustomLook = (): void => {
  const shown = (kind: CustomLookKind) => (isFloralHomeOn() ? '' : readCustomLook(kind))
  const background = backgroundCss(shown('bg'))
  const bubbles = (['me', 'ai'] as const).map((side) => bubbleCss(side, shown(side), customBubbleText(shown(side))))
  const behind = background && `body { --vemo-chat-bg: ${background} } body #chat { background: var(--vemo-chat-bg) }`
  writeRules('custom-look-style', behind + bubbles.join(''))
  writeClass(document.body, 'chat-on-picture', !!background)
}

/** Older versions had one look for all roles; the active role inherits it. */
const migrateCustomLook = (): void => {
  if (localStore.getItem(MIGRATED) === '1') return
  try {
    for (const kind of CUSTOM_LOOK_KINDS) {
      const value = localStore.getItem(`vemo_custom_${kind}`)
      if (value) writeCustomLook(kind, value)
      localStore.removeItem(`vemo_custom_${kind}`)
    }
    localStore.setItem(MIGRATED, '1')
  } catch {
    // No room: what is left moves at the next start.
  }
}

/** Before a theme goes: looks from the time before each theme had its own belong to it, not to the next. */
export const claimOldLooks = (): void => {
  if (!isAndroid()) return
  for (const kind of CUSTOM_LOOK_KINDS) customLookKey(kind)
  for (const key of [...Object.values(HOME_BG_KEYS), CARD_ALPHA_KEY]) themeScopedKey(key)
}

const forgetLooksOf = (roleId: string): void => {
  for (const kind of CUSTOM_LOOK_KINDS) {
    const key = customLookBaseKey(kind, roleId)
    const inThemes = Object.keys(CHAT_THEMES).map((theme) => keyInTheme(key, theme))
    for (const one of [key, movedMarkOf(key), ...inThemes]) localStore.removeItem(one)
  }
}

export const startCustomLook = (): void => {
  for (const name of ['morvik-profile-changed', 'vemo-android-library-background'] as const)
    phone().events.on(name, applyCustomLook)
  phone().events.on('vemo-role-deleted', ({ roleId }) => forgetLooksOf(roleId))
  afterReady(() => {
    migrateCustomLook()
    applyCustomLook()
  })
}
