import { type Pages, pages } from './pages'

/** What the cells of the home open, by their ids. */
export type HomeCells = Record<string, () => unknown>

/** All that a feature gives the page. Write `satisfies FeatureScreens`, so that the compiler sees which pages it has. */
export interface FeatureScreens {
  pages?: Partial<Pages>
  cells?: HomeCells
  /** Runs when the pages and cells of all features are there, before the records are read. */
  start?(): void
}

export const homeCells: HomeCells = {}

type PagesOf<Feature> = Feature extends { pages: infer Given } ? keyof Given : never
type Missing<Feature> = Exclude<keyof Pages, PagesOf<Feature>>

/** Starts the features in their order. A line of `Pages` that none of them fills does not compile. */
export const startScreens = <Features extends FeatureScreens[]>(
  features: [...Features] &
    ([Missing<Features[number]>] extends [never] ? unknown : { missing: Missing<Features[number]> }),
): void => {
  for (const feature of features) {
    Object.assign(pages, feature.pages)
    Object.assign(homeCells, feature.cells)
  }
  for (const feature of features) feature.start?.()
}
