import { pickInk, relativeLuminance } from '#src/looks/color-rules'
import { meanColorUnder, type Rect } from '#src/looks/sampled-grid-rules'
import { writeAttribute, writeClass, writeStyle } from '#src/ui/elements'
import { setOverlayBarInk } from '#src/ui/overlays/overlays'
import { NO_PICTURE, readWallpaper } from './wallpaper-picture'

const LIGHT_INK = relativeLuminance([250, 250, 252])
const DARK_INK = relativeLuminance([30, 35, 46])

const STATUS_BAR_HEIGHT = 48

export interface Wallpaper {
  applyPhoneWallpaper(source: string): void
  /** Of the one that is shown; empty without one. */
  address(): Promise<string>
  /** Gives the status bar and each `[data-phone-ink]` in sight the ink that reads on the wallpaper under it. */
  applyDesktopInk(): Promise<void>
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
    const inkOn = (place: Rect) => {
      const mean = grid && meanColorUnder(grid, layer, place)
      return mean ? pickInk(relativeLuminance(mean), LIGHT_INK, DARK_INK) : 'light'
    }
    const targets = inked()
    // The lock has one ink for all, and goes by what lies amid its words.
    const inks = targets.map((target) => inkOn((target.querySelector('.ph-dots') ?? target).getBoundingClientRect()))
    for (const [at, target] of targets.entries()) writeAttribute(target, 'data-phone-ink', inks[at]!)
    const { left, right, top } = layer
    setOverlayBarInk(page, inkOn({ left, right, top, bottom: top + STATUS_BAR_HEIGHT }))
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
