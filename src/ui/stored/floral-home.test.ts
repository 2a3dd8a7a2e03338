import { afterEach, expect, test, vi } from 'vitest'
import { simulatePhone } from '#dev/phone/simulate-phone'
import type { PlatformName } from '#src/platform/types'
import { phone, setPhone } from '../phone'
import {
  assertHomeEditable,
  FLORAL_HOME_CHANGED,
  floralHomeEpoch,
  isFloralHomeOn,
  setAndroidFloralHome,
  setIosFloralHome,
} from './floral-home'

const CANCELLED = '花间来信是固定主题，本次首页修改已取消'
const phoneBefore = phone()

const pageOn = (platform: PlatformName, stored: Record<string, string> = {}) => {
  const storage = {
    getItem: (key: string) => stored[key] ?? null,
    setItem: (key: string, value: string) => Object.assign(stored, { [key]: value }),
    removeItem: (key: string) => delete stored[key],
  }
  const heard: boolean[] = []
  const simulated = simulatePhone({ platform })
  simulated.events.on(FLORAL_HOME_CHANGED, ({ active }) => heard.push(active))
  setPhone(simulated)
  vi.stubGlobal('localStorage', storage)
  return { storage, stored, heard }
}

afterEach(() => {
  vi.unstubAllGlobals()
  setPhone(phoneBefore)
})

test('a change to the home of an iPhone is cancelled by a switch in between, even one that was taken back', () => {
  const { stored, heard } = pageOn('ios')
  const epoch = floralHomeEpoch()
  assertHomeEditable(epoch)
  setIosFloralHome(true)
  expect(stored).toEqual({ vemo_ios_fixed_home_v1: 'floral' })
  expect(() => assertHomeEditable()).toThrow(CANCELLED)
  setIosFloralHome(false)
  expect(() => assertHomeEditable(epoch)).toThrow(CANCELLED)
  assertHomeEditable()
  expect([stored, heard]).toEqual([{}, [true, false]])
})

test('each platform minds its own flag, and only the iPhone is guarded', () => {
  const web = pageOn('web', { vemo_web_fixed_home_v1: 'floral' })
  expect([setIosFloralHome(true), setAndroidFloralHome(true), isFloralHomeOn()]).toEqual([false, false, false])
  expect(web.heard).toEqual([])

  pageOn('android', { vemo_ios_fixed_home_v1: 'floral' })
  const epoch = floralHomeEpoch()
  expect([isFloralHomeOn(), setAndroidFloralHome(true), isFloralHomeOn()]).toEqual([false, true, true])
  assertHomeEditable(epoch)
})

test('a switch that the storage refuses has not happened', () => {
  const { storage, heard } = pageOn('ios')
  const epoch = floralHomeEpoch()
  storage.setItem = () => {
    throw new Error('QuotaExceededError')
  }
  expect(() => setIosFloralHome(true)).toThrow('QuotaExceededError')
  assertHomeEditable(epoch)
  expect(heard).toEqual([])
})
