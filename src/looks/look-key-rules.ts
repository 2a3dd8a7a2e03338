/** Local storage, as far as looks need it. A write throws when it is full. */
export interface LookStorage {
  getItem(key: string): string | null
  setItem(key: string, value: string): void
}

export const THEME_KEY = 'vemo_theme'

export const floralHomeKeyOn = (platform: string): string => `vemo_${platform}_fixed_home_v1`

export const CUSTOM_LOOK_KINDS = ['bg', 'me', 'ai'] as const

/** The chat's background, the user's bubbles, the role's. */
export type CustomLookKind = (typeof CUSTOM_LOOK_KINDS)[number]

export const customLookBaseKey = (kind: CustomLookKind, roleId: string): string =>
  `vemo_custom_${kind}_${roleId || 'current'}`

export const HOME_BG_KEYS = {
  'home-ear': 'vemo_home_bg_ear',
  'home-touch': 'vemo_home_bg_touch',
  'home-settings': 'vemo_home_bg_mine',
} as const

/** From the time when the home had one picture; it counts for the touch page. */
export const SINGLE_HOME_BG_KEY = 'vemo_home_bg'

export const CARD_ALPHA_KEY = 'vemo_home_card_alpha'

export const keyInTheme = (baseKey: string, theme: string): string => `vemo_android_theme:${theme}:${baseKey}`

export const movedMarkOf = (baseKey: string): string => `vemo_android_look_migrated:${baseKey}`

/** On Android each theme keeps looks of its own. What was stored before that goes to the theme that asks first. */
export const themeLookKey = (storage: LookStorage, baseKey: string, theme: string): string => {
  const scoped = keyInTheme(baseKey, theme)
  if (storage.getItem(movedMarkOf(baseKey)) !== null) return scoped
  const old =
    storage.getItem(baseKey) ?? (baseKey === HOME_BG_KEYS['home-touch'] ? storage.getItem(SINGLE_HOME_BG_KEY) : null)
  try {
    if (old !== null && storage.getItem(scoped) === null) storage.setItem(scoped, old)
    storage.setItem(movedMarkOf(baseKey), '1')
  } catch {
    // No room for the copy: without the mark it is tried again.
  }
  return scoped
}
