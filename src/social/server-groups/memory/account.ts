import type { Runtime } from '#src/runtime/runtime'
import { type GroupAccount, type GroupMemoryBinding, isOfAccount } from './scope-rules'

export const currentAccount = async ({ socialApi }: Runtime): Promise<GroupAccount | null> =>
  socialApi.configured() ? { ownerUserId: (await socialApi.me()).userId, serverScope: socialApi.baseUrl() } : null

export const bindingsOf = async (rt: Runtime, account: GroupAccount): Promise<GroupMemoryBinding[]> =>
  (await rt.groupMemoryStore.loadGroupMemoryMeta()).bindings.filter((binding) => isOfAccount(binding, account))
