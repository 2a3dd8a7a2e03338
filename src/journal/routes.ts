import { localToday } from '#src/runtime/basics/date-rules'
import { clamp, numberOf, shortText, textOf } from '#src/runtime/basics/value-rules'
import type { Routes } from '#src/runtime/local-router'
import type { Runtime } from '#src/runtime/runtime'
import type { Anniversary, Mood, Note } from '#src/runtime/types'
import { addEntry } from './add-entry'
import { decorateAnniversary } from './anniversary-rules'
import { listCalendarEvents, saveCalendarEvent } from './calendar/calendar'
import { saveDiaryPage } from './notes/save-diary-page'
import { writeNote } from './notes/write-note'

const newestDayFirst =
  <Entry>(dayOf: (entry: Entry) => string) =>
  (one: Entry, other: Entry): number =>
    dayOf(one) < dayOf(other) ? 1 : dayOf(one) > dayOf(other) ? -1 : 0

export const createJournalRoutes = (rt: Runtime): Routes => {
  const onPhone = rt.phone.platform !== 'web'
  const isOwn = ({ characterId }: { characterId?: string }) => characterId === rt.roles.activeRoleId()
  /** In the phone apps a diary page belongs to the journal with one role. */
  const isForeignPage = (note: Note) => onPhone && note.kind === 'diary' && !isOwn(note)

  return {
    'GET /notes': ({ query }) => {
      const kind = query.get('kind')
      return rt.records
        .db()
        .notes.filter((note) => (!kind || (note.kind || 'note') === kind) && !isForeignPage(note))
        .map((note) => ({ ...note }))
        .sort(newestDayFirst((note) => note.date || String(note.createdAt)))
    },

    'POST /notes': async ({ body }) =>
      onPhone && body.kind === 'diary' ? saveDiaryPage(rt, body) : { ...(await writeNote(rt, body)).note },

    'DELETE /notes/<id>': async ({ id }) => {
      const db = rt.records.db()
      if (db.notes.some((note) => note.id === id && isForeignPage(note))) throw new Error('这篇手帐属于另一个角色')
      db.notes = db.notes.filter((note) => note.id !== id)
      await rt.records.persistDb()
      return { ok: true }
    },

    'GET /calendar-events': ({ query }) =>
      listCalendarEvents(rt, { startAt: query.get('startAt'), endAt: query.get('endAt') }),

    'POST /calendar-events': async ({ body }) => ({
      ...(await saveCalendarEvent(rt, body, rt.roles.activeRoleId())).event,
    }),

    /** From the app's own calendar, which a browser has. */
    'DELETE /calendar-events/<id>': async ({ id }) => {
      const db = rt.records.db()
      db.calendarEvents = db.calendarEvents.filter((event) => event.id !== id)
      await rt.records.persistDb()
      rt.phone.events.emit('vemo-calendar-changed')
      return { ok: true }
    },

    'GET /moods': ({ query }) => {
      const limit = clamp(numberOf(query.get('limit'), 30), 1, 200)
      return rt.records
        .db()
        .moods.map((mood) => ({ ...mood }))
        .sort(newestDayFirst((mood) => mood.date))
        .slice(0, limit)
    },

    'POST /moods': async ({ body }) => {
      const { moods } = rt.records.db()
      const now = rt.phone.clock.now()
      const date = textOf(body.date) || localToday(now)
      const written = { emoji: textOf(body.emoji), note: shortText(body.note, 200) }
      const known = moods.find((mood) => mood.date === date)
      const mood: Mood = known
        ? Object.assign(known, written, { updatedAt: now })
        : { id: rt.newId(), date, ...written, createdAt: now }
      if (!known) moods.push(mood)
      await rt.records.persistDb()
      return { ...mood }
    },

    'DELETE /moods/<id>': async ({ id }) => {
      const db = rt.records.db()
      db.moods = db.moods.filter((mood) => mood.id !== id)
      await rt.records.persistDb()
      return { ok: true }
    },

    'GET /anniversaries': ({ query }) => {
      const day = query.get('localDate') || localToday(rt.phone.clock.now())
      return rt.records
        .db()
        .anniversaries.filter(isOwn)
        .map((anniversary) => decorateAnniversary(anniversary, day))
        .sort((one, other) => one.daysUntil - other.daysUntil)
    },

    'POST /anniversaries': async ({ body }) => {
      const anniversary: Anniversary = {
        id: rt.newId(),
        characterId: rt.roles.requireRole(textOf(body.characterId) || undefined).id,
        title: shortText(body.title, 40),
        date: textOf(body.date),
        repeat: Boolean(body.repeat),
        note: shortText(body.note, 200),
        createdAt: rt.phone.clock.now(),
      }
      await addEntry(rt, 'anniversaries', anniversary)
      return { ...anniversary }
    },

    'DELETE /anniversaries/<id>': async ({ id }) => {
      const db = rt.records.db()
      db.anniversaries = db.anniversaries.filter((anniversary) => anniversary.id !== id || !isOwn(anniversary))
      await rt.records.persistDb()
      return { ok: true }
    },
  }
}
