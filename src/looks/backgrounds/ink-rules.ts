import {
  BLACK,
  contrastRatio,
  DARK_INK,
  type Ink,
  LIGHT_INK,
  pickInkSticky,
  READABLE,
  relativeLuminance,
  veilNeeded,
  WHITE,
} from '../color-rules'
import type { Ground } from '../sampled-grid-rules'

export interface InkChoice {
  ink: Ink
  /** The paler levels of the ink would not read here: all text takes the strongest. */
  strong: boolean
  /** Where even that is not enough, how opaque a veil under the text has to be. */
  veil: number
}

/** The luminances of `--t-ink-light-accent` and `--t-ink-dark-accent`, the palest level of each ink. */
const PALEST = { light: relativeLuminance([124, 192, 255]), dark: relativeLuminance([10, 95, 184]) }

/** The mean of the ground chooses the ink; its worst spot says how much help that ink needs. */
export const chooseInk = (ground: Ground, previous?: Ink, factor?: number): InkChoice => {
  const ink = pickInkSticky(relativeLuminance(ground.mean), LIGHT_INK, DARK_INK, previous, factor)
  const worst = ink === 'light' ? ground.brightest : ground.darkest
  const needed = ink === 'light' ? veilNeeded(LIGHT_INK, BLACK, worst) : veilNeeded(DARK_INK, WHITE, worst)
  return {
    ink,
    strong: needed > 0 || contrastRatio(PALEST[ink], relativeLuminance(worst)) < READABLE + 0.2,
    // In steps, so that a scrolling text is not restyled in every frame.
    veil: Math.ceil(needed * 10) / 10,
  }
}
