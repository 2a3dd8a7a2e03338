import { parseJson } from '#src/runtime/basics/loose-json-rules'
import { cutText } from '#src/runtime/basics/text-rules'
import { isRecord, messageOf, numberOf, recordOf, textOf } from '#src/runtime/basics/value-rules'
import { pause, within } from '#src/runtime/basics/within'
import type { Runtime } from '#src/runtime/runtime'

const NOTION_API = 'https://api.notion.com/v1'

const REQUEST_GAP_MS = 360
const TRIES = 4
const TIME_LIMIT_MS = 60_000

export type NotionObject = Record<string, unknown>

/** A refusal fails with an error that carries its `status`. */
export type NotionRequest = (path: string, options?: { method?: string; body?: object }) => Promise<NotionObject>

const refusalText = (status: number, detail: string): string => {
  if (status === 401) return `Notion 拒绝了这个 Token（401）：${detail}`
  if (status === 404) return `Notion 找不到这个页面，或者你还没把它分享给这个集成（404）：${detail}`
  return `Notion 返回错误 ${status}：${detail}`
}

/** Answers how to ask with a token. All requests of the app share one pace. */
export const createNotionClient = ({ phone }: Pick<Runtime, 'phone'>) => {
  let nextSlot = 0

  /** The slot is taken before the wait: two that waited for the same moment would start together. */
  const waitNotionSlot = async () => {
    const now = phone.clock.now()
    const slot = Math.max(now, nextSlot)
    nextSlot = slot + REQUEST_GAP_MS
    if (slot > now) await pause(phone.clock, slot - now)
  }

  const send = async (url: string, init: RequestInit) => {
    const response = await phone.fetch(url, init)
    return { response, text: await response.text() }
  }

  return (token: string): NotionRequest => {
    /** Errors reach the screen and the roles' models. */
    const withoutToken = (text: string) => text.split(token).join('***')
    const headers = {
      Authorization: `Bearer ${token}`,
      'Notion-Version': '2025-09-03',
      'Content-Type': 'application/json',
    }

    return async (path, { method = 'GET', body } = {}) => {
      for (let tried = 1; tried <= TRIES; tried++) {
        await waitNotionSlot()
        const sent = send(NOTION_API + path, { method, headers, ...(body && { body: JSON.stringify(body) }) })
        const reply = await within(phone.clock, TIME_LIMIT_MS, sent).catch((error) => {
          throw new Error(withoutToken(messageOf(error)))
        })
        if (reply === 'late') throw new Error('Notion 没有及时回答，稍后再试一次')

        const { ok, status, headers: told } = reply.response
        if (status === 429) {
          const seconds = numberOf(told.get('Retry-After'))
          if (tried < TRIES) await pause(phone.clock, 1000 * (seconds > 0 ? seconds : 2))
          continue
        }
        const answer = parseJson(reply.text)
        if (ok && isRecord(answer)) return answer
        if (ok) throw new Error('Notion 的回答无法识别')
        const detail = textOf(recordOf(answer).message) || reply.text || `HTTP ${status}`
        throw Object.assign(new Error(refusalText(status, cutText(withoutToken(detail), 500))), { status })
      }
      throw new Error('Notion 一直在限速，稍后再试一次')
    }
  }
}
