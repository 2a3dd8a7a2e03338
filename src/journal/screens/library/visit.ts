import { messageOf } from '#src/runtime/basics/value-rules'
import type { ImageLibraryItem, LibraryJournalTarget } from '../../types'

/** One showing of the library, from its opening until it is closed. What ends later finds it no longer open. */
export interface Visit {
  readonly roleId: string
  readonly pick?: (imageId: string) => unknown
  items: ImageLibraryItem[]
  filter: 'all' | ImageLibraryItem['source']
  /** So many pictures of the list are drawn. */
  drawn: number
  /** Empty in the list. */
  selectedId: string
  /** What is unfolded under the actions: the places for a background, or the journal's pages. */
  options?: 'background' | LibraryJournalTarget[]
  status: string
  busy: boolean
  /** What the page can load of a stored picture, as far as that is known. */
  readonly addresses: Map<string, string>

  isOpen(): boolean
  close(): void
  /** Shows the fields above as they stand. */
  paint(): void
  /** Reads the library anew, and shows that picture or, without one, the list. */
  show(selectedId: string, status?: string): void
}

export const listedItems = ({ items, filter }: Visit): ImageLibraryItem[] =>
  items.filter(({ source }) => filter === 'all' || source === filter)

export const say = (visit: Visit, status: string): void => {
  visit.status = status
  visit.paint()
}

/** One action at a time: the controls rest meanwhile, and a failure goes to the status line. */
export const whileBusy = async (visit: Visit, action: () => unknown): Promise<void> => {
  if (visit.busy) return
  // A control that rests loses the focus.
  const pressed = document.activeElement as HTMLElement | null
  visit.busy = true
  say(visit, '')
  try {
    await action()
  } catch (error) {
    visit.status = messageOf(error) || '操作未完成，请重试'
  }
  visit.busy = false
  visit.paint()
  if (visit.isOpen() && pressed?.matches('button')) pressed.focus({ preventScroll: true })
}
