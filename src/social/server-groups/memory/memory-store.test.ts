import { expect, test } from 'vitest'
import { createTestRuntime } from '#dev/phone/apps/test-runtime'
import { createGroupMemory } from './group-memory'

const BROKEN = '{"__meta__":'

test.each([
  [true, '__meta__'],
  [false, 'morvik-agent-group-memory-v1'],
])('nothing is written over a memory that makes no sense (keystore: %s)', async (keystore, key) => {
  const { rt, phone } = createTestRuntime({ platform: 'android' })
  if (!keystore) phone.hasPlugin = (name) => name !== 'VemoGroupMemory'
  const texts = {
    get: async (name: string) =>
      keystore ? (await phone.plugins.VemoGroupMemory.get({ key: name })).value : phone.preferences.get(name),
    set: (name: string, value: string) =>
      keystore ? phone.plugins.VemoGroupMemory.set({ key: name, value }) : phone.preferences.set(name, value),
  }
  await texts.set(key, BROKEN)
  const api = createGroupMemory(rt)
  const { id } = rt.roles.requireRole()
  const binding = { serverScope: 's', ownerUserId: 'u', localProfileId: id, serverCharacterId: id }

  expect(await api.listGroupMemoryBindings()).toEqual([])
  await expect(api.bindGroupMemoryCharacter(binding)).rejects.toThrow(SyntaxError)
  expect(await texts.get(key)).toBe(BROKEN)
})
