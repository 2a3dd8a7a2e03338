import { expect, test } from 'vitest'
import { createTestRuntime } from '#dev/phone/apps/test-runtime'
import { createGroupMemoryMembers } from './group-memory'

const BROKEN = '{"__meta__":'

test.each([
  [true, '__meta__'],
  [false, 'morvik-agent-group-memory-v1'],
])('a memory that makes no sense is kept aside and begun anew (keystore: %s)', async (keystore, key) => {
  const { rt, phone } = createTestRuntime({ platform: 'android' })
  if (!keystore) phone.hasPlugin = (name) => name !== 'VemoGroupMemory'
  const texts = {
    keys: async () => (keystore ? (await phone.plugins.VemoGroupMemory.keys()).keys : phone.preferences.keys()),
    get: async (name: string) =>
      keystore ? (await phone.plugins.VemoGroupMemory.get({ key: name })).value : phone.preferences.get(name),
    set: (name: string, value: string) =>
      keystore ? phone.plugins.VemoGroupMemory.set({ key: name, value }) : phone.preferences.set(name, value),
  }
  await texts.set(key, BROKEN)
  const api = createGroupMemoryMembers(rt)
  const { id } = rt.roles.requireRole()
  const binding = { serverScope: 's', ownerUserId: 'u', localProfileId: id, serverCharacterId: id }

  expect([await api.listGroupMemoryBindings(), await api.isGroupMemoryUnreadable()]).toEqual([[], true])
  await expect(api.bindGroupMemoryCharacter(binding)).rejects.toThrow(SyntaxError)
  expect(await texts.get(key)).toBe(BROKEN)

  await api.beginGroupMemoryAnew()
  expect(await api.isGroupMemoryUnreadable()).toBe(false)
  await api.bindGroupMemoryCharacter(binding)
  expect(await api.listGroupMemoryBindings()).toEqual([binding])
  const aside = (await texts.keys()).find((name) => name.startsWith(`${key}-unreadable-`))!
  expect(await texts.get(aside)).toBe(BROKEN)
})
