import type { EarWidgetLayout } from './types'

/*
 * The layouts that a home has had, the newest first, and none of them twice. The one that is shown stands among them
 * only after somebody has gone back to it; its place then says how far.
 */

const MOST_KEPT = 10

/** The same for two layouts that nobody can tell apart. */
export const lookOf = ({ items }: Pick<EarWidgetLayout, 'items'>): string =>
  JSON.stringify(items.map(({ type, size, bind, media, style }) => [type, size, bind, media, style]))

/** Without those that look like one of these. */
export const withoutLooks = (history: readonly EarWidgetLayout[], ...layouts: EarWidgetLayout[]): EarWidgetLayout[] => {
  const looks = layouts.map(lookOf)
  return history.filter((one) => !looks.includes(lookOf(one)))
}

/** Another layout takes the place of that one. */
export const withReplaced = (history: readonly EarWidgetLayout[], replaced: EarWidgetLayout): EarWidgetLayout[] =>
  [replaced, ...withoutLooks(history, replaced)].slice(0, MOST_KEPT)

/**
 * The layout to go back to: the one with that look, or the one before. The first step can be taken back by a second,
 * as one who only compares expects; those after it lead to ever older layouts, and at last round again.
 */
export const stepBack = (
  history: readonly EarWidgetLayout[],
  shown: EarWidgetLayout,
  look?: string,
): { layout: EarWidgetLayout; history: readonly EarWidgetLayout[] } | null => {
  const place = history.findIndex((one) => lookOf(one) === lookOf(shown))
  const layout = look ? history.find((one) => lookOf(one) === look) : (history[place + 1] ?? history[0])
  if (!layout || lookOf(layout) === lookOf(shown)) return null
  const isFurther = !look && place >= 0
  return { layout, history: isFurther ? history : [layout, shown, ...withoutLooks(history, layout, shown)] }
}
