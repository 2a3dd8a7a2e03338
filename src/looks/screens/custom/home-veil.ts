import { sampleImageGrid } from '#src/ui/pictures/sample-grid'
import { DARK_INK, LIGHT_INK, veilNeeded } from '../../color-rules'
import { groundUnder } from '../../sampled-grid-rules'
import { themeColor } from '../theme-styles'

const THINNEST_VEIL = 0.38

/** How much of the page's colour has to lie over a picture: words scroll over every part of it. */
export const veilOver = async (picture: string, darkTheme: boolean): Promise<number> => {
  const grid = await sampleImageGrid(picture)
  const whole = { left: 0, top: 0, right: grid.iw, bottom: grid.ih }
  const { darkest, brightest } = groundUnder(grid, whole, whole)!
  const page = themeColor('--t-bg').rgb
  return Math.max(
    THINNEST_VEIL,
    darkTheme ? veilNeeded(LIGHT_INK, page, brightest) : veilNeeded(DARK_INK, page, darkest),
  )
}
