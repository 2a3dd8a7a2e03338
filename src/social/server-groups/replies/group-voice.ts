import { weekdayStamp } from '#src/agent/history/message-text-rules'
import { isSilence, unlessPassed } from '#src/agent/model/silence-rules'
import { cutText } from '#src/runtime/basics/text-rules'
import { recordOf } from '#src/runtime/basics/value-rules'
import type { Runtime } from '#src/runtime/runtime'
import { cleanReply } from '../../groups/member-rules'
import { type CheckedWords, openPublicVoice, publicSideOf, type Verdict } from '../../privacy/privacy-gate'
import { isReplayed } from '../../privacy/privacy-rules'
import { readGroup } from '../../server/reply-rules'
import { withShownUserName } from '../../server/shown-name'
import { socialPath } from '../../server/social-wire'
import { currentAccount } from '../memory/account'
import {
  applyCompaction,
  buildCompactionJob,
  buildCompactionPrompt,
  codedError,
  compactionTrigger,
  parseCompactionResult,
} from '../memory/compaction-rules'
import { groupLine, rawWindow } from '../memory/ingest-rules'
import { type GroupAccount, type GroupMemoryScope, isOfAccount } from '../memory/scope-rules'
import { buildGroupReplyContext, type GroupReplyInput } from './reply-context-rules'
import { isAiMessage, turnKey } from './turn-rules'

const DRAFT_LENGTH = 300
const DRAFT_WISH = '请输出你要在群里发送的话（口语化、1-100 字），或与群聊无关时输出 PASS。'

export const logGroupMemory = (event: string, detail: unknown = ''): void =>
  console.warn(`[group-memory] ${event}`, detail)

/** The roles that this account has brought into a group. */
export const fetchOwnCharacters = async (rt: Runtime, { ownerUserId }: GroupAccount, groupId: string) => {
  const { group } = await rt.socialApi.request(socialPath`/v1/social/groups/${groupId}`)
  return readGroup(group).characters.filter(({ userId }) => userId === ownerUserId)
}

const gatherReplyInputs = async (
  rt: Runtime,
  scope: GroupMemoryScope,
  triggerKind: string,
): Promise<GroupReplyInput> => {
  const { localProfileId: roleId, policy } = scope
  const filtered = policy.intimacyFilterEnabled
  const { persona, recalls } = await publicSideOf(rt, roleId, { filtered, recalls: policy.privateRecallEnabled })
  const messages = rawWindow(scope)
  const newest = messages.slice(-1).map(groupLine)
  const occasion = triggerKind === 'mention' ? '有人在群里 @ 你，请优先回应 TA。' : '群聊话题与相关。'
  const senders = [...new Map(messages.map((message) => [turnKey(message), message])).values()]
  return {
    memberName: rt.roles.requireRole(roleId).character.name || '我',
    personaPublic: persona,
    publicMembers: senders.map((sender) => {
      const isCharacter = isAiMessage(sender)
      return { name: sender.name, isCharacter, isOwner: !isCharacter && sender.userId === scope.ownerUserId }
    }),
    privateRecalls: recalls,
    trigger: { kind: triggerKind, text: [`${occasion}最近一条：`, ...newest].join('\n') },
  }
}

type Said = Omit<CheckedWords, 'publicFacts'>

export type SpeechOutcome =
  { is: 'passed' } | { is: 'blocked'; reason: string } | { is: 'published'; recalledEntryIds: string[] }

/** All that a role's model does in one turn in a server group, under the policy that holds when the turn begins. */
export const openGroupVoice = async (rt: Runtime, opened: GroupMemoryScope) => {
  const { clock, random } = rt.phone
  const store = rt.groupMemoryStore
  const roleId = opened.localProfileId

  const participantIds = (await fetchOwnCharacters(rt, opened, opened.groupId))
    .map(({ characterId }) => characterId)
    .filter((id) => rt.roles.findRole(id))
  const { ask, check, withMinor } = openPublicVoice(rt, roleId, participantIds)
  const policy = { ...opened.policy, intimacyFilterEnabled: opened.policy.intimacyFilterEnabled || withMinor }

  const allow = async (scope: GroupMemoryScope, said: Said): Promise<Verdict> => {
    const publicFacts = rawWindow(scope).slice(-4).map(groupLine).join('\n')
    const verdict: Verdict = policy.intimacyFilterEnabled
      ? await check({ ...said, publicFacts })
      : { ok: true, draft: said.draft, citedMemoryIds: [] }
    if (!verdict.ok) return verdict
    // Last of all, and with the filter off too: a switch may have been turned during any of the waits.
    const { revision } = (await store.loadGroupScope(scope)).policy
    return revision === policy.revision ? verdict : { ok: false, reason: 'policy_changed' }
  }

  return {
    /** A failure leaves the memory as it was. */
    async compactIfDue(scope: GroupMemoryScope, groupName: string): Promise<void> {
      const job = compactionTrigger(scope).triggered && buildCompactionJob(scope, clock.now())
      if (!job) return
      try {
        await store.changeGroupScope(scope, ({ compaction }) => {
          compaction.pendingJob = { key: job.key, sourceDigest: job.sourceDigest }
        })
        const prompt = buildCompactionPrompt({ groupName, messages: job.messages, existingSummary: job.summaryText })
        const result = parseCompactionResult(await ask(prompt))
        if (!result) throw codedError('bad compaction output', 'BAD_OUTPUT')
        await store.changeGroupScope(scope, (now) => applyCompaction(now, job, result, clock.now(), random))
      } catch (error) {
        logGroupMemory('compact_failed', recordOf(error).code ?? 'error')
      }
    },

    /** Null when the persona leaves no room for the group. */
    async writeDraft(
      scope: GroupMemoryScope,
      triggerKind: string,
      privateRecallEnabled = policy.privateRecallEnabled,
    ): Promise<Said | null> {
      const input = await gatherReplyInputs(rt, { ...scope, policy: { ...policy, privateRecallEnabled } }, triggerKind)
      const context = buildGroupReplyContext(scope, input, { nowMs: clock.now() })
      if (!context.ok) return null
      const now = `现在是${weekdayStamp(clock.now())}。`
      const answer = await ask({ system: context.system, user: `${now}\n\n${context.user}\n\n${DRAFT_WISH}` })
      const others = input.publicMembers.map(({ name }) => name)
      const words = unlessPassed(cleanReply(answer, input.memberName, others))
      const said = await withShownUserName(rt, words)
      const draft = cutText(said, DRAFT_LENGTH)
      const recalled = input.privateRecalls.map(({ text }) => text)
      if (isReplayed(draft, recalled)) return this.writeDraft(scope, triggerKind, false)
      return { draft, privateLines: [], allowedMemoryIds: context.recalledEntryIds }
    },

    async speak(
      scope: GroupMemoryScope,
      said: Said,
      publish: (body: string) => Promise<unknown>,
    ): Promise<SpeechOutcome> {
      const draft = said.draft.trim()
      if (isSilence(draft)) return { is: 'passed' }
      const verdict = await allow(scope, { ...said, draft })
      if (!verdict.ok) {
        logGroupMemory('blocked', verdict.reason)
        return { is: 'blocked', reason: verdict.reason }
      }
      const account = await currentAccount(rt)
      if (!account || !isOfAccount(scope, account)) throw new Error('账号已切换，请重试')
      await publish(verdict.draft)
      const cited = verdict.citedMemoryIds
      return { is: 'published', recalledEntryIds: cited.length ? cited : said.allowedMemoryIds }
    },
  }
}
