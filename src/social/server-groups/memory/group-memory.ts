import { listOf, textOf } from '#src/runtime/basics/value-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { PrivateRecallAnnotation } from '../../privacy/privacy-rules'
import { readList, readMessage } from '../../server/reply-rules'
import type { ServerMessage } from '../../types'
import { type GroupTurnSettings, normalizeTurnSettings } from '../replies/turn-rules'
import { bindingsOf, currentAccount } from './account'
import { ingestGroupMessages, toRawMessage } from './ingest-rules'
import {
  clearGroupScope,
  deleteGroupEntry,
  type GroupAccount,
  type GroupMemoryBinding,
  type GroupMemoryScope,
  groupScopeKey,
  isOfAccount,
  keptEntries,
  POLICY_SWITCHES,
  type PolicySwitches,
  pinGroupEntry,
  type ScopeIdentity,
} from './scope-rules'

/** What screens may do with the group memory, on Android. */
export const createGroupMemory = (rt: Runtime) => {
  const { clock } = rt.phone

  const othersThan = (bindings: GroupMemoryBinding[], account: GroupAccount, serverCharacterId: string) =>
    bindings.filter((one) => !isOfAccount(one, account) || one.serverCharacterId !== serverCharacterId)

  /** With a minor the filter is on, whatever is stored. */
  const policyOf = ({ policy, localProfileId }: GroupMemoryScope) => {
    const intimacyFilterLocked = rt.roles.isWithMinor(localProfileId)
    return {
      ...policy,
      intimacyFilterEnabled: policy.intimacyFilterEnabled || intimacyFilterLocked,
      intimacyFilterLocked,
    }
  }

  return {
    groupMemoryIdentity: () => currentAccount(rt),

    listGroupMemoryBindings: (): Promise<GroupMemoryBinding[]> =>
      rt.groupMemoryStore.loadGroupMemoryMeta().then(
        ({ bindings }) => bindings,
        () => [],
      ),

    async bindGroupMemoryCharacter({
      serverScope,
      ownerUserId,
      localProfileId,
      serverCharacterId,
    }: GroupMemoryBinding) {
      const binding = { serverScope, ownerUserId, localProfileId, serverCharacterId }
      const changed = await rt.groupMemoryStore.changeGroupMemoryMeta((meta) => {
        if (!rt.roles.findRole(localProfileId)) throw new Error('角色绑定需要唯一匹配的本地角色')
        meta.bindings = [...othersThan(meta.bindings, binding, serverCharacterId), binding]
      })
      return changed.bindings
    },

    async unbindGroupMemoryCharacter(serverScope: string, ownerUserId: string, serverCharacterId: string) {
      const changed = await rt.groupMemoryStore.changeGroupMemoryMeta((meta) => {
        meta.bindings = othersThan(meta.bindings, { serverScope, ownerUserId }, serverCharacterId)
      })
      return changed.bindings
    },

    async openGroupMemoryScope(identity: ScopeIdentity) {
      const scope = await rt.groupMemoryStore.loadGroupScope(identity)
      return {
        scopeKey: groupScopeKey(scope),
        groupId: scope.groupId,
        groupName: scope.groupName,
        membershipEpoch: scope.membershipEpoch,
        policy: policyOf(scope),
        entryCount: keptEntries(scope).length,
        summary: scope.rollingSummary.text,
        rawCount: scope.ingest.raw.length,
        pendingRanges: scope.ingest.pendingRanges,
        compactedThroughSeq: scope.compaction.throughSeq,
        clearedThroughSeq: scope.clearedThroughSeq,
        tombstones: scope.tombstones.length,
      }
    },

    listGroupMemoryEntries: async (identity: ScopeIdentity) =>
      keptEntries(await rt.groupMemoryStore.loadGroupScope(identity)).map((entry) => {
        const { id, kind, content, status, pinned, importance, strength, recallCount } = entry
        const { sourceFromSeq, sourceThroughSeq, updatedAt } = entry
        return {
          id,
          kind,
          content,
          status,
          pinned,
          importance,
          strength,
          recallCount,
          sourceFromSeq,
          sourceThroughSeq,
          updatedAt,
        }
      }),

    setGroupMemoryPolicy: (identity: ScopeIdentity, patch: Partial<PolicySwitches>) =>
      rt.groupMemoryStore.changeGroupScope(identity, (scope) => {
        const { policy } = scope
        for (const name of POLICY_SWITCHES) if (typeof patch[name] === 'boolean') policy[name] = patch[name]
        policy.intimacyFilterEnabled = policyOf(scope).intimacyFilterEnabled
        policy.revision += 1
        policy.updatedAt = clock.now()
        return policyOf(scope)
      }),

    getGroupTurnSettings: async (scopeKey: string) =>
      normalizeTurnSettings((await rt.groupMemoryStore.loadGroupMemoryMeta()).turnSettings[scopeKey]),

    async setGroupTurnSettings(scopeKey: string, patch: Partial<GroupTurnSettings>) {
      const changed = await rt.groupMemoryStore.changeGroupMemoryMeta(({ turnSettings }) => {
        turnSettings[scopeKey] = normalizeTurnSettings({ ...turnSettings[scopeKey], ...patch })
      })
      return changed.turnSettings[scopeKey]!
    },

    deleteGroupMemoryEntry: (identity: ScopeIdentity, entryId: string) =>
      rt.groupMemoryStore.changeGroupScope(identity, (scope) => deleteGroupEntry(scope, entryId, clock.now())),

    pinGroupMemoryEntry: (identity: ScopeIdentity, entryId: string, pinned = true) =>
      rt.groupMemoryStore.changeGroupScope(identity, (scope) => pinGroupEntry(scope, entryId, pinned, clock.now())),

    clearGroupMemoryScope: (identity: ScopeIdentity) =>
      rt.groupMemoryStore.changeGroupScope(identity, (scope) => clearGroupScope(scope, clock.now())),

    listPrivateRecallAnnotations: async (roleId: string) =>
      listOf<PrivateRecallAnnotation>((await rt.groupMemoryStore.loadGroupMemoryMeta()).annotations[roleId]),

    async savePrivateRecallAnnotation(roleId: string, annotation: PrivateRecallAnnotation) {
      const changed = await rt.groupMemoryStore.changeGroupMemoryMeta(({ annotations }) => {
        const others = listOf<PrivateRecallAnnotation>(annotations[roleId]).filter(
          ({ memoryEntryId }) => textOf(memoryEntryId) !== textOf(annotation.memoryEntryId),
        )
        annotations[roleId] = [...others, { ...annotation }]
      })
      return changed.annotations[roleId]!
    },

    /** What a screen has loaded of a group goes to every bound role of the account. */
    async ingestServerGroupMessages(groupId: string, messages: ServerMessage[]): Promise<void> {
      const raw = readList(messages, readMessage).map((message) => toRawMessage(message, clock.now()))
      const account = raw.length ? await currentAccount(rt).catch(() => null) : null
      for (const binding of account ? await bindingsOf(rt, account) : []) {
        if (!rt.roles.findRole(binding.localProfileId)) continue
        await rt.groupMemoryStore.changeGroupScope({ ...binding, groupId }, (scope) => ingestGroupMessages(scope, raw))
      }
    },
  }
}

export type GroupMemory = ReturnType<typeof createGroupMemory>
