import { beforeEach, expect, test, vi } from 'vitest'
import { createTestRuntime } from '#dev/phone/apps/test-runtime'
import { SETTINGS_STORE_KEY } from '../records/records'

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

const withFeatures = (stored: Record<string, unknown>) => {
  const { rt, phone } = createTestRuntime({ stored })
  const happened: string[] = []
  const note = (what: string) => () => void happened.push(what)
  rt.joins.startSteps = [
    () => {
      throw new Error('a feature that fails')
    },
    note('start step'),
  ]
  phone.events.on('morvik-ready', note('ready'))
  rt.startUp.afterReady(() => Promise.reject(new Error('a task that fails')))
  rt.startUp.afterReady(() => happened.push(`task, ready ${rt.startUp.isReady()}`))
  rt.joins.pageShown = [note('page shown')]
  rt.joins.delayedJobs = [
    { delay: 300, tag: 'late', run: note('late job') },
    { delay: 200, tag: 'early', run: ({ rosterWasStored }) => happened.push(`early job, roster ${rosterWasStored}`) },
  ]
  return { rt, phone, happened }
}

test.each([
  { stored: { [SETTINGS_STORE_KEY]: { profiles: [{ id: 'lin' }] } }, roster: true },
  { stored: { [SETTINGS_STORE_KEY]: '{"profiles":[{"id":"li' }, roster: false },
  { stored: {}, roster: false },
])('features join the start in its order; a roster that fell back is told ($roster)', async ({ stored, roster }) => {
  const { rt, phone, happened } = withFeatures(stored)
  const ready = rt.startUp.ready()
  phone.hide()
  phone.show()
  expect(await ready).toEqual(rt.records.settings())
  phone.hide()
  phone.show()
  await phone.advance(300)
  expect(happened).toEqual([
    'start step',
    'ready',
    'task, ready true',
    'page shown',
    `early job, roster ${roster}`,
    'late job',
  ])
  expect(rt.startUp.ready()).toBe(ready)
})

test('after a failed start nothing of it goes on', async () => {
  const { rt, phone, happened } = withFeatures({})
  phone.native.fail({ method: 'get', how: 'reject' })
  await expect(rt.startUp.ready()).rejects.toThrow('读取本地存储失败')
  phone.hide()
  phone.show()
  await phone.advance(300)
  expect(happened).toEqual([])
  expect(rt.startUp.isReady()).toBe(false)
})
