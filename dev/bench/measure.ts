import type { Page } from 'playwright-core'

export interface Bench {
  /** An empty page of the same origin, over the same storage. */
  beside(): Promise<Page>
  /** Starts the app there, over the records of 100,000 messages; the iPhone has one chat of 5,000. */
  start(page: Page, platform?: 'web' | 'android' | 'ios'): Promise<void>
}

/** One file in `measures/` for each; `npm run bench` finds them. */
export interface Measure {
  what: string
  unit: 'ms' | 'KB' | 'times' | 'left'
  /** Measures once. The limit belongs to the same run, as it may depend on the speed of this computer. */
  run(bench: Bench): Promise<{ value: number; limit: number }>
}
