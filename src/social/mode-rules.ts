/** A page may follow the app's theme, or be light or dark by itself. */
export const MODES = ['auto', 'light', 'dark'] as const
export type Mode = (typeof MODES)[number]

/** The `data-theme` that the page then wears. */
export const MODE_THEMES: Record<Mode, string | null> = { auto: null, light: 'minimal', dark: 'imsgblack' }
