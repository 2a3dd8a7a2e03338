import { clamp, isRecord, recordOf } from '#src/runtime/basics/value-rules'

export const THEME_BG_LABELS = { ear: '耳边', touch: '触点', mine: '我的', chat: '聊天背景' } as const

export type ThemeBgKind = keyof typeof THEME_BG_LABELS
export type HomeBgKind = Exclude<ThemeBgKind, 'chat'>

export const THEME_BG_KINDS = Object.keys(THEME_BG_LABELS) as ThemeBgKind[]
export const HOME_BG_KINDS: HomeBgKind[] = ['ear', 'touch', 'mine']

export const THEME_BG_LIMITS = { blur: 30, dim: 80 }

/** How one theme draws the background of one page on the iPhone. */
export interface ThemeBackgroundParams {
  /** Pixels. */
  blur: number
  /** Per cent. */
  dim: number
  hasImage: boolean
  /** New with every picture that is stored. */
  imageId?: string
}

export const normalizeBgParams = (raw: unknown): ThemeBackgroundParams => {
  const { blur, dim, hasImage, imageId } = recordOf(raw)
  const within = (value: unknown, most: number) =>
    Number.isFinite(value) ? Math.round(clamp(value as number, 0, most)) : 0
  return {
    blur: within(blur, THEME_BG_LIMITS.blur),
    dim: within(dim, THEME_BG_LIMITS.dim),
    hasImage: hasImage === true,
    ...(hasImage === true && typeof imageId === 'string' && imageId && { imageId }),
  }
}

/** One background of one theme. */
export interface Slot {
  theme: string
  kind: ThemeBgKind
}

/** A background as it was before a change. */
export interface ThemeBgUndo<Picture> extends Slot {
  params: ThemeBackgroundParams
  blob: Picture | null
}

export const themeBgKey = (theme: string, kind: string): string => `${theme}:${kind}`

export interface MigrationStep {
  theme: string
  kind: HomeBgKind
  params: ThemeBackgroundParams
  /** The data URL to take; without one, the picture that the theme once had for the whole home. */
  legacy?: string
}

/** What older versions left goes wherever there is no picture yet. */
export const planBgMigration = (
  map: Record<string, unknown>,
  legacy: Record<HomeBgKind, string>,
  currentTheme: string,
): MigrationStep[] => {
  const paramsOf = (theme: string, kind: string) => normalizeBgParams(isRecord(map[theme]) && map[theme][kind])
  const bareKinds = (theme: string) => HOME_BG_KINDS.filter((kind) => !paramsOf(theme, kind).hasImage)
  const hadOne = Object.keys(map).filter((theme) => paramsOf(theme, 'home').hasImage)
  const copies = hadOne.flatMap((theme) =>
    bareKinds(theme).map((kind) => ({ theme, kind, params: paramsOf(theme, 'home') })),
  )
  if (hadOne.includes(currentTheme)) return copies
  const fromKeys = bareKinds(currentTheme)
    .filter((kind) => legacy[kind])
    .map((kind) => ({ theme: currentTheme, kind, params: normalizeBgParams(null), legacy: legacy[kind] }))
  return [...copies, ...fromKeys]
}
