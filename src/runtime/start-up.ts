import type { Settings } from './types'

export interface StartUp {
  /** Loads the records, once. */
  init(): Promise<Settings>
  /** The promise of that one start; whoever reads or saves records waits for it. */
  ready(): Promise<Settings>
}
