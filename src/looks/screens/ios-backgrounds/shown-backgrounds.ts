import { agent } from '#src/ui/agent'
import { sampleImageGrid } from '#src/ui/pictures/sample-grid'
import { type Slot, THEME_BG_KINDS, type ThemeBgKind } from '../../backgrounds/theme-bg-rules'
import type { BackgroundPalette } from '../../backgrounds/tint-rules'
import type { SampledGrid } from '../../sampled-grid-rules'
import { newThemeImageId, readThemeBgParams, readThemeImage, saveThemeBgParams } from './background-store'
import { currentIosTheme } from './theme-store'
import { cachedPalette } from './tint'

export interface ShownPicture {
  /** Stays the same as long as the picture does. */
  id: string
  url: string
  /** The role's own picture is a file of the chat; the others have addresses that must be given back. */
  ofRole: boolean
  grid: SampledGrid | null
  palette: BackgroundPalette | null
}

export interface ShownBackground {
  blur: number
  /** From 0 to 0.8. */
  dim: number
  picture: ShownPicture | null
}

/** The backgrounds of the present theme, as the page draws them. */
export interface ShownBackgrounds {
  of(kind: ThemeBgKind): ShownBackground
  /** Reads the pictures anew. Of several reloads only the newest shows. */
  reload(): Promise<void>
  /** Blur or dim were stored: no picture has to be read. */
  readParams(): void
  /** Reloads if the active role's own background is not the one that is shown. */
  followRole(): Promise<void>
}

/** The chat background that the active role has set for itself. */
export const roleBackground = (): { id: string; signature: string; image: string } | null => {
  const { character, activeProfileId } = agent().getSettings()
  if (!character.selfBg?.image) return null
  const { code, setAt, image } = character.selfBg
  return { id: `${code}-${setAt}`, signature: `${activeProfileId}:${code}:${setAt}`, image }
}

const lookAt = async (picture: Blob | string, theme: string, kind: string, imageId: string) => {
  const grid = await sampleImageGrid(picture).catch(() => null)
  const url = typeof picture === 'string' ? picture : URL.createObjectURL(picture)
  return { url, grid, palette: grid && cachedPalette(theme, kind, imageId, grid) }
}

const loadRolePicture = async (theme: string, known: ShownPicture | null): Promise<ShownPicture | null> => {
  const own = roleBackground()
  if (!own) return null
  const id = `${theme}:${own.signature}`
  if (known?.id === id) return known
  const url = await agent().resolveChatImageUrl(own.image)
  return url ? { id, ofRole: true, ...(await lookAt(url, theme, 'self-chat', own.id)) } : null
}

const loadThemePicture = async (slot: Slot, known: ShownPicture | null): Promise<ShownPicture | null> => {
  const params = readThemeBgParams(slot)
  if (!params.hasImage) return null
  const id = params.imageId ?? newThemeImageId()
  if (!params.imageId) saveThemeBgParams(slot, { ...params, imageId: id })
  if (known?.id === id) return known
  const blob = await readThemeImage(slot)
  return blob && { id, ofRole: false, ...(await lookAt(blob, slot.theme, slot.kind, id)) }
}

export const createShownBackgrounds = (changed: () => void): ShownBackgrounds => {
  const shown = Object.fromEntries(THEME_BG_KINDS.map((kind) => [kind, { blur: 0, dim: 0, picture: null }])) as Record<
    ThemeBgKind,
    ShownBackground
  >
  let generation = 0
  let signature: string | undefined
  let newest = Promise.resolve()

  const readParams = () => {
    for (const kind of THEME_BG_KINDS) {
      const { blur, dim } = readThemeBgParams({ theme: currentIosTheme(), kind })
      Object.assign(shown[kind], { blur, dim: dim / 100 })
    }
    changed()
  }

  const load = async (slot: Slot) => {
    const known = shown[slot.kind].picture
    const ofRole = slot.kind === 'chat' ? await loadRolePicture(slot.theme, known).catch(() => null) : null
    return ofRole ?? loadThemePicture(slot, known).catch(() => null)
  }

  const run = async (): Promise<void> => {
    const mine = ++generation
    const theme = currentIosTheme()
    signature = roleBackground()?.signature
    const loaded = await Promise.all(THEME_BG_KINDS.map((kind) => load({ theme, kind })))
    const isNewest = mine === generation
    THEME_BG_KINDS.forEach((kind, at) => {
      const [kept, dropped] = isNewest ? [loaded[at]!, shown[kind].picture] : [shown[kind].picture, loaded[at]]
      if (dropped && dropped !== kept && !dropped.ofRole) URL.revokeObjectURL(dropped.url)
      shown[kind].picture = kept
    })
    // Whoever waits for a background to be drawn waits for the run that draws it.
    return isNewest ? readParams() : newest
  }

  const reload = () => {
    newest = run()
    return newest
  }

  return {
    of: (kind) => shown[kind],
    reload,
    readParams,
    followRole: () => (roleBackground()?.signature === signature ? newest : reload()),
  }
}
