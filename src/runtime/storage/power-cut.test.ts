import { expect, test, vi } from 'vitest'
import { atEveryPowerCut } from '#dev/phone/power-cuts'
import { type SimulatedPhone, simulatePhone } from '#dev/phone/simulate-phone'
import { createRuntime } from '#src/app/create-runtime'

const KEY = 'morvik-agent-db-v1'
const storeOf = (phone: SimulatedPhone) => createRuntime(phone).largeStore
const [before, changed] = ['before', 'changed'].map((word) => JSON.stringify([word, '-'.repeat(263_000)]))

test.each(['file', 'preference'])('a text in a %s outlives a power cut at any moment', async (place) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
  await atEveryPowerCut({
    platform: 'android',
    before: (phone) => (place === 'file' ? storeOf(phone).setText(KEY, before!) : phone.preferences.set(KEY, before!)),
    story: async (phone) => {
      const store = storeOf(phone)
      await store.getText(KEY)
      await store.setText(KEY, changed!)
    },
    after: async (phone) => expect([before, changed]).toContain((await storeOf(phone).getText(KEY)).text),
  })
})

test.each(['file', 'preference'])(
  'a text in a %s outlives the refusal of any call, and a write that answers has happened',
  async (place) => {
    vi.spyOn(console, 'warn').mockImplementation(() => {})
    vi.spyOn(console, 'error').mockImplementation(() => {})
    for (let nth = 1, calls = 1; nth <= calls; nth += 1) {
      const earlier = simulatePhone({ platform: 'android' })
      await (place === 'file' ? storeOf(earlier).setText(KEY, before!) : earlier.preferences.set(KEY, before!))
      const phone = earlier.restart()
      phone.native.fail({ nth, how: 'reject', error: { message: 'ENOSPC' } })
      const store = storeOf(phone)
      const stored = await store
        .getText(KEY)
        .then(() => store.setText(KEY, changed!))
        .then(
          () => [changed],
          () => [before, changed],
        )
      calls = Math.max(calls, phone.native.calls.length)
      expect(stored, `call ${nth}`).toContain((await storeOf(phone.restart()).getText(KEY)).text)
    }
  },
)
