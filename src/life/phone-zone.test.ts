import { expect, test } from 'vitest'
import { startWithRoles } from '#dev/phone/apps/test-roles'
import { createTestRuntime } from '#dev/phone/apps/test-runtime'

const [SHANGHAI, LONDON, TOKYO] = ['Asia/Shanghai', 'Europe/London', 'Asia/Tokyo']

test.each([
  ['a journey is followed', SHANGHAI, SHANGHAI, LONDON],
  ['a zone that was typed stays', TOKYO, SHANGHAI, TOKYO],
  ['nobody knows whether an old one was typed', SHANGHAI, undefined, SHANGHAI],
])('%s, at a start and on a return', async (_, timezone, phoneZone, expected) => {
  const { rt, phone } = await startWithRoles({
    timeZone: LONDON,
    settings: { worldSystem: { timezone }, phoneZone },
  })
  const zone = () => rt.records.settings().worldSystem.timezone
  expect(zone()).toBe(expected)

  phone.answers.timeZone = SHANGHAI
  phone.hide()
  phone.show()
  expect(zone()).toBe(expected === LONDON ? SHANGHAI : expected)
  await phone.settle()
  expect(rt.records.settings().phoneZone).toBe(SHANGHAI)
})

test('an app that nobody has used stays blank', async () => {
  const { rt, phone } = createTestRuntime({ platform: 'android' })
  await phone.finish(rt.startUp.ready())
  await phone.advance(1000)
  expect(rt.records.isBlank()).toBe(true)
})
