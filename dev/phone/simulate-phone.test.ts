/*
 * Checks what the other tests rely on in the simulated phone: its clock, its power cuts and its
 * notifications. Each test starts a phone, moves time or lets promises settle by hand, and most
 * then restart it to see what the device has kept.
 */
import { Directory, Encoding } from '@capacitor/filesystem'
import { describe, expect, test, vi } from 'vitest'
import { simulatePhone } from './simulate-phone'

const file = { path: 'store/db.json', directory: Directory.Data, encoding: Encoding.UTF8 }

test('time moves only by hand, and runs what is due in its order', async () => {
  const phone = simulatePhone({ now: 1000 })
  const ran: string[] = []
  phone.clock.after(50, () => ran.push(`second at ${phone.clock.now()}`))
  // Due at 1020, it then waits for a preference before it sets the next timer. That timer still
  // has to run at 1030, ahead of the one at 1050, so the clock must let promises settle between
  // two steps.
  phone.clock.after(20, async () => {
    await phone.preferences.set('key', 'value')
    phone.clock.after(10, () => ran.push(`first at ${phone.clock.now()}`))
  })
  // `after` returns its own cancel function, called here at once.
  phone.clock.after(30, () => ran.push('cancelled'))()
  await phone.advance(50)
  expect(ran).toEqual(['first at 1030', 'second at 1050'])
})

describe('when the power goes', () => {
  const startWithFile = async () => {
    const phone = simulatePhone({ platform: 'android' })
    await phone.plugins.Filesystem.writeFile({ ...file, data: 'the old text', recursive: true })
    return phone
  }

  // The share is the part of the new text that got written: half of the 14 characters is "a
  // newer".
  test.each([
    { share: 0, left: 'the old text' },
    { share: 0.5, left: 'a newer' },
    { share: 1, left: 'a newer text!!' },
  ])('a write leaves what had reached the disk ($share)', async ({ share, left }) => {
    const phone = await startWithFile()
    phone.native.fail({ method: 'writeFile', how: 'power-cut', share })
    // One spy watches a timer, the write and a later preference. After the cut none may go on, and
    // the promises may neither resolve nor reject.
    const goesOn = vi.fn()
    phone.clock.after(10, goesOn)
    phone.plugins.Filesystem.writeFile({ ...file, data: 'a newer text!!' }).finally(goesOn)
    phone.preferences.set('after', 'the end').finally(goesOn)
    await phone.advance(1000)
    expect(goesOn).not.toHaveBeenCalled()

    const next = phone.restart()
    expect(await next.plugins.Filesystem.readFile(file)).toEqual({ data: left })
    // The preference was set after the write, so it is missing even where the write itself was
    // completed.
    expect(await next.preferences.keys()).toEqual([])
  })

  test('a rename happens whole or not at all', async () => {
    const phone = await startWithFile()
    // A share of 0.5 leaves half a text when writing, but a rename has no half: the file keeps its
    // old name and text.
    phone.native.fail({ method: 'rename', how: 'power-cut', share: 0.5 })
    void phone.plugins.Filesystem.rename({ from: file.path, to: 'store/old.json', directory: file.directory })
    await phone.settle()
    expect(await phone.restart().plugins.Filesystem.readFile(file)).toEqual({ data: 'the old text' })
  })
})

test('notifications show in their time; a tap reaches the next start of the app', async () => {
  const phone = simulatePhone({ platform: 'ios', now: '2026-03-02T10:00:00+08:00' })
  const received = vi.fn()
  await phone.plugins.LocalNotifications.addListener('localNotificationReceived', received)
  const morning = { on: { hour: 7, minute: 30 }, title: '早', body: '', sound: 'ring.caf', extra: { kind: 'call' } }
  await phone.plugins.VemoNotifyIOS.schedule({ id: 1, ...morning })
  // From 10:00 this reaches 8:00 the next day, just past the single 7:30 in between.
  await phone.advance(22 * 3_600_000)
  expect(received).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ id: 1, extra: { kind: 'call' } }))

  const next = phone.restart()
  await next.advance(24 * 3_600_000)
  // Tapped before anyone listens, so the event has to wait for the listener added below.
  next.native.outside.tapNotification()
  const tapped = vi.fn()
  await next.plugins.LocalNotifications.addListener('localNotificationActionPerformed', tapped)
  expect(tapped).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ actionId: 'tap' }))
  // A plugin that this platform lacks still has a handle; only the call is rejected.
  await expect(next.plugins.VemoRender.repaint()).rejects.toMatchObject({ code: 'UNIMPLEMENTED' })
})
