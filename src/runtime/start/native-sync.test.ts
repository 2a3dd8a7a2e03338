import { expect, test, vi } from 'vitest'
import { createTestRuntime } from '#dev/phone/apps/test-runtime'
import type { AppLockController } from '../controllers'
import { SETTINGS_STORE_KEY } from '../records/records'

const start = async () => {
  const profiles = [
    { id: 'lin', character: { name: '林', avatar: 'picture' } },
    { id: 'qiao', character: { name: '乔', dormant: true } },
  ]
  const possessSleep = { scheduleEnabled: true, start: '22:30', end: '7:05' }
  const { rt, phone } = createTestRuntime({
    platform: 'android',
    stored: { [SETTINGS_STORE_KEY]: { profiles, possessSleep, settingsMigrationVersion: 3 } },
  })
  await rt.startUp.ready()
  const finish = async (work: Promise<unknown>) => {
    await phone.advance(50)
    await work
  }
  return { rt, phone, finish }
}

test("notifications get the active role's face, once for each change", async () => {
  const { rt, phone, finish } = await start()
  await finish(rt.saveSettings({ onboardingSeen: true }))
  await finish(rt.roles.switchProfile('qiao'))
  const sent = phone.native.calls.filter(({ method }) => method === 'setAvatar').map(({ options }) => options)
  expect(sent).toEqual([
    { dataUrl: 'picture', name: '林' },
    { dataUrl: '', name: '乔' },
  ])
})

test('the app lock learns at once who is active and when it is quiet', async () => {
  const { rt, finish } = await start()
  const appLock = { setForegroundCharacter: vi.fn(), setSleepConfig: vi.fn() }
  rt.controllers.registerAppLockController(appLock as Partial<AppLockController> as AppLockController)
  expect(appLock.setForegroundCharacter).toHaveBeenLastCalledWith('lin')
  expect(appLock.setSleepConfig).toHaveBeenLastCalledWith({
    enabled: true,
    startMin: 1350,
    endMin: 425,
    napUntil: 0,
    actorDormant: false,
  })
  await finish(rt.roles.switchProfile('qiao'))
  expect(appLock.setForegroundCharacter).toHaveBeenLastCalledWith('qiao')
  expect(appLock.setSleepConfig).toHaveBeenLastCalledWith(expect.objectContaining({ actorDormant: true }))
  await finish(rt.roles.switchProfile('lin'))
  rt.roles.patchCharacter('lin', { userBlocked: true })
  await finish(rt.records.persistSettings())
  expect(appLock.setSleepConfig).toHaveBeenLastCalledWith(expect.objectContaining({ actorDormant: true }))
})
