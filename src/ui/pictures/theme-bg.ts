import type { HomeBgKind, ThemeBgKind, ThemeBgUndo } from '#src/looks/backgrounds/theme-bg-rules'

/** The iPhone's home pictures, for other features. When a change settles, it is drawn; while the floral home is on, it fails. */
export interface VemoThemeBg {
  setBgFromBlob(kind: HomeBgKind, blob: Blob): Promise<ThemeBgUndo<Blob>>
  /** Null when there was no picture. */
  clearBg(kind: HomeBgKind): Promise<ThemeBgUndo<Blob> | null>
  undoBg(undo: ThemeBgUndo<Blob> | null): Promise<boolean>
  /** The theme's own picture, also while a role's lies over it. */
  getBgBlob(kind: ThemeBgKind, theme?: string): Promise<Blob | null>
  hasImage(kind: ThemeBgKind, theme?: string): boolean
  currentTheme(): string
}

declare global {
  interface Window {
    /** On the iPhone, from the time the boot screen goes. */
    VemoThemeBg?: VemoThemeBg
  }
}
