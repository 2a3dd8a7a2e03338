import { bareAddress, djb2 } from '#src/runtime/basics/text-rules'
import { recordOf, shortText, textOf } from '#src/runtime/basics/value-rules'
import { DEFAULT_SERVER_URL } from '#src/runtime/records/settings-rules'
import type { Settings } from '#src/runtime/types'

/** How to reach the companion server, as the user set it up. */
export interface ServerConnection {
  /** Server push is on. Some features need only the connection. */
  enabled: boolean
  baseUrl: string
  token: string
}

/** Names the account for which something is noted: another server gives the same ids to other things. */
export const placeOf = ({ baseUrl, token }: Pick<ServerConnection, 'baseUrl' | 'token'>): string =>
  `${baseUrl}|${djb2(token).toString(36)}`

export const SERVER_TIME_LIMIT_MS = 15_000

export const SERVER_PUSHES = '已启用：TA 的主动消息由服务器推送。'

export const serverAddress = (typed: string): string => bareAddress(typed) || bareAddress(DEFAULT_SERVER_URL)

export const isHttps = (address: string): boolean => /^https:\/\//i.test(address)

/** 32 random bytes as base64url. Once it is registered, it is the user's token. */
export const makeDeviceCredential = (source: { randomBytes(count: number): Uint8Array }): string =>
  btoa(String.fromCharCode(...source.randomBytes(32)))
    .replace(/\+/g, '-')
    .replace(/\//g, '_')
    .replace(/=+$/, '')

export const serverPushSettings = ({ serverPush }: Pick<Settings, 'serverPush'>): ServerConnection => ({
  enabled: serverPush.enabled === true,
  baseUrl: serverAddress(serverPush.baseUrl),
  token: serverPush.token.trim(),
})

/** Whether requests may go out: the user's token never leaves over an open line. */
export const canConnect = ({ baseUrl, token }: ServerConnection): boolean => isHttps(baseUrl) && token !== ''

/** A refusal of the server, with what clients tell apart. */
export interface ServerError extends Error {
  status: number
  code: string
}

export const serverResponseError = (status: number, body: unknown): ServerError => {
  const { error, message } = recordOf(body)
  const { code, message: reason } = recordOf(error)
  const text = shortText(reason, 120) || shortText(message, 120)
  return Object.assign(new Error(`服务端返回 ${status}${text && `：${text}`}`), { status, code: textOf(code) })
}
