import type { JournalArt } from '../types'
import { emptyJournalArt } from './sticker-rules'

const differs = (one: unknown, other: unknown): boolean =>
  one !== other && JSON.stringify(one) !== JSON.stringify(other)

const byId = <Item extends { id: string }>(items: Item[]) => new Map(items.map((item) => [item.id, item]))

/** What the writer changed between `base` and `incoming`, field by field, laid over `current`. */
const mergeStickerItems = <Item extends { id: string }>(
  base: Item[] = [],
  incoming: Item[] = [],
  current: Item[] = [],
): Item[] => {
  const [seen, written, stored] = [byId(base), byId(incoming), byId(current)]
  const kept = current.flatMap((item) => {
    const before = seen.get(item.id)
    const after = written.get(item.id)
    if (!before) return item
    if (!after) return []
    const changes = Object.entries(after).filter(([name, value]) => differs(value, before[name as keyof Item]))
    return { ...item, ...Object.fromEntries(changes) }
  })
  return [...kept, ...incoming.filter(({ id }) => !seen.has(id) && !stored.has(id))]
}

/** The user and a role may decorate at once: `base` is what the writer saw, `current` what is stored by now. */
export const mergeJournalArt = (base: JournalArt, incoming: JournalArt, current = emptyJournalArt()): JournalArt => {
  const pages = { ...current.pages }
  for (const key of Object.keys({ ...base.pages, ...incoming.pages })) {
    if (!differs(base.pages[key], incoming.pages[key])) continue
    pages[key] = mergeStickerItems(base.pages[key], incoming.pages[key], current.pages[key])
  }
  return {
    ...current,
    style: base.style === incoming.style ? current.style : incoming.style,
    assets: mergeStickerItems(base.assets, incoming.assets, current.assets),
    pages,
  }
}
