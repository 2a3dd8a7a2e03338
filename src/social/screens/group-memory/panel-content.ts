import { agent } from '#src/ui/agent'
import { isOfAccount } from '../../server-groups/memory/scope-rules'

export interface PanelSelection {
  localProfileId: string
  groupId: string
  groupName: string
}

export type PanelContent = Awaited<ReturnType<typeof loadPanelContent>>

/** The panel exists on Android only, where all these members do. */
export const androidAgent = () => agent() as Required<ReturnType<typeof agent>>

/** Asked once for each opening, so that no switch has to wait for the network. */
export const askServer = ({ groupId, groupName = '' }: Partial<PanelSelection>) =>
  Promise.all([
    androidAgent()
      .groupMemoryIdentity()
      .catch(() => null),
    androidAgent()
      .serverMomentTargets()
      // A server that cannot be reached lists none; the memory of the chosen group is on the phone all the same.
      .then(({ groups }) => (groups.length || !groupId ? groups : [{ id: groupId, name: groupName }])),
  ])

/** Everything the panel shows, as it is stored now. What is not chosen, or no longer there, gives way to the first. */
export const loadPanelContent = async (wanted: Partial<PanelSelection>, server: ReturnType<typeof askServer>) => {
  const api = androidAgent()
  const [account, groups] = await server
  const allBindings = await api.listGroupMemoryBindings()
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
