import { isDateText, localToday } from '#src/runtime/basics/date-rules'
import { saveOrUndo } from '#src/runtime/basics/save-or-undo'
import { cutText } from '#src/runtime/basics/text-rules'
import { textOf } from '#src/runtime/basics/value-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { Note } from '#src/runtime/types'
import { addEntry } from '../add-entry'

/** Under a journal page that a role wrote. */
export type RoleSignature = Required<Pick<Note, 'authorName' | 'characterId' | 'replyTo'>> & { author: 'character' }

const dayOf = (given: unknown, now: number): string => {
  const date = textOf(given).slice(0, 10) || localToday(now)
  if (!isDateText(date)) throw new Error('日期格式不正确')
  return date
}

const isRolesPage = ({ kind, author }: Note): boolean => kind === 'diary' && author === 'character'

/** A role changes only what it wrote itself. A page that is gone is written anew. */
const pageNamedBy = (notes: Note[], id: unknown, { characterId }: RoleSignature): Note | undefined => {
  const page = notes.find((note) => note.id === id)
  if (!page || (isRolesPage(page) && page.characterId === characterId)) return page
  throw new Error('只能改你自己写的日记，这一篇不行。要另写一篇，就不填 id')
}

/** Models make the same call twice now and then, and so does a reply that is written anew. */
const isSame = (one: Note, other: Note): boolean =>
  isRolesPage(one) &&
  (['characterId', 'date', 'title', 'content'] as const).every((field) => one[field] === other[field]) &&
  (one.replyTo || '') === other.replyTo

/**
 * Writes a note or a journal page. The user has one page a day; a role writes a new one each time, unless it names the
 * page that it changes. Nobody writes over another's words.
 */
export const writeNote = async (
  rt: Runtime,
  input: Record<string, unknown>,
  signature?: RoleSignature,
): Promise<{ note: Note; updated: boolean }> => {
  const now = rt.phone.clock.now()
  const { notes } = rt.records.db()
  const named = signature && pageNamedBy(notes, input.id, signature)
  const kind = named || input.kind === 'diary' ? 'diary' : 'note'
  const date = kind === 'diary' ? dayOf(input.date, now) : ''
  const title = cutText(textOf(input.title), 80)
  const content = cutText(textOf(input.content), 10_000)

  const ofDay = notes.filter((note) => kind === 'diary' && note.kind === kind && note.date === date)
  const usersOwn = signature ? [] : ofDay.filter((note) => !isRolesPage(note))
  // A day written on a phone may hold a page of the user's with every role.
  const page = named ?? usersOwn.find(({ id }) => id === input.id) ?? usersOwn[0]
  if (page) {
    const before = { ...page }
    Object.assign(page, {
      title: title || page.title || '今天',
      content: content || page.content,
      updatedAt: now,
    })
    await saveOrUndo(rt.records.persistDb(), () => Object.assign(page, before))
    return { note: page, updated: true }
  }
  const note: Note = {
    id: rt.newId(),
    title: title || '未命名笔记',
    content,
    kind,
    date,
    ...(kind === 'diary' && signature),
    createdAt: now,
  }
  const written = ofDay.find((one) => isSame(one, note))
  if (!written) await addEntry(rt, 'notes', note)
  return { note: written ?? note, updated: false }
}
