import type { Runtime } from '../runtime/runtime'

export const createRolePhoneMembers = (rt: Runtime) => ({
  getWallets: rt.wallet.getWallets,
  getWalletTransactions: rt.wallet.getWalletTransactions,
  settleWalletTransfer: rt.wallet.settleWalletTransfer,
  setUserWalletBalance: rt.wallet.setUserWalletBalance,
  setCharacterWalletBalance: rt.wallet.setCharacterWalletBalance,
  simulateTransfer: rt.wallet.simulateTransfer,
})
