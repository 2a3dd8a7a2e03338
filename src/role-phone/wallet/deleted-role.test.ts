import { expect, test } from 'vitest'
import { startWithRoles } from '#dev/phone/apps/test-roles'

test('money that a role has not taken comes back when the role is deleted', async () => {
  const { rt, phone } = await startWithRoles({ settings: { userWalletBalance: 50 } })
  for (const amount of [20, 5]) await phone.finish(rt.turns.chatStream({ transfer: { amount } }))
  const taken = rt.wallet.getWalletTransactions().find(({ amount }) => amount === 20)!
  await phone.finish(rt.wallet.settleWalletTransfer(taken.id, 'receive', 'character'))

  expect(rt.records.settings().userWalletBalance).toBe(25)
  await phone.finish(rt.roles.deleteProfile('lin'))
  expect(rt.records.settings().userWalletBalance).toBe(30)
})
