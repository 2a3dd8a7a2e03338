import { expect, test } from 'vitest'
import { startWithRoles } from '#dev/phone/apps/test-roles'
import { DAY_MS, HOUR_MS } from '#src/runtime/basics/date-rules'
import { checkInDeliveryTime, POSSESS_LINES_RULE, readPossessLines } from './check-in-rules'

test.each(['android', 'ios'] as const)(
  'one notification calls the user back, never at night (%s)',
  async (platform) => {
    const { rt, phone } = await startWithRoles({
      platform,
      settings: {
        checkIn: { enabled: true, idleMinutes: 720, lines: ['人呢'] },
        possessSleep: { scheduleEnabled: true },
      },
    })
    const scheduled = () => phone.native.tray.all().map(({ id, at, content }) => [id, at, content.title, content.body])
    const reschedule = () => phone.finish(rt.checkIn.rescheduleCheckIn())
    const morning = new Date(2026, 2, 4, 8).getTime()
    await phone.finish(Promise.all([rt.checkIn.rescheduleCheckIn(), rt.checkIn.rescheduleCheckIn()]))
    expect(scheduled()).toEqual([[9001, morning, '林', '人呢']])
    expect(rt.records.getSettings().checkIn).toMatchObject({ lastScheduledLine: '人呢', lastScheduledAt: morning })

    for (const silenced of [{ dormant: true }, { dormant: false, userBlocked: true }]) {
      rt.roles.patchCharacter('lin', silenced)
      await reschedule()
      expect(scheduled()).toEqual([])
      expect(await rt.checkIn.deliverScheduledCheckIn('人呢')).toMatchObject({ skipped: true })
    }

    rt.roles.patchCharacter('lin', { userBlocked: false })
    await reschedule()
    await phone.finish(rt.roles.deleteProfile('lin'))
    await phone.advance(1000)
    expect(scheduled()).toEqual([[9001, morning, '苏', '人呢']])

    // Who leaves the app is not held back by the phone's question.
    phone.hide()
    phone.native.calls.length = 0
    await reschedule()
    expect(scheduled()).toHaveLength(1)
    expect(phone.native.calls.map(({ method }) => method)).not.toContain('requestPermissions')
  },
)

const NOW = 100 * DAY_MS
test.each([
  ['its own time', NOW - HOUR_MS, NOW - DAY_MS, NOW - HOUR_MS],
  ['now when none was scheduled', 0, 0, NOW],
  ['now when it is eight days old', NOW - 8 * DAY_MS, 0, NOW],
  ['now when it is still to come', NOW + 1, 0, NOW],
  ['now when the chat has gone on', NOW - HOUR_MS, NOW - 1, NOW],
])('a check-in bears %s', (_, scheduledAt, newestMessageAt, expected) => {
  expect(checkInDeliveryTime(scheduledAt, newestMessageAt, NOW)).toBe(expected)
})

test('the role writes its own lines, and whatever it says round them is dropped', async () => {
  const { rt, phone, model } = await startWithRoles()
  model.answers.push({ text: `好：\n${JSON.stringify([' 一 ', '', '长'.repeat(50), 3, '四', '五', '六'])}。` })
  expect(await phone.finish(rt.checkIn.generatePossessLines('checkin'))).toEqual([
    '一',
    '长'.repeat(40),
    '3',
    '四',
    '五',
  ])
  expect(model.asked[0]?.message).toContain('「查岗」')
  expect(model.asked[0]?.system).toContain(POSSESS_LINES_RULE)
  for (const reply of ['不写', '[" "]']) expect(() => readPossessLines(reply)).toThrow('没有生成出可用的文案')
})

test('a role that writes its lines does nothing else meanwhile', async () => {
  const { rt, phone, model } = await startWithRoles({ platform: 'android', lin: { walletBalance: 100 } })
  model.answers.push({ toolCalls: [{ name: 'transfer_to_user', arguments: { amount: 30 } }] }, { text: '["回来"]' })
  await phone.finish(rt.checkIn.generatePossessLines('checkin'))
  expect(rt.roles.requireRole('lin').character.walletBalance).toBe(100)
})
