import { expect, test, vi } from 'vitest'
import { simulatePhone } from '#dev/phone/simulate-phone'
import { chooseStore } from '#src/ui/stored/local-store'
import * as rules from '../../updates/manifest-rules'
import { AUTO_CHECK_INTERVAL_MS, checkAndroidUpdate, maybeAutoPromptAndroidUpdate } from './android-check'

const MANIFEST = { versionCode: 43, versionName: '3.13', apkUrl: 'vemo.APK' }

test('addresses lead to the manifest, over https only', () => {
  expect(rules.manifestUrlFor(' a.test/app/?x=1#y ').href).toBe('https://a.test/app/version.json?x=1')
  expect(rules.manifestUrlFor('https://a.test/V.JSON').href).toBe('https://a.test/V.JSON')
  expect(rules.manifestUrlFor('a.test:8443').href).toBe('https://a.test:8443/version.json')
  expect(rules.updateSource('http://old.test/x', ['old.test'])).toBe(rules.ANDROID_UPDATE_SOURCE)
  for (const source of ['http://a.test', 'ftp://a.test', 'javascript:alert(1)', '']) {
    expect(() => rules.manifestUrlFor(source)).toThrow()
  }
  expect(() => rules.manifestUrlFor('https://me:pw@a.test')).toThrow('账号')
  expect(() => rules.resolveApkUrl('http://a.test/a.apk', 'https://a.test/')).toThrow('不是安全的网页链接')
})

test.each([
  [{ versionCode: '12' }, '没有返回有效的版本信息'],
  [{ apkUrl: ' ' }, '暂未提供安装包'],
  [{ apkUrl: 'vemo.zip' }, '安装包地址无效'],
  [{ apkUrl: 'http://a.test/vemo.apk' }, '安装包地址无效'],
  [{ apkUrl: 'https://me@a.test/vemo.apk' }, '安装包地址无效'],
])('a manifest with %o is refused', (fault, sentence) => {
  expect(() => rules.validateManifest({ ...MANIFEST, ...fault }, 'https://a.test/')).toThrow(sentence)
})

test('a site that never answers is given up', async () => {
  const phone = simulatePhone({ platform: 'android', answers: { http: () => new Promise(() => {}) } })
  const failure = expect(checkAndroidUpdate(phone, 'a.test')).rejects.toThrow('连接更新站超时')
  await phone.advance(15_000)
  await failure
})

test('asks by itself every six hours at most, and not for a version that was skipped', async () => {
  const manifest = { ...MANIFEST }
  const http = vi.fn(async () => Response.json(manifest))
  const phone = simulatePhone({ platform: 'android', answers: { http } })
  const store = chooseStore(() => undefined as never)
  store.setItem(rules.SOURCE_KEY, 'a.test')
  const promptAfter = async (ms: number) => {
    await phone.advance(ms)
    return maybeAutoPromptAndroidUpdate(phone, store, async () => {})
  }
  expect([await promptAfter(0), await promptAfter(AUTO_CHECK_INTERVAL_MS - 1)]).toEqual([true, false])
  expect(http).toHaveBeenCalledOnce()
  store.setItem(rules.DISMISSED_KEY, '43')
  expect(await promptAfter(1)).toBe(false)
  manifest.versionCode = 44
  expect(await promptAfter(AUTO_CHECK_INTERVAL_MS)).toBe(true)
})
