import { isGridBright } from '#src/looks/sampled-grid-rules'
import { writeAttribute } from '#src/ui/elements'
import { gridOf } from '#src/ui/pictures/sample-grid'

const known = new Map<string, boolean>()

/** Tells the card of a picture that has just come whether dark words read better on it. */
export const markPalePicture = ({ target }: Event): void => {
  const picture = target as HTMLImageElement
  const { src, naturalWidth, naturalHeight } = picture
  const isPale = known.get(src) ?? isGridBright(gridOf(picture, naturalWidth, naturalHeight), 0)
  known.set(src, isPale)
  const card = picture.closest('.ear-w')
  if (card) writeAttribute(card, 'data-pale', isPale ? '' : null)
}
