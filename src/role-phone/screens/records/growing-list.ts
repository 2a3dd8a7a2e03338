import { isNearEnd } from '#src/ui/elements'
import type { PhoneView } from '../page/phone-view'

/** No entry is lower. */
const LEAST_HEIGHT = 40

/** A long list is drawn as far as it is read. The answer cuts it to that length; `draw` runs when it has grown. */
export const growingList = ({ place }: PhoneView, draw: () => void) => {
  const screenful = Math.ceil(window.innerHeight / LEAST_HEIGHT)
  let shown = screenful
  let total = 0
  place.addEventListener('scroll', () => {
    if (shown >= total || !isNearEnd(place)) return
    shown += screenful
    draw()
  })
  return <Entry>(entries: Entry[]): Entry[] => {
    total = entries.length
    return entries.slice(0, shown)
  }
}
