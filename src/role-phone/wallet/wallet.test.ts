import { expect, test, vi } from 'vitest'
import { createTestRuntime } from '#dev/phone/apps/test-runtime'
import { passUntil } from '#dev/phone/test-clock'
import type { ChatMessage } from '#src/agent/types'
import { createRuntime } from '#src/app/create-runtime'
import { makeSnapshot } from '#src/journal/backup/snapshot-rules'
import { SETTINGS_STORE_KEY } from '#src/runtime/records/records'
import type { WalletTransfer } from '../types'
import { transferAmount } from './wallet-rules'

const openWallets = async (user: number, role: number) => {
  const lin = { id: 'lin', character: { name: ' 林 ', walletBalance: role } }
  const settings = { userProfile: { name: '小满' }, profiles: [lin], userWalletBalance: user }
  const { rt, phone } = createTestRuntime({ stored: { [SETTINGS_STORE_KEY]: settings } })
  await passUntil(phone, rt.startUp.ready())
  return {
    rt,
    wallet: rt.wallet,
    phone,
    /** Saves get their time. */
    after: <T>(work: Promise<T>) => passUntil(phone, work),
    put: (transfer: Partial<WalletTransfer> | null, createdAt = 1) => {
      const { messages } = rt.records.db()
      rt.messages.append({ id: `m${messages.length}`, characterId: 'lin', createdAt, transfer } as ChatMessage)
    },
    balances: () => [rt.records.settings().userWalletBalance, rt.roles.requireRole('lin').character.walletBalance],
  }
}

test('an amount is a positive number of cents', () => {
  const cases: [unknown, number | string][] = [
    ['12.345', 12.35],
    [99_999_999.99, 99_999_999.99],
    [100_000_000, '单笔转账金额过大'],
    [0.004, '转账金额必须大于 0'],
    ['一块', '转账金额必须大于 0'],
    [null, '转账金额必须大于 0'],
  ]
  for (const [value, amount] of cases) {
    if (typeof amount === 'number') expect(transferAmount(value)).toBe(amount)
    else expect(() => transferAmount(value)).toThrow(amount)
  }
})

test('money leaves its sender at once and reaches somebody once', async () => {
  const cases = [
    ['toCharacter', 'character', 'receive', [0, 15], 'received'],
    ['toCharacter', 'character', 'return', [10, 5], 'returned'],
    ['toUser', 'user', 'receive', [20, 5], 'received'],
    ['toUser', 'user', 'return', [10, 15], 'returned'],
  ] as const
  for (const [direction, by, action, expected, status] of cases) {
    const { wallet, phone, after, put, balances } = await openWallets(10, direction === 'toUser' ? 15 : 5)
    const changed = vi.fn()
    phone.events.on('morvik-wallet-changed', changed)
    if (direction === 'toCharacter') await after(wallet.createUserTransfer('lin', { amount: 10 }, put))
    else {
      const output = await after(wallet.createRoleTransfer('lin', { amount: 10 }))
      put(wallet.transferFromToolCalls('lin', [{ name: 'transfer_to_user', output }]))
    }
    const { id } = wallet.getWalletTransactions()[0]!
    const other = by === 'user' ? 'character' : 'user'
    await expect(wallet.settleWalletTransfer(id, action, other)).rejects.toThrow(/^这笔转账/)
    await after(wallet.settleWalletTransfer(id, action, by))
    await expect(wallet.settleWalletTransfer(id, action, by)).rejects.toThrow(
      status === 'received' ? '这笔转账已经领取' : '这笔转账已经退回',
    )
    expect(balances(), `${by} ${action}`).toEqual(expected)
    expect(changed.mock.calls).toEqual([[{ transferId: id, status }]])
  }
})

test('nobody gives more than they have, and debts are forgiven', async () => {
  const { wallet, after, put, balances } = await openWallets(10, -3)
  const give = (roleId: string, amount: number, note = '') =>
    after(wallet.createUserTransfer(roleId, { amount, note }, (transfer) => transfer.note))
  await expect(give('lin', 10.01)).rejects.toThrow('我的余额不足')
  await expect(give('gone', 1)).rejects.toThrow('当前角色不存在')
  expect(await give('lin', 10, '长'.repeat(60))).toHaveLength(40)
  await expect(wallet.createRoleTransfer('lin', { amount: 1 })).rejects.toThrow('你的支付宝余额不足')
  put({ id: 't', direction: 'toUser', status: 'pending', amount: 5 })
  await after(wallet.settleWalletTransfer('t', 'return'))
  expect(balances()).toEqual([0, 5])
})

