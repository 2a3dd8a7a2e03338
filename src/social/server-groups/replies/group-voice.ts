import { splitThinkTags } from '#src/agent/wire/think-rules'
import { cutText } from '#src/runtime/basics/text-rules'
import { listOf, recordOf } from '#src/runtime/basics/value-rules'
import { randomBase36 } from '#src/runtime/ids'
import type { Runtime } from '#src/runtime/runtime'
import { readGroup } from '../../server/reply-rules'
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
import { checkedPublish, type GateHooks, type GateInput, type GateOutcome, type Prompt } from './privacy-gate'
import { filterPublicPersona, selectPrivateRecalls } from './privacy-rules'
import { buildGroupReplyContext, type GroupReplyInput } from './reply-context-rules'
import { isAiMessage, turnKey } from './turn-rules'

/** A task asks five times at most, which must stay within its lease. */
const MODEL_LIMIT_MS = 45_000
const DRAFT_LENGTH = 300
const DRAFT_WISH = '请输出你要在群里发送的话（口语化、1-100 字），或与群聊无关时输出 PASS。'
const REWRITE_TASK = '基于公开群上下文改写为不含任何私密细节的说法，只输出改写后的话。'
const MINOR_CHECK = '群里有未成年人：草稿含任何性、身体暧昧或挑逗的内容时，decision 必须是 block。'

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
  const { annotations } = await rt.groupMemoryStore.loadGroupMemoryMeta()
  const { name, prompt } = rt.roles.requireRole(roleId).character
  const messages = rawWindow(scope)
  const newest = messages.slice(-1).map(groupLine)
  const occasion = triggerKind === 'mention' ? '有人在群里 @ 你，请优先回应 TA。' : '群聊话题与相关。'
  const senders = [...new Map(messages.map((message) => [turnKey(message), message])).values()]
  return {
    memberName: name || '我',
    personaPublic: filterPublicPersona(prompt, { enabled: policy.intimacyFilterEnabled }).text,
    publicMembers: senders.map((sender) => ({ name: sender.name, isCharacter: isAiMessage(sender) })),
    privateRecalls: selectPrivateRecalls(rt.memories.linesOf(roleId), listOf(annotations[roleId]), {
      enabled: policy.intimacyFilterEnabled && policy.privateRecallEnabled,
    }),
    trigger: { kind: triggerKind, text: [`${occasion}最近一条：`, ...newest].join('\n') },
  }
}

/** Thinking quotes the persona and the memories freely. Some services send it in the text, some without its opening tag. */
const withoutThinking = (answer: string): string =>
  splitThinkTags(answer)
    .visible.replace(/^[\s\S]*<\/think(?:ing)?>/i, '')
    .trim()

/**
 * What a role in its own chat knows, and the model that checks its words does not. Never for an answer to others:
 * by having the role repeat their guesses they would learn from its silence what it knows.
 */
export const privateLinesOf = (rt: Runtime, roleId: string): { text: string }[] =>
  [
    ...filterPublicPersona(rt.roles.requireRole(roleId).character.prompt).droppedLines,
    ...rt.memories.linesOf(roleId).map(({ content }) => content),
  ].map((text) => ({ text }))

type Said = Pick<GateInput, 'draft'> & Partial<Pick<GateInput, 'privateFragments' | 'allowedMemoryIds'>>

/** All that a role's model does in one turn in a server group, under the policy that holds when the turn begins. */
export const openGroupVoice = async (rt: Runtime, opened: GroupMemoryScope) => {
  const { clock, random } = rt.phone
  const store = rt.groupMemoryStore
  const roleId = opened.localProfileId

  const participantIds = (await fetchOwnCharacters(rt, opened, opened.groupId))
    .map(({ characterId }) => characterId)
    .filter((id) => rt.roles.findRole(id))
  const withMinor = [roleId, ...participantIds].some((id) => rt.roles.isWithMinor(id))
  const policy = { ...opened.policy, intimacyFilterEnabled: opened.policy.intimacyFilterEnabled || withMinor }

  const ask = async ({ system, user }: Prompt): Promise<string> => {
    const role = rt.roles.requireRole(roleId)
    const sessionKey = `group-memory-${roleId}-${randomBase36(random)}`
    const options = { timeLimitMs: MODEL_LIMIT_MS, participantIds }
    return (await rt.models.askAsCharacter(role, system, user, sessionKey, options)).text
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
    async writeDraft(scope: GroupMemoryScope, triggerKind: string): Promise<Said | null> {
      const input = await gatherReplyInputs(rt, { ...scope, policy }, triggerKind)
      const context = buildGroupReplyContext(scope, input, { nowMs: clock.now() })
      if (!context.ok) return null
      const answer = await ask({ system: context.system, user: `${context.user}\n\n${DRAFT_WISH}` })
      const draft = cutText(withoutThinking(answer).replace(/^「|」$/g, ''), DRAFT_LENGTH)
      return { draft, privateFragments: input.privateRecalls, allowedMemoryIds: context.recalledEntryIds }
    },

    async speak(scope: GroupMemoryScope, said: Said, publish: GateHooks['publish']): Promise<GateOutcome> {
      const hooks: GateHooks = {
        selfCheck: ({ system, user }) => ask({ system: withMinor ? `${system}\n${MINOR_CHECK}` : system, user }),
        rewrite: (draft) => ask({ system: REWRITE_TASK, user: draft }).then(withoutThinking),
        policyRevision: async () => (await store.loadGroupScope(scope)).policy.revision,
        async publish(body) {
          const account = await currentAccount(rt)
          if (!account || !isOfAccount(scope, account)) throw new Error('账号已切换，请重试')
          return publish(body)
        },
      }
      const publicFacts = rawWindow(scope).slice(-4).map(groupLine).join('\n')
      const outcome = await checkedPublish(hooks, {
        privateFragments: [],
        allowedMemoryIds: [],
        ...said,
        policy,
        publicFacts,
      })
      if (outcome.is === 'blocked') logGroupMemory('blocked', outcome.reason)
      return outcome
    },
  }
}
