import type { HeartTraceState } from '#src/role-phone/types'
import { isRecord, listOf, nonNegative, numberOf, textOf } from '#src/runtime/basics/value-rules'
import { arrivalTime } from '../arrival-rules'
import type { OfflinePushSettings } from '../types'

/** `VEMO_PUSH_BACKEND_URL` of the environment in which the page was built. */
declare const DEPLOYED_BACKEND_URL: string | undefined

/** Only offered in the form: nothing goes there before the user has paired with it. */
export const DEFAULT_BACKEND_URL = typeof DEPLOYED_BACKEND_URL === 'string' ? DEPLOYED_BACKEND_URL : ''

export const BACKEND_TIME_LIMIT_MS = 70_000
export const CREDENTIAL_VERSION = 3

export const isPaired = ({ endpoint, accessKey, installId }: OfflinePushSettings = {}): boolean =>
  Boolean(endpoint && accessKey && installId)

/** What the backend has made while the app was closed. */
export interface OfflinePushEvent {
  id: string
  characterId: string
  kind: string
  title: string
  text: string
  at: number
  /** Of a heart trace: "daily:<day>" or "idle:<ms>". */
  triggerKey: string
  callState: string
  answeredAt: number
  connectedAt: number
}

export const readEvents = (list: unknown, now: number): OfflinePushEvent[] =>
  listOf(list)
    .filter(isRecord)
    .filter(({ id }) => id && typeof id === 'string')
    .map((event) => ({
      id: textOf(event.id),
      characterId: textOf(event.characterId),
      kind: textOf(event.kind),
      title: textOf(event.title),
      text: textOf(event.text),
      at: arrivalTime(numberOf(event.at), now),
      triggerKey: textOf(event.triggerKey),
      callState: textOf(event.callState),
      answeredAt: nonNegative(event.answeredAt),
      connectedAt: nonNegative(event.connectedAt),
    }))

export const mayStillRing = ({ callState, at }: OfflinePushEvent, now: number): boolean =>
  !['ended', 'declined', 'failed', 'missed'].includes(callState) && now - at < 45_000

/** The state only moves forward: traces may come in any order. */
export const stateAfterTrace = (state: HeartTraceState, { at, triggerKey }: OfflinePushEvent): HeartTraceState => {
  const [, kind, key = ''] = /^(daily|idle):(.+)$/.exec(triggerKey) ?? []
  return {
    ...state,
    emotionAt: Math.max(state.emotionAt ?? 0, at),
    ...(kind === 'daily' && key > (state.dailyDay ?? '') && { dailyDay: key }),
    ...(kind === 'idle' && { idleUserAt: Math.max(state.idleUserAt ?? 0, numberOf(key)) }),
  }
}
