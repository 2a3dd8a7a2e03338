import { expect, test } from 'vitest'
import { startWithTools } from '#dev/phone/apps/test-tools'
import type { WalletTransfer } from '../types'

test('a role settles a transfer of the user once, and pays out of its own wallet', async () => {
  const { rt, phone, use } = await startWithTools({ platform: 'android' })
  const roleId = rt.roles.activeRoleId()
  await phone.finish(rt.wallet.setUserWalletBalance(50))
  await expect(use('respond_to_transfer')).rejects.toThrow('not offered')
  const message = {
    id: 'm',
    conversationId: 'c',
    characterId: roleId,
    role: 'user',
    content: '',
    createdAt: 1,
  } as const
  const put = (transfer: WalletTransfer) => rt.messages.append({ ...message, transfer })
  await phone.finish(rt.wallet.createUserTransfer(roleId, { amount: 20 }, put))
  await expect(use('respond_to_transfer', { transferId: 'gone' })).rejects.toThrow('没有需要你处理的待领取转账')
  await expect(use('respond_to_transfer', { action: 'keep' })).rejects.toThrow('未知的转账操作')
  expect(await use('respond_to_transfer')).toMatchObject({
    action: 'receive',
    message: '已领取 ¥20.00，款项已进入你的支付宝',
  })
  await expect(use('respond_to_transfer')).rejects.toThrow('not offered')

  await expect(use('transfer_to_user', { amount: 20.01 })).rejects.toThrow('你的支付宝余额不足，只有 ¥20.00')
  expect(await use('transfer_to_user', { amount: '5' })).toMatchObject({ ok: true, balance: 15 })
  expect(await use('view_user_alipay_balance')).toMatchObject({
    message: '用户的支付宝余额是 ¥30.00，你自己的是 ¥15.00',
  })
  expect(await use('set_wallet_balance', { amount: -3 })).toMatchObject({ message: '支付宝余额已设为 ¥0.00' })
})

test('a transfer that cannot be saved costs the role nothing', async () => {
  const { rt, use } = await startWithTools()
  await use('set_wallet_balance', { amount: 20 })
  rt.records.persistSettings = () => Promise.reject(new Error('存储已满'))
  await expect(use('transfer_to_user', { amount: 5 })).rejects.toThrow('存储已满')
  expect(rt.wallet.getWallets().characters).toMatchObject([{ balance: 20 }])
})

test.each(['给我发个红包吧', '借我点钱', '转我五十', 'V我50'])(
  'a role that is asked "%s" can send money',
  async (content) => {
    const { rt } = await startWithTools()
    const context = { roleId: rt.roles.activeRoleId(), conversationId: '' }
    expect(await rt.toolList.toolNamesForTurn([{ role: 'user', content }], context)).toContain('transfer_to_user')
  },
)
