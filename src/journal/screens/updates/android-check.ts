import type { Phone } from '#src/platform/phone'
import { HOUR_MS } from '#src/runtime/basics/date-rules'
import { parseJson } from '#src/runtime/basics/loose-json-rules'
import type { LocalStore } from '#src/ui/stored/local-store'
import {
  DISMISSED_KEY,
  isBuildNumber,
  manifestUrlFor,
  SOURCE_KEY,
  type UpdateManifest,
  updateSource,
  validateManifest,
} from '../../updates/manifest-rules'

export const AUTO_CHECK_INTERVAL_MS = 6 * HOUR_MS
export const CHECK_FAILED = '检查失败，请检查网络后重试'
const LAST_CHECK_KEY = 'vemo_update_last_auto_check'
const TIME_LIMIT_MS = 15_000

const fetchManifest = async (phone: Phone, address: URL, signal: AbortSignal): Promise<unknown> => {
  const response = await phone
    .fetch(address.href, { cache: 'no-store', signal, headers: { Accept: 'application/json' } })
    .catch(() => {
      throw new Error(CHECK_FAILED)
    })
  if (!response.ok) throw new Error(`更新站暂时无法访问（${response.status}）`)
  const body = parseJson(await response.text())
  if (body === undefined) throw new Error('更新站未返回版本清单，可能需要登录或地址不正确')
  return body
}

export const checkAndroidUpdate = async (phone: Phone, source: string): Promise<UpdateManifest> => {
  const address = manifestUrlFor(source)
  address.searchParams.set('_vemo_check', String(phone.clock.now()))
  const request = new AbortController()
  const body = await new Promise((resolve, reject) => {
    const cancel = phone.clock.after(TIME_LIMIT_MS, () => {
      reject(new Error('连接更新站超时，请检查网络后重试'))
      request.abort()
    })
    fetchManifest(phone, address, request.signal).then(resolve, reject).finally(cancel)
  })
  return validateManifest(body, address)
}

export const installedVersion = async (phone: Phone): Promise<{ version: string; build: number }> => {
  const info = await phone.plugins.App.getInfo().catch(() => undefined)
  const build = Number(info?.build)
  if (!info || !isBuildNumber(build)) throw new Error('无法读取已安装版本，请重新打开 Vemo 后再试')
  return { version: info.version, build }
}

/** Whether the dialog was opened. A check that fails shows nothing, and waits as long as one that succeeds. */
export const maybeAutoPromptAndroidUpdate = async (
  phone: Phone,
  store: LocalStore,
  show: () => Promise<unknown>,
): Promise<boolean> => {
  try {
    const now = phone.clock.now()
    const since = now - Number(store.getItem(LAST_CHECK_KEY))
    // A clock that was set back must not silence it until then.
    if (since >= 0 && since < AUTO_CHECK_INTERVAL_MS) return false
    store.setItem(LAST_CHECK_KEY, String(now))
    const { build } = await installedVersion(phone)
    const { versionCode } = await checkAndroidUpdate(phone, updateSource(store.getItem(SOURCE_KEY)))
    if (versionCode <= build || String(versionCode) === store.getItem(DISMISSED_KEY)) return false
    show().catch(() => {})
    return true
  } catch {
    return false
  }
}
