/*
 * Damages stored records and checks what the app makes of them. The first test breaks one field at
 * a time, starts the app with the result and compares every other field with an undamaged start;
 * the second reads broken messages directly through their shape.
 */
import { expect, test } from 'vitest'
import { everyKindOfRecord } from '#dev/phone/apps/every-kind-of-record'
import { createTestRuntime } from '#dev/phone/apps/test-runtime'
import { createChatMembers } from '#src/chat/members'
import { deepClone } from '../basics/clone-rules'
import { DB_STORE_KEY, SETTINGS_STORE_KEY } from '../records/records'
import { messageShape } from './chat-shape-rules'
import { makeSound, rows } from './shape-rules'

/** Starts the app, and lets it read its records as the home and a chat turn do. */
const startWith = async ({ settings, db }: { settings: object; db: object }) => {
  const { rt } = createTestRuntime({ stored: { [SETTINGS_STORE_KEY]: settings, [DB_STORE_KEY]: db } })
  await rt.startUp.ready()
  // The results of these calls do not matter: a reader that cannot bear a damaged record throws
  // here.
  const chat = createChatMembers(rt)
  chat.getUnreadSummary({})
  chat.getConversationPreview('x')
  rt.wallet.getWalletTransactions()
  rt.prompts.buildChatPrompt(rt.roles.activeRoleId(), '2026-01-02', { toolNames: [] })
  const { character: _character, provider: _provider, ...own } = rt.records.settings()
  return { settings: own, db: rt.records.db() }
}

/** Every value by its path. */
const fieldsOf = (value: unknown, path = '', fields = new Map<string, unknown>()) => {
  // A null field also counts as an object below and comes back here, where `Object.entries` would
  // throw without the empty record.
  for (const [key, field] of Object.entries(value ?? {})) {
    fields.set(`${path}/${key}`, field)
    if (typeof field === 'object') fieldsOf(field, `${path}/${key}`, fields)
  }
  return fields
}

const typeOf = (value: unknown) => (value === null ? 'null' : Array.isArray(value) ? 'list' : typeof value)

test('with a wrong type in any one field the app starts, and everything else is still there', async () => {
  // The comparison uses what one start has already read, so values filled in by the app do not
  // count as losses.
  const filled = await startWith(everyKindOfRecord)
  const fields = fieldsOf(filled)
  const ofNoShape = /fromTheFuture|^\/\w+$|\/tools\/(?!memory_save)/
  const mayBeNull = /\/(transfer|usage|voice|seconds|aiAffection\/score)$/
  /** What is worked out from another field goes with it. */
  const follows = /\/(activeProfileId|initialized|tokenSaverMode)$|^\/settings\/tools\//
  /** Money whose card is gone, or says that it has arrived, goes where it belongs. */
  const cards = /^\/db\/messages(\/0(\/transfer(\/(id|status))?)?)?$/
  const money = /\/openTransfers\/|\/(userWallet|wallet)Balance$/
  const faults: string[] = []
  let turn = 0

  for (const [path, sound] of fields) {
    const keys = path.split('/').slice(1)
    if (ofNoShape.test(path) || sound === null) continue
    // Fields take turns: one gets null, the next a wrong type, which is 7 for a list or record and
    // [] for a plain value. Adding a field shifts the turns of those after it.
    const wrong = turn++ % 2 ? null : typeof sound === 'object' ? 7 : []
    // Without a fresh copy the damage would pile up from round to round.
    const damaged = deepClone(filled)
    // For '/db/messages/0/id' this walks to the first message, and `id` is then overwritten in it.
    const holder = keys.slice(0, -1).reduce((at, key) => at[key] as typeof at, damaged as Record<string, unknown>)
    holder[keys.at(-1)!] = wrong
    // A failed start gives an empty map, so it counts as one fault and not as the loss of every
    // field.
    const read = fieldsOf(await startWith(damaged).catch((error) => void faults.push(`${path}: ${error}`)))

    const now = read.get(path)
    const isSound = now === undefined || typeOf(now) === typeOf(sound) || (now === null && mayBeNull.test(path))
    if (!isSound) faults.push(`${path} stays ${typeOf(now)}`)
    for (const [other, value] of fields) {
      // The closing slashes keep '/messages/1' from also covering '/messages/10'.
      if (typeof value === 'object' || `${other}/`.startsWith(`${path}/`) || follows.test(other)) continue
      if (cards.test(path) && money.test(other)) continue
      if (read.size && read.get(other) !== value) faults.push(`${path} costs ${other}`)
    }
  }
  // Guards against passing because hardly any field was tried.
  expect(turn).toBeGreaterThan(400)
  expect(faults).toEqual([])
})

test('words are kept in whatever form they were stored, and messages without an id are told apart', () => {
  const contents = [520, ['早', { type: 'text', text: '安' }], { zh: '雨' }, null, null]
  const messages = makeSound(
    rows(messageShape),
    contents.map((content) => ({ content, createdAt: '1970-01-01T00:00:01Z' })),
  )
  expect(messages.map(({ content }) => content)).toEqual(['520', '早\n安', '{"zh":"雨"}', '', ''])
  // The last two messages are equal, so only their places can tell them apart.
  expect(new Set(messages.map(({ id }) => id)).size).toBe(5)
  expect(messages[0]?.createdAt).toBe(1000)
  // No date holds nanoseconds.
  expect(makeSound(messageShape, { ...messages[0], createdAt: 1.7e18 }).createdAt).toBe(0)
})
