import { readFileSync } from 'node:fs'

/** A picture of this folder as the app keeps pictures of people. */
export const portrait = (name: 'shenyan' | 'aning'): string =>
  `data:image/jpeg;base64,${readFileSync(`dev/portraits/${name}.jpg`, 'base64')}`
