import { deepClone } from '#src/runtime/basics/clone-rules'
import { newestFirst } from '#src/runtime/basics/list-rules'
import { saveOrUndo } from '#src/runtime/basics/save-or-undo'
import { cutText } from '#src/runtime/basics/text-rules'
import { clamp, numberOf, shortText, textOf } from '#src/runtime/basics/value-rules'
import type { Routes } from '#src/runtime/local-router'
import type { Runtime } from '#src/runtime/runtime'
import type { RelationshipImprint, RelationshipQuestion } from '../../types'
import { readImprintKind, readImprintLevel } from './imprint-rules'

/** Of all roles together. */
const MOST_IMPRINTS = 200
const MOST_QUESTIONS = 500

/** Two texts are one card when only spaces and letter case differ. */
const sameText = (text: string): string => text.replace(/\s+/g, '').toLowerCase()

const actorOf = (value: unknown) => (value === 'assistant' ? 'assistant' : 'user')

export const createImprintRoutes = (rt: Runtime): Routes => {
  const isOwn = ({ characterId }: { characterId: string }) => characterId === rt.roles.activeRoleId()

  const ownEntries = <Entry extends RelationshipImprint | RelationshipQuestion>(list: Entry[]): Entry[] =>
    newestFirst(deepClone(list.filter(isOwn)))

  /** The oldest entries make room. What could not be saved goes again, so that a second try does not leave two. */
  const add = async <Entry>(list: Entry[], entry: Entry, most: number): Promise<Entry> => {
    const dropped = list.splice(0, Math.max(0, list.length + 1 - most))
    list.push(entry)
    await saveOrUndo(rt.records.persistDb(), () => {
      list.splice(list.indexOf(entry), 1)
      list.unshift(...dropped)
    })
    return { ...entry }
  }

  return {
    'GET /relationship-imprints': ({ query }) =>
      ownEntries(rt.records.db().relationshipImprints).slice(0, clamp(numberOf(query.get('limit'), 40), 1, 200)),

    // A role may answer so late that another one is active by then: the card says whose it is.
    'POST /relationship-imprints': ({ body }) => {
      const imprint: RelationshipImprint = {
        id: rt.newId(),
        characterId: rt.roles.requireRole(textOf(body.characterId) || undefined).id,
        kind: readImprintKind(body.kind),
        actor: actorOf(body.actor),
        level: readImprintLevel(body.level),
        prompt: cutText(textOf(body.prompt), 500),
        answer: cutText(textOf(body.answer), 2000),
        status: body.status === 'skipped' ? 'skipped' : 'completed',
        createdAt: rt.phone.clock.now(),
      }
      return add(rt.records.db().relationshipImprints, imprint, MOST_IMPRINTS)
    },

    'GET /relationship-questions': () => ownEntries(rt.records.db().relationshipQuestions),

    'POST /relationship-questions': ({ body }) => {
      const text = shortText(body.text, 500)
      if (!text) throw new Error('先写下一枚印记')
      const { relationshipQuestions } = rt.records.db()
      const known = relationshipQuestions.some(
        (question) => isOwn(question) && sameText(question.text) === sameText(text),
      )
      if (known) throw new Error('这枚印记已经在题库里了')
      const question: RelationshipQuestion = {
        id: rt.newId(),
        characterId: rt.roles.activeRoleId(),
        kind: readImprintKind(body.kind),
        level: readImprintLevel(body.level),
        text,
        source: actorOf(body.source),
        createdAt: rt.phone.clock.now(),
      }
      return add(relationshipQuestions, question, MOST_QUESTIONS)
    },

    'DELETE /relationship-questions/<id>': async ({ id }) => {
      const db = rt.records.db()
      db.relationshipQuestions = db.relationshipQuestions.filter((question) => question.id !== id || !isOwn(question))
      await rt.records.persistDb()
      return { ok: true }
    },
  }
}
