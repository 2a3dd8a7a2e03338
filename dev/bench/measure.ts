import type { Page } from 'playwright-core'

export interface Bench {
  /** The app over the records of 100,000 messages, started. */
  open(): Promise<Page>
  /** A page beside the app, which reads the same storage. */
  beside(): Promise<Page>
}

/** One file in `measures/` for each; `npm run bench` finds them. */
export interface Measure {
  what: string
  unit: 'ms' | 'KB'
  /** Measures once. The limit belongs to the same run, as it may depend on the speed of this computer. */
  run(bench: Bench): Promise<{ value: number; limit: number }>
}
