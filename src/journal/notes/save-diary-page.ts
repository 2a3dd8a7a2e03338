import { isDateText, localToday } from '#src/runtime/basics/date-rules'
import { saveOrUndo } from '#src/runtime/basics/save-or-undo'
import { cutText } from '#src/runtime/basics/text-rules'
import { shortText, textOf } from '#src/runtime/basics/value-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { Note } from '#src/runtime/types'

/** The journal keeps a page for each who writes: the user edits only pages of their own. */
const pageToEdit = (rt: Runtime, id: string): Note | undefined => {
  if (!id) return undefined
  const page = rt.records.db().notes.find((note) => note.kind === 'diary' && note.id === id)
  if (!page) throw new Error('日记已不存在，请刷新')
  const foreign = page.characterId && page.characterId !== rt.roles.activeRoleId()
  if (page.author === 'character' || foreign) throw new Error('不能修改他的正文')
  return page
}

/** Saves a page that the user wrote in the journal with the active role (phone apps). */
export const saveDiaryPage = async (rt: Runtime, body: Record<string, unknown>): Promise<Note> => {
  const content = shortText(body.content, 10_000)
  if (!content) throw new Error('先写下一点今天的事')
  const now = rt.phone.clock.now()
  const date = textOf(body.date) || localToday(now)
  if (!isDateText(date)) throw new Error('日期格式不正确')
  const old = pageToEdit(rt, textOf(body.id))
  const signed = old
    ? { author: old.author ?? 'legacy', authorName: old.authorName ?? '以前的日记' }
    : { author: 'user' as const, authorName: rt.records.settings().character.userName || '我' }
  const page: Note = {
    ...old,
    ...signed,
    id: old?.id ?? rt.newId(),
    kind: 'diary',
    date,
    title: cutText(textOf(body.title) || `${date} 的日记`, 80),
    content,
    characterId: old?.characterId ?? rt.roles.activeRoleId(),
    createdAt: old?.createdAt ?? now,
    updatedAt: now,
  }
  const { notes } = rt.records.db()
  if (old) notes[notes.indexOf(old)] = page
  else notes.push(page)
  await saveOrUndo(rt.records.persistDb(), () => {
    // The page on the screen keeps the text, so that the user can save it again.
    const db = rt.records.db()
    db.notes = db.notes.flatMap((note) => (note !== page ? note : (old ?? [])))
  })
  return { ...page }
}
