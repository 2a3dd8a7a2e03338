import type { Runtime } from '#src/runtime/runtime'
import { BALANCE_CHANGED, balanceOf, toCents } from './wallet-rules'

/** What the user and the roles have. Nothing here saves. */
export const createBalances = (rt: Runtime) => {
  const roleBalance = (roleId: string) => balanceOf(rt.roles.findRole(roleId)?.character.walletBalance)

  const putRoleBalance = (roleId: string, walletBalance: number) => {
    rt.roles.patchCharacter(roleId, { walletBalance })
    rt.phone.events.emit(BALANCE_CHANGED)
  }

  const putUserBalance = (balance: number) => {
    rt.records.settings().userWalletBalance = balance
    rt.phone.events.emit(BALANCE_CHANGED)
  }

  return {
    roleBalance,
    putRoleBalance,
    putUserBalance,
    addToRole: (roleId: string, amount: number) => putRoleBalance(roleId, toCents(roleBalance(roleId) + amount)),
    addToUser: (amount: number) => putUserBalance(toCents(balanceOf(rt.records.settings().userWalletBalance) + amount)),
  }
}

export type Balances = ReturnType<typeof createBalances>
