import { beforeEach, expect, test, vi } from 'vitest'
import { atEveryPowerCut } from '#dev/phone/power-cuts'
import type { SimulatedPhone } from '#dev/phone/simulate-phone'
import { storeUserMessage } from '#src/agent/turn/user-message'
import type { ChatMessage, ToolExecution } from '#src/agent/types'
import { createRuntime } from '#src/app/create-runtime'
import { createChatMembers } from '#src/chat/members'
import { DB_STORE_KEY, SETTINGS_STORE_KEY } from '#src/runtime/records/records'
import type { Runtime } from '#src/runtime/runtime'
import type { WalletTransfer } from '../types'

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})

const [USER, ROLE] = [20, 100]
type Card = Pick<WalletTransfer, 'id' | 'direction' | 'status' | 'amount'>

const messageOf = (id: string, transfer: object | null): ChatMessage => ({
  id,
  conversationId: 'chat',
  characterId: 'lin',
  role: 'assistant',
  content: id,
  createdAt: 1,
  transfer: transfer as WalletTransfer | null,
})

/** What the user and the role hold when the chat has these cards, to the cent. */
const walletsWith = (cards: Pick<Card, 'direction' | 'status' | 'amount'>[]) => {
  const wallets = { toUser: USER, toCharacter: ROLE }
  for (const { direction, amount, status } of cards) {
    if (status !== 'returned') wallets[direction === 'toUser' ? 'toCharacter' : 'toUser'] -= amount
    if (status === 'received') wallets[direction] += amount
  }
  return [wallets.toUser, wallets.toCharacter]
}

const storedWith = (cards: Card[], notes = cards, versions?: object) => {
  const [userWalletBalance, walletBalance] = walletsWith(notes)
  const openTransfers = Object.fromEntries(notes.map(({ id, ...note }) => [id, { ...note, characterId: 'lin' }]))
  const profiles = [{ id: 'lin', character: { name: '林', walletBalance } }, { id: 'su' }]
  return {
    [SETTINGS_STORE_KEY]: { settingsMigrationVersion: 3, profiles, userWalletBalance, openTransfers },
    [DB_STORE_KEY]: {
      conversations: [{ id: 'chat', characterId: 'lin', branchPoints: versions }],
      messages: cards.map((card) => messageOf(card.id, card)),
    },
  }
}

const start = async (phone: SimulatedPhone) => {
  const rt = createRuntime(phone)
  await rt.startUp.ready()
  return rt
}

const balances = (rt: Runtime) => [
  rt.records.settings().userWalletBalance,
  rt.roles.findRole('lin')?.character.walletBalance ?? ROLE,
]

const cardsIn = (rt: Runtime) => rt.records.db().messages.flatMap(({ transfer }) => transfer ?? [])

const card = (id: string, direction: Card['direction'], status: Card['status'] = 'pending'): Card => ({
  id,
  direction,
  status,
  amount: id.length,
})
const waiting = [card('1', 'toUser'), card('22', 'toUser'), card('333', 'toCharacter'), card('4444', 'toCharacter')]

const stories: [string, Card[], (rt: Runtime) => Promise<unknown>][] = [
  ['the user gives', [], (rt) => storeUserMessage(rt, { conversationId: 'chat', transfer: { amount: 5 } })],
  [
    'a role gives twice in a reply, which carries one card',
    [],
    (rt) =>
      rt.replies.withToolResults(async (executions: ToolExecution[]) => {
        for (const amount of [7, 10]) {
          executions.push({ name: 'transfer_to_user', output: await rt.wallet.createRoleTransfer('lin', { amount }) })
        }
        rt.messages.append(messageOf('reply', rt.wallet.transferFromToolCalls('lin', executions)))
        await rt.records.persistDb()
      }),
  ],
  [
    'both take and return',
    waiting,
    (rt) =>
      Promise.all([
        rt.wallet.settleWalletTransfer('1', 'receive'),
        rt.wallet.settleWalletTransfer('22', 'return'),
        rt.wallet.settleWalletTransfer('333', 'receive', 'character'),
        rt.wallet.settleWalletTransfer('4444', 'return', 'character'),
      ]),
  ],
  ['a card is deleted', waiting, (rt) => createChatMembers(rt).deleteConversationMessage('chat', '22')],
  ['a role is deleted', waiting.slice(2), (rt) => rt.roles.deleteProfile('lin')],
]

test.each([
  ['android', 'setText'],
  ['ios', 'setText'],
  ['ios', 'setData'],
  ['web', 'setData'],
] as const)(
  'no cent is lost or made wherever the power goes, on %s when %s takes longer',
  async (platform, slow) => {
    for (const [name, cards, story] of stories) {
      let rt: Runtime
      await atEveryPowerCut({
        platform,
        stored: storedWith(cards),
        before: async (phone) => {
          rt = await start(phone)
          const store = rt.largeStore[slow] as (...args: unknown[]) => Promise<void>
          const storeSlowly = async (...args: unknown[]) => {
            await new Promise<void>((resolve) => void phone.clock.after(20, resolve))
            return store(...args)
          }
          Object.assign(rt.largeStore, { [slow]: storeSlowly })
        },
        story: (phone) => phone.finish(story(rt)),
        after: async (phone) => {
          const found = await start(phone)
          expect(balances(found), name).toEqual(walletsWith(cardsIn(found)))
        },
      })
    }
  },
  300_000,
)

const [pending, received] = [card('55555', 'toUser'), card('55555', 'toUser', 'received')]
const parked = { __root__: { versions: [[messageOf('old', pending)], []], activeIndex: 1, descendants: [{}, {}] } }

test.each([
  ['a card that was never stored', storedWith([], [pending]), [USER, ROLE], undefined],
  ['a card that only another version has', storedWith([], [pending], parked), [USER, ROLE - 5], 'pending'],
  ['a card that is ahead', storedWith([received], [pending]), [USER + 5, ROLE - 5], 'received'],
  [
    'a card that was paid for by an earlier version',
    storedWith([pending], [received], parked),
    [USER, ROLE - 5],
    'pending',
  ],
  ['a note of what was paid long ago', storedWith([received], [received]), [USER + 5, ROLE - 5], 'received'],
  ['a card of an earlier version of the app', storedWith([pending], []), [USER, ROLE], 'pending'],
] as const)('%s is put right by a start that may itself lose power, and only once', async (_, stored, held, status) => {
  await atEveryPowerCut({
    platform: 'ios',
    stored,
    story: async (phone) => {
      await start(phone)
      await phone.advance(200)
    },
    after: async (phone) => {
      const rt = await start(phone)
      expect(balances(rt)).toEqual(held)
      const { branchPoints = {} } = rt.records.db().conversations[0]!
      const parkedCards = Object.values(branchPoints).flatMap(({ versions }) => versions[0]!)
      for (const { transfer } of [...rt.records.db().messages, ...parkedCards]) expect(transfer?.status).toBe(status)
      await phone.advance(200)
      const notes = Object.values((await start(phone.restart())).records.settings().openTransfers)
      expect(notes).toHaveLength(status === 'pending' ? 1 : 0)
    },
  })
})
