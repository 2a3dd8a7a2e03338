import type { ChatTurnResult, Conversation, FullConversation } from '#src/agent/types'
import type { DatedAnniversary } from '#src/journal/anniversary-rules'
import type { RelationshipImprint, RelationshipQuestion } from '#src/relations/types'
import { recordOf } from './basics/value-rules'
import type { Runtime } from './runtime'
import type { Anniversary, CalendarEvent, Mood, Note } from './types'

interface Done {
  ok: true
}

/** What each path answers. Two of one list belong together: `/notes?kind=diary` is `GET /notes`. */
export interface LocalAnswers {
  'GET /conversations': Conversation[]
  /** Its role becomes the active one. */
  'GET /conversations/<id>': FullConversation
  'PATCH /conversations/<id>': Conversation
  'DELETE /conversations/<id>': Done
  'POST /chat': ChatTurnResult
  'POST /tts': Done
  'GET /memory': { characterId: string; content: string }
  'PUT /memory': Done & { characterId: string }
  'GET /notes': Note[]
  'POST /notes': Note
  'DELETE /notes/<id>': Done
  'GET /calendar-events': CalendarEvent[]
  'POST /calendar-events': CalendarEvent
  'DELETE /calendar-events/<id>': Done
  'GET /moods': Mood[]
  'POST /moods': Mood
  'DELETE /moods/<id>': Done
  'GET /anniversaries': DatedAnniversary[]
  'POST /anniversaries': Anniversary
  'DELETE /anniversaries/<id>': Done
  'GET /relationship-imprints': RelationshipImprint[]
  'POST /relationship-imprints': RelationshipImprint
  'GET /relationship-questions': RelationshipQuestion[]
  'POST /relationship-questions': RelationshipQuestion
  'DELETE /relationship-questions/<id>': Done
}

export interface LocalRequest {
  /** The last part of a path that names one record. */
  id: string
  query: URLSearchParams
  body: Record<string, unknown>
}

/** What each path does for the active role. */
export type Routes = {
  [Name in keyof LocalAnswers]?: (request: LocalRequest) => LocalAnswers[Name] | Promise<LocalAnswers[Name]>
}

type PlaceOf<Path extends string> = Path extends `${infer Place}?${string}` ? Place : Path
type NameOf<Method extends string, Place extends string> = Place extends `/${infer List}/${string}`
  ? `${Method} /${List}/<id>`
  : `${Method} ${Place}`
type AnswerTo<Name extends string> = Name extends keyof LocalAnswers ? LocalAnswers[Name] : unknown

export type Request = <Path extends string, Method extends string = 'GET'>(
  path: Path,
  options?: { method?: Method; body?: Record<string, unknown> | string },
) => Promise<AnswerTo<NameOf<Method, PlaceOf<Path>>>>

const bodyOf = (body: Record<string, unknown> | string | undefined): Record<string, unknown> =>
  recordOf(typeof body === 'string' && body ? JSON.parse(body) : body)

/** One REST-shaped way for screens into the lists of the data record. Nothing leaves the page. */
export const createLocalRouter = (rt: Runtime): Request => {
  const request = async (path: string, { method = 'GET', body }: Parameters<Request>[1] = {}) => {
    const [place = '', search] = path.split('?')
    const [, list, ...rest] = place.split('/')
    const id = rest.pop()
    const name = `${method.toUpperCase()} /${list}${id === undefined ? '' : '/<id>'}`
    const route = rt.joins.routes[name as keyof LocalAnswers]
    if (!route) throw new Error(`本地 API 尚未实现：${method.toUpperCase()} ${place}`)
    return route({ id: decodeURIComponent(id ?? ''), query: new URLSearchParams(search), body: bodyOf(body) })
  }
  return request as Request
}