test('money for a role that is deleted while it leaves comes back, and only once', async () => {
  const { rt, wallet, after } = await openWallets(10, 5)
  await after(rt.roles.createProfile())
  const putCard = vi.fn()
  const refused = expect(wallet.createUserTransfer('lin', { amount: 7 }, putCard)).rejects.toThrow('当前角色不存在')
  await after(rt.roles.deleteProfile('lin'))
  await refused
  expect(putCard).not.toHaveBeenCalled()
  expect(rt.records.settings().userWalletBalance).toBe(10)
})

test('each wallet shows its own side, also of transfers from before they had an id', async () => {
  const { wallet, put } = await openWallets(0, 0)
  put({ direction: 'toUser', status: 'received', amount: 5, characterId: 'su', createdAt: 9 })
  put(null)
  put({ direction: 'toCharacter', status: 'pending', amount: 3 })
  const rows = (owner?: string) =>
    wallet.getWalletTransactions(owner).map(({ id, direction, createdAt }) => [id, direction, createdAt])
  expect(rows()).toEqual([
    ['m0', 'in', 9],
    ['m2', 'out', 1],
  ])
  expect(rows('lin')).toEqual([['m2', 'in', 1]])
  expect(wallet.findPendingTransferToCharacter('lin')).toMatchObject({ id: 'm2', characterId: 'lin' })
  expect(wallet.findPendingTransferToCharacter('su')).toBeNull()
})

test('balances can be set, and money moved without a card', async () => {
  const { wallet, after } = await openWallets(0, 0)
  expect(await after(wallet.setUserWalletBalance('88.5'))).toBe(88.5)
  expect(await after(wallet.setCharacterWalletBalance('lin', -1))).toBe(0)
  expect(await after(wallet.setCharacterWalletBalance('gone', 5))).toBe(0)
  const wallets = { userBalance: 80, characters: [{ id: 'lin', name: '林', balance: 8.5 }] }
  expect(await after(wallet.simulateTransfer({ profileId: 'lin', amount: 8.5 }))).toEqual(wallets)
  const back = { profileId: 'lin', direction: 'toUser' } as const
  await expect(wallet.simulateTransfer({ ...back, amount: 9 })).rejects.toThrow('对方余额不足')
  await expect(wallet.simulateTransfer({ ...back, amount: 'x' })).rejects.toThrow('请填写有效的转账金额')
})

test('a backup brings its own money, and what was on its way then or is now goes nowhere else', async () => {
  const { rt, wallet, phone, after, put, balances } = await openWallets(20, 100)
  await after(wallet.createRoleTransfer('lin', { amount: 10 }))
  const backup = JSON.stringify(makeSnapshot({ db: rt.records.db(), settings: rt.records.settings() }, 1))
  await after(wallet.createUserTransfer('lin', { amount: 5 }, put))
  expect(balances()).toEqual([15, 90])

  await after(rt.backup.importSnapshot(backup))
  const { records } = createRuntime(phone.restart())
  await records.load()
  const { userWalletBalance, profiles, openTransfers } = records.settings()
  expect([userWalletBalance, profiles[0]!.character.walletBalance]).toEqual([20, 90])
  expect(Object.values(openTransfers)).toMatchObject([{ direction: 'toUser', amount: 10 }])
})

test('a balance that could not be saved is not set, however many taps shared the save', async () => {
  const { rt, wallet, after, balances } = await openWallets(10, 5)
  vi.spyOn(rt.largeStore, 'setText').mockRejectedValue(new Error('磁盘已满'))
  for (const values of [[99], [99, 99], [99, 0]]) {
    const taps = values.flatMap((value) => [
      wallet.setUserWalletBalance(value),
      wallet.setCharacterWalletBalance('lin', value),
    ])
    expect((await after(Promise.allSettled(taps))).every(({ status }) => status === 'rejected')).toBe(true)
    expect(balances()).toEqual([10, 5])
  }
  await expect(after(wallet.simulateTransfer({ profileId: 'lin', amount: 7 }))).rejects.toThrow('没能保存')
  expect(balances()).toEqual([10, 5])
})

test('a transfer stays pending when its card cannot be saved', async () => {
  const { rt, wallet, after, put, balances } = await openWallets(10, 5)
  put({ id: 't', direction: 'toUser', status: 'pending', amount: 7 })
  await after(Promise.all([rt.records.persistSettings(), rt.records.persistDb()]))
  const refusal = vi.spyOn(rt.largeStore, 'setData').mockRejectedValue(new Error('磁盘已满'))

  await expect(after(wallet.settleWalletTransfer('t'))).rejects.toThrow()
  await after(rt.records.flush())
  const settings = await after(rt.largeStore.getText(SETTINGS_STORE_KEY))
  const data = await after(rt.largeStore.getData())
  expect(JSON.parse(settings.text!).userWalletBalance).toBe(10)
  expect(JSON.parse(data.text!).messages[0].transfer.status).toBe('pending')

  refusal.mockRestore()
  await after(wallet.settleWalletTransfer('t'))
  expect(balances()).toEqual([17, 5])
})
