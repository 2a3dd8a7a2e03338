/**
 * What screens ask of one another. `main.ts` fills the list before any screen starts;
 * a screen that is not built yet has no line here.
 */
export type Pages = Record<never, never>

export const pages = {} as Pages

export const fillPages = (screens: Pages): void => {
  Object.assign(pages, screens)
}
