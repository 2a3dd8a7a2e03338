import { pickInk, relativeLuminance } from '../../../looks/color-rules'
import { meanColorUnder, type SampledGrid } from '../../../looks/grid-rules'
import { base64ToBytes } from '../../../runtime/storage/text-rules'
import { writeAttribute, writeClass, writeStyle } from '../../../ui/elements'
import { phone } from '../../../ui/phone'
import { sampleImageGrid } from '../../../ui/pictures/sample-grid'
import { isPresetWallpaper } from '../../records/wallpaper-rules'

const LIGHT_INK = relativeLuminance([250, 250, 252])
const DARK_INK = relativeLuminance([30, 35, 46])

/**
 * A short address for a stored wallpaper: megabytes in a style would be parsed again and again.
 * Empty for anything that is no picture of the app's own, since an imported record may name any host.
 */
const addressOf = (source: string): string => {
  if (isPresetWallpaper(source)) return new URL(source, document.baseURI).href
  const [start, type] = source.slice(0, 40).match(/^data:(image\/\w+);base64,/) ?? []
  if (!start) return ''
  try {
    return URL.createObjectURL(new Blob([base64ToBytes(source.slice(start.length))], { type }))
  } catch {
    return ''
  }
}

const sampleAt = async (address: string): Promise<SampledGrid> =>
  sampleImageGrid(await (await phone().pageFetch(address)).blob())

export interface Wallpaper {
  applyPhoneWallpaper(source: string): void
  /** Of the one that is shown; empty without one. */
  address(): string
  /** Gives each `[data-phone-ink]` in sight the ink that reads on the wallpaper under it. */
  applyDesktopInk(): Promise<void>
}

export const createWallpaper = (page: HTMLElement, home: HTMLElement): Wallpaper => {
  let shown: { source: string; address: string; grid?: Promise<SampledGrid | null> } = { source: '', address: '' }

  const applyDesktopInk = async () => {
    const mine = shown
    mine.grid ??= mine.address ? sampleAt(mine.address).catch(() => null) : Promise.resolve(null)
    const grid = await mine.grid
    if (mine !== shown) return
    const layer = page.getBoundingClientRect()
    const inks = [...page.querySelectorAll<HTMLElement>('[data-phone-ink]')].map((target) => {
      // The lock has one ink for all, and goes by what lies amid its words.
      const words = target.querySelector('.ph-dots') ?? target
      const mean = grid && meanColorUnder(grid, layer, words.getBoundingClientRect())
      return { target, ink: mean ? pickInk(relativeLuminance(mean), LIGHT_INK, DARK_INK) : 'light' }
    })
    for (const { target, ink } of inks) writeAttribute(target, 'data-phone-ink', ink)
  }

  return {
    applyDesktopInk,
    address: () => shown.address,
    applyPhoneWallpaper(source) {
      if (source === shown.source) return
      URL.revokeObjectURL(shown.address)
      shown = { source, address: addressOf(source) }
      writeStyle(page, '--ph-wallpaper', shown.address && `url("${shown.address}")`)
      writeClass(home, 'has-wallpaper', shown.address !== '')
      for (const target of page.querySelectorAll('[data-phone-ink]')) writeAttribute(target, 'data-phone-ink', 'light')
    },
  }
}
