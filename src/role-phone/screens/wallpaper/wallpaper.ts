import { type Ink, pickInk, type Rgb, relativeLuminance, veilNeeded } from '#src/looks/color-rules'
import { type Ground, groundUnder, type Rect } from '#src/looks/sampled-grid-rules'
import { writeAttribute, writeClass, writeStyle } from '#src/ui/elements'
import { setOverlayBarInk } from '#src/ui/overlays/overlays'
import { NO_PICTURE, readWallpaper } from './wallpaper-picture'

const LIGHT: Rgb = [250, 250, 252]
const DARK: Rgb = [24, 20, 52]

const LIGHT_INK = relativeLuminance(LIGHT)
const DARK_INK = relativeLuminance([30, 35, 46])

const STATUS_BAR_HEIGHT = 48

export interface Wallpaper {
  applyPhoneWallpaper(source: string): void
  /** Of the one that is shown; empty without one. */
  address(): Promise<string>
  /** Gives the status bar and each `[data-phone-ink]` in sight the ink that reads on the wallpaper under it. */
  applyDesktopInk(): Promise<void>
}

const inkOn = (ground: Ground | null): Ink =>
  ground ? pickInk(relativeLuminance(ground.mean), LIGHT_INK, DARK_INK) : 'light'

/** As opaque as the worst spot under the words asks for; where the wallpaper is calm there is none. */
const plateOn = (ground: Ground | null): string => {
  if (!ground) return ''
  const isLight = inkOn(ground) === 'light'
  const opacity = isLight ? veilNeeded(LIGHT_INK, DARK, ground.brightest) : veilNeeded(DARK_INK, LIGHT, ground.darkest)
  return `rgba(${isLight ? DARK : LIGHT}, ${opacity})`
}

export const createWallpaper = (page: HTMLElement, home: HTMLElement): Wallpaper => {
  let shownSource = ''
  let shown = Promise.resolve(NO_PICTURE)

  const inked = () => [...page.querySelectorAll<HTMLElement>('[data-phone-ink]')]
  const isInSight = () => page.matches('[data-ph-view="lock"], [data-ph-view="home"]')

  const paint = (address: string) => {
    writeStyle(page, '--ph-wallpaper', address && `url("${address}")`)
    writeClass(home, 'has-wallpaper', address !== '')
  }

  const applyDesktopInk = async () => {
    const mine = shown
    const grid = await (await mine).grid()
    if (mine !== shown) return
    if (!isInSight()) return setOverlayBarInk(page, null)
    const layer = page.getBoundingClientRect()
    const groundAt = (place: Rect) => grid && groundUnder(grid, layer, place)
    const { left, right, top } = layer
    const grounds = inked().map((target) => {
      const words = target.querySelector('.ph-lock-words')
      if (!words) return { target, ground: groundAt(target.getBoundingClientRect()), plate: '' }
      // The lock has one ink for all, and goes by what lies under its words.
      const lines = Array.from(words.children, (line) => line.getBoundingClientRect())
      const ground = groundAt({
        left: lines[0]!.left,
        right: Math.max(...lines.map(({ right }) => right)),
        top: lines[0]!.top,
        bottom: lines.at(-1)!.bottom,
      })
      return { target, ground, plate: plateOn(ground) }
    })
    for (const { target, ground, plate } of grounds) {
      writeAttribute(target, 'data-phone-ink', inkOn(ground))
      writeStyle(target, '--ph-lock-plate', plate)
    }
    setOverlayBarInk(page, inkOn(groundAt({ left, right, top, bottom: top + STATUS_BAR_HEIGHT })))
  }

  return {
    applyDesktopInk,
    address: async () => (await shown).address,
    applyPhoneWallpaper(source) {
      if (source === shownSource) return
      void shown.then(({ address }) => URL.revokeObjectURL(address))
      const mine = readWallpaper(source)
      shownSource = source
      shown = mine
      // Until it is read, the dark ground: never the wallpaper of the phone before.
      paint('')
      writeClass(home, 'has-wallpaper', source !== '')
      for (const target of inked()) writeAttribute(target, 'data-phone-ink', 'light')
      void mine.then(({ address }) => mine === shown && paint(address))
    },
  }
}
