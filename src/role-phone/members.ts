import type { Runtime } from '#src/runtime/runtime'
import { createPhoneRecordMembers } from './records/members'
import { createShopMembers } from './shop/members'

export const createRolePhoneMembers = (rt: Runtime) => ({
  ...createPhoneRecordMembers(rt),
  ...createShopMembers(rt),
  getWallets: rt.wallet.getWallets,
  getWalletTransactions: rt.wallet.getWalletTransactions,
  settleWalletTransfer: rt.wallet.settleWalletTransfer,
  setUserWalletBalance: rt.wallet.setUserWalletBalance,
  setCharacterWalletBalance: rt.wallet.setCharacterWalletBalance,
  simulateTransfer: rt.wallet.simulateTransfer,
  getHeartTraceSettings: rt.heartTraces.getHeartTraceSettings,
  saveHeartTraceSettings: rt.heartTraces.saveHeartTraceSettings,
  runDueHeartTraces: rt.heartTraces.runDueHeartTraces,
  listAiFriends: rt.aiFriends.listAiFriends,
  getAiPrivateChatMessages: rt.aiFriends.getAiPrivateChatMessages,
  sendAsAiFriend: rt.aiFriends.sendAsAiFriend,
  deleteAiPrivateChatMessages: rt.aiFriends.deleteAiPrivateChatMessages,
  removeAiFriendship: rt.aiFriends.removeAiFriendship,
})
