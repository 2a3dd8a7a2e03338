import { recordOf, textOf } from '#src/runtime/basics/value-rules'

/** `VEMO_UPDATE_URL`, `VEMO_WEB_UPDATE_URL` and `VEMO_RETIRED_UPDATE_HOSTS` of the environment in which the page was built. */
declare const DEPLOYED_UPDATES: { android: string; web: string; retiredHosts: string[] } | undefined

const deployed = typeof DEPLOYED_UPDATES === 'object' ? DEPLOYED_UPDATES : { android: '', web: '', retiredHosts: [] }

export const ANDROID_UPDATE_SOURCE = deployed.android
export const WEB_UPDATE_SITE = deployed.web

/** A build may come without a site; people can still enter one. */
export const NO_UPDATE_SITE = '这个版本没有自己的更新网站'

export const SOURCE_KEY = 'vemo_update_source'
export const DISMISSED_KEY = 'vemo_update_dismissed_code'

export interface UpdateManifest {
  versionCode: number
  versionName: string
  /** Absolute. */
  apkUrl: string
  notes?: unknown
}

const hasLogin = ({ username, password }: URL): boolean => Boolean(username || password)

/** Over an open line anybody on the way could put another app in the place of ours. */
export const manifestUrlFor = (source: string): URL => {
  const typed = source.trim()
  if (!typed) throw new Error('更新网站地址为空')
  let url: URL
  try {
    url = new URL(/^[a-z][a-z\d+.-]*:\/\//i.test(typed) ? typed : `https://${typed}`)
  } catch {
    throw new Error('更新网站地址无法识别')
  }
  if (url.protocol !== 'https:') throw new Error('更新网站必须使用 https 地址')
  if (hasLogin(url)) throw new Error('更新网站地址里不能带账号和密码')
  if (!/\.json$/i.test(url.pathname)) url.pathname = `${url.pathname.replace(/\/$/, '')}/version.json`
  url.hash = ''
  return url
}

export const updateSource = (stored?: string | null, retiredHosts: string[] = deployed.retiredHosts): string => {
  if (!stored) return ANDROID_UPDATE_SOURCE
  try {
    // Sources of that time may be http.
    const { hostname } = manifestUrlFor(stored.replace(/^\s*http:/i, 'https:'))
    return retiredHosts.includes(hostname) ? ANDROID_UPDATE_SOURCE : stored
  } catch {
    return stored
  }
}

export const isBuildNumber = (value: unknown): value is number => Number.isSafeInteger(value) && Number(value) >= 1

const isFilled = (value: unknown): value is string => typeof value === 'string' && value.trim() !== ''

const httpsAddress = (address: string, base: URL | string): URL | undefined => {
  try {
    const url = new URL(address.trim(), base)
    return url.protocol === 'https:' ? url : undefined
  } catch {
    return undefined
  }
}

export const validateManifest = (given: unknown, address: URL | string): UpdateManifest => {
  const { versionCode, versionName, apkUrl } = recordOf(given)
  if (!isBuildNumber(versionCode) || !isFilled(versionName)) throw new Error('更新站没有返回有效的版本信息')
  if (!isFilled(apkUrl)) throw new Error('更新站暂未提供安装包')
  const apk = httpsAddress(apkUrl, address)
  if (!apk || hasLogin(apk) || !/\.apk$/i.test(apk.pathname)) throw new Error('更新站返回的安装包地址无效')
  return { ...recordOf(given), versionCode, versionName, apkUrl: apk.href }
}

export const resolveApkUrl = (apkUrl: unknown, manifestUrl: URL | string): string => {
  const url = httpsAddress(textOf(apkUrl), manifestUrl)
  if (!url) throw new Error('APK 下载地址不是安全的网页链接')
  return url.href
}
