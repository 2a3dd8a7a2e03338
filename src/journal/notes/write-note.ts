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
  const kind = input.kind === 'diary' ? 'diary' : 'note'
  const date = kind === 'diary' ? dayOf(input.date, now) : ''
  const title = cutText(textOf(input.title), 80)
  const content = cutText(textOf(input.content), 10_000)

  const { notes } = rt.records.db()
  const own = notes.filter(({ author, characterId, ...note }) => {
    const isByWriter = author === 'character' ? characterId === signature?.characterId : !signature
    return kind === 'diary' && note.kind === kind && isByWriter
  })
  const ofDay = own.filter((note) => note.date === date)
  const isNamed = ({ id }: Note) => id === input.id
  /** Models make the same call twice now and then. */
  const isRepeated = (note: Note) => note.content === content && (note.replyTo ?? '') === signature?.replyTo
  // A day written on a phone may hold a page of the user's with every role.
  const page = signature ? (own.find(isNamed) ?? ofDay.find(isRepeated)) : (ofDay.find(isNamed) ?? ofDay[0])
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
  await addEntry(rt, 'notes', note)
  return { note, updated: false }
}
