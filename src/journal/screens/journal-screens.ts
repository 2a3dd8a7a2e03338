import type { FeatureScreens } from '../../ui/feature-screens'

export const createJournalScreens = () => {
  return {
    pages: {},
    cells: {},
  } satisfies FeatureScreens
}
