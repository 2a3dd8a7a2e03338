import { expect, vi } from 'vitest'
import type { ChatMessage } from '#src/agent/types'
import { createRuntime } from '#src/app/create-runtime'
import { type SimulatedPhone, simulatePhone } from './simulate-phone'

const newMessage = (id: number, content = '在吗'): ChatMessage => ({
  id: `${id}`,
  conversationId: 'chat',
  characterId: 'profile_default',
  role: 'user',
  content,
  createdAt: id,
})

/** How many changes a record holds. Settings count them in the role's name, the data in its messages. */
interface Changes {
  settings: number
  db: number
}

const start = async (phone: SimulatedPhone) => {
  const rt = createRuntime(phone)
  await rt.startUp.ready()
  const { messages } = rt.records.db()
  expect(messages.findIndex(({ id }, at) => id !== `${at}`)).toBe(-1)
  const held: Changes = { settings: Number(rt.records.settings().character.name), db: messages.length }
  return { rt, held }
}

/** Changes both records again and again, also while they are being saved. */
const useForEver = async (phone: SimulatedPhone, made: Changes, stored: Changes) => {
  const { rt } = await start(phone)
  const change = () => {
    const now: Changes = { settings: made.settings + 1, db: made.db + 1 }
    Object.assign(made, now)
    rt.records.settings().profiles[0]!.character.name = `${now.settings}`
    rt.messages.append(newMessage(now.db - 1))
    void rt.records.persistSettings().then(() => {
      stored.settings = now.settings
    })
    void rt.records.persistDb().then(() => {
      stored.db = now.db
    })
  }
  while (phone.native.running) {
    phone.clock.after(50, async () => {
      for (let times = 0; times < 20; times += 1) {
        change()
        await null
      }
    })
    await phone.advance(50)
  }
}

/**
 * Uses the app again and again, until the power went at every native call with this share of it done. A computer
 * takes its time for one share: each has a test file of its own, and they run side by side.
 */
export const expectNothingStoredLost = async (platform: 'android' | 'ios', share: number): Promise<void> => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  let phone = simulatePhone({ platform })
  const { rt } = await start(phone)
  // So much that the data are written in a first piece, one in the middle and a last one, and read in two.
  rt.messages.append(...Array.from({ length: 600 }, (_, id) => newMessage(id, '想你了'.repeat(350))))
  const saved = Promise.all([rt.records.persistSettings(), rt.records.persistDb()])
  await phone.advance(50)
  await saved

  let held = (await start(phone.restart())).held
  for (let nth = 1, savesSurvived = false; !savesSurvived; nth += 1) {
    phone = phone.restart()
    phone.native.fail({ nth, how: 'power-cut', share })
    const [made, stored] = [{ ...held }, { ...held }]
    await Promise.race([useForEver(phone, made, stored), phone.native.ended])
    savesSurvived = stored.settings > held.settings && stored.db > held.db

    phone = phone.restart()
    held = (await start(phone)).held
    for (const record of ['settings', 'db'] as const) {
      expect(held[record]).toBeGreaterThanOrEqual(stored[record])
      expect(held[record]).toBeLessThanOrEqual(made[record])
    }
  }
}
