import { agent } from '../../../ui/agent'
import { isOfAccount } from '../../group-memory/scope-rules'

export interface PanelSelection {
  localProfileId: string
  groupId: string
  groupName: string
}

export type PanelContent = Awaited<ReturnType<typeof loadPanelContent>>

/** The panel exists on Android only, where all these members do. */
export const androidAgent = () => agent() as Required<ReturnType<typeof agent>>

/** Everything the panel shows, as it is stored now. What is not chosen, or no longer there, gives way to the first. */
export const loadPanelContent = async (wanted: Partial<PanelSelection>) => {
  const api = androidAgent()
  const chosen = wanted.groupId ? [{ id: wanted.groupId, name: wanted.groupName ?? '' }] : []
  const [allBindings, account, groups] = await Promise.all([
    api.listGroupMemoryBindings(),
    api.groupMemoryIdentity().catch(() => null),
    api.listServerGroups().catch(() => chosen),
  ])
  const roles = api.getProfiles()
  const role = roles.find(({ id }) => id === wanted.localProfileId) ?? roles[0]
  const group = groups.find(({ id }) => id === wanted.groupId) ?? groups[0]
  // Those of an earlier account are of no use to anyone; without a connection the latest is the best guess.
  const bindings = account ? allBindings.filter((binding) => isOfAccount(binding, account)) : allBindings.reverse()
  const binding = bindings.find(({ localProfileId, serverCharacterId }) =>
    [localProfileId, account && serverCharacterId].includes(role?.id ?? ''),
  )

  const loadMemory = async () => {
    if (!binding || !group) return undefined
    const identity = { ...binding, groupId: group.id, groupName: group.name }
    const scope = await api.openGroupMemoryScope(identity)
    const entries = await api.listGroupMemoryEntries(identity)
    return { identity, scope, entries, pace: await api.getGroupTurnSettings(scope.scopeKey) }
  }
  return { account, roles, role, groups, group, bindings, memory: await loadMemory() }
}
