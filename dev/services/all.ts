import { COMPANION_TOKEN, startCompanionServer } from './companion/server'
import { NEIGHBOUR_HANDLE } from './companion/social/company'
import type { PracticeService } from './practice-service'

/** What `npm start` runs beside the page, and what it says of each. */
export const PRACTICE_SERVICES: { start(): Promise<PracticeService<unknown>>; use: string }[] = [
  {
    start: () => startCompanionServer({ withCompany: true }),
    use: `push, friends, groups: "一键获取令牌" in a role's form, or ${COMPANION_TOKEN}; ${NEIGHBOUR_HANDLE} would like to be your friend`,
  },
]
