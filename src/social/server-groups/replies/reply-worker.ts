import { every } from '#src/platform/every'
import { listOf, numberOf, recordOf, textOf } from '#src/runtime/basics/value-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { Answering } from '../../privacy/pass-on-rules'
import { privateLinesOf } from '../../privacy/privacy-gate'
import { readGroupName, readList, readMessage } from '../../server/reply-rules'
import { compareSeq } from '../../server/seq-rules'
import { withoutPrivateName } from '../../server/shown-name'
import { socialPath, statusOf } from '../../server/social-wire'
import { bindingsOf, currentAccount } from '../memory/account'
import { strengthenRecalled } from '../memory/entry-rules'
import { ingestGroupMessages, rawWindow, toRawMessage } from '../memory/ingest-rules'
import {
  changeMembershipEpoch,
  type GroupAccount,
  type GroupMemoryBinding,
  type GroupMemoryScope,
  type GroupRawMessage,
  groupScopeKey,
  type ScopeIdentity,
} from '../memory/scope-rules'
import { fetchOwnCharacters, logGroupMemory, openGroupVoice, type SpeechOutcome } from './group-voice'
import { createTurnTracker, evaluateGroupTurn, topicRelevant, turnKey } from './turn-rules'

/** Answers for the user's roles in server groups, from this phone, so that what they know stays here. */
export interface GroupReplyWorker {
  /** On Android: from now on the worker runs whenever there is an account, and anew when that changes. */
  followAccount(): void
  start(): void
  tick(): Promise<void>
  /** What a role says of its own accord, and what of it was sent; null when this phone does not speak for it there. */
  speakInGroupChecked(
    identity: ScopeIdentity,
    draft: string,
    answering?: Answering,
  ): Promise<(SpeechOutcome & { sent: string }) | null>
}

const TASKS_PATH = '/v1/social/reply-tasks'
const FIRST_TICK_MS = 1500
const POLL_INTERVAL_MS = 8000
const ACCOUNT_CHECK_MS = 30_000
const TICKS_PER_SYNC = 6
const LEASE_TTL_SEC = 300
/** The check could not be asked, or the user changed a switch meanwhile. */
const UNJUDGED = ['check_error', 'policy_changed']

const readTask = (value: unknown) => {
  const task = recordOf(value)
  return {
    path: TASKS_PATH + socialPath`/${textOf(task.taskId)}`,
    characterId: textOf(task.characterId),
    triggerKind: textOf(task.triggerKind) || 'topic',
    triggerSeq: textOf(task.triggerSeq),
    group: {
      groupId: textOf(task.groupId),
      groupName: textOf(task.groupName),
      membershipEpoch: numberOf(task.membershipEpoch),
      visibleFromSeq: textOf(task.visibleFromSeq),
    },
  }
}

type ReplyTask = ReturnType<typeof readTask>

const speakerKey = (binding: GroupMemoryBinding) =>
  turnKey({ userId: binding.ownerUserId, characterId: binding.serverCharacterId })

export const createGroupReplyWorker = (rt: Runtime): GroupReplyWorker => {
  const { clock, page } = rt.phone
  const tracker = createTurnTracker()
  /** One for each time the worker is started, so that a tick from before a restart starts no second chain. */
  let run: { cancel(): void } | undefined
  let busy = false
  let ticks = 0

  const post = (path: string, body: Record<string, unknown>) => rt.socialApi.request(path, 'POST', body)
  /** When the server does not hear this, the lease runs out by itself. */
  const tell = (path: string, body: Record<string, unknown>) => post(path, body).catch(() => {})

  const findBinding = async (account: GroupAccount, characterId: string): Promise<GroupMemoryBinding | undefined> => {
    const [binding, second] = (await bindingsOf(rt, account)).filter((one) => one.serverCharacterId === characterId)
    return binding && !second && rt.roles.findRole(binding.localProfileId) ? binding : undefined
  }

  const openScope = async (identity: ScopeIdentity): Promise<GroupMemoryScope> => {
    const { membershipEpoch, visibleFromSeq } = identity
    const scope = await rt.groupMemoryStore.loadGroupScope(identity)
    if (!membershipEpoch || membershipEpoch === scope.membershipEpoch) return scope
    return rt.groupMemoryStore.changeGroupScope(identity, (stored) => {
      changeMembershipEpoch(stored, membershipEpoch, visibleFromSeq || '0', clock.now())
      return stored
    })
  }

  const fetchMessages = async (groupId: string, query: Record<string, string>): Promise<GroupRawMessage[]> => {
    const path = socialPath`/v1/social/groups/${groupId}/messages`
    const { messages } = await rt.socialApi.request(`${path}?${new URLSearchParams(query)}`)
    return readList(messages, readMessage).map((message) => toRawMessage(message, clock.now()))
  }

  const takeIn = (identity: ScopeIdentity, messages: GroupRawMessage[]) =>
    rt.groupMemoryStore.changeGroupScope(identity, (scope) => {
      ingestGroupMessages(scope, messages)
      return scope
    })

  const turnOf = async (scope: GroupMemoryScope) =>
    evaluateGroupTurn({
      recentMessages: rawWindow(scope).slice(-12),
      characterKey: speakerKey(scope),
      settings: (await rt.groupMemoryStore.loadGroupMemoryMeta()).turnSettings[groupScopeKey(scope)],
      nowMs: clock.now(),
      state: tracker.state(scope.groupId, speakerKey(scope)),
    })

  /** A draft that was never judged leaves the task open: it comes again when its lease has run out. */
  const answerTask = async (task: ReplyTask, opened: GroupMemoryScope, lease: Record<string, unknown>) => {
    const { groupId, groupName } = task.group
    const held = { leaseToken: lease.leaseToken, policyRevision: lease.policyRevision ?? opened.policy.revision }
    const staySilent = () => tell(`${task.path}/complete`, { ...held, pass: true })
    if (rt.roles.isRoleDormant(opened.localProfileId)) return staySilent()

    const voice = await openGroupVoice(rt, opened)
    const messages = await fetchMessages(groupId, { limit: '60', through: textOf(lease.triggerSeq) || task.triggerSeq })
    const filled = await takeIn(opened, messages)
    const turn = await turnOf(filled)
    if (!turn.allow && turn.reason !== 'min_interval') return staySilent()
    await voice.compactIfDue(filled, groupName)

    const scope = await rt.groupMemoryStore.loadGroupScope(opened)
    const role = rt.roles.requireRole(scope.localProfileId)
    // By the whole persona, its silence would tell others what that says of the user.
    const known = { ...role, character: { ...role.character, prompt: await rt.publicPersonas.textOf(role.id) } }
    if (!topicRelevant(scope, known, task.triggerKind)) return staySilent()
    tracker.countDraft(groupId, speakerKey(scope), clock.now())
    const said = await voice.writeDraft(scope, task.triggerKind)
    if (!said) return staySilent()

    const outcome = await voice.speak(scope, said, (body) => post(`${task.path}/complete`, { ...held, body }))
    if (outcome.is === 'blocked' && UNJUDGED.includes(outcome.reason)) return
    // Another try at what was refused would only ask until the check lets something through.
    if (outcome.is !== 'published') return staySilent()
    tracker.noteSent(groupId, speakerKey(scope), clock.now())
    await rt.groupMemoryStore.changeGroupScope(scope, (stored) =>
      strengthenRecalled(stored, outcome.recalledEntryIds, clock.now()),
    )
    logGroupMemory('published')
  }

  const confirmPublished = async (task: ReplyTask, binding: GroupMemoryBinding): Promise<boolean> => {
    const newest = await fetchMessages(task.group.groupId, { limit: '20' }).catch(() => [])
    return newest.some((one) => turnKey(one) === speakerKey(binding) && compareSeq(one.seq, task.triggerSeq) > 0)
  }

  const runReplyTask = async (task: ReplyTask, binding: GroupMemoryBinding) => {
    const scope = await openScope({ ...binding, ...task.group })
    if (!scope.policy.memoryEnabled) return tell(`${task.path}/release`, { leaseToken: null })
    const lease = await post(`${task.path}/claim`, { deviceId: binding.localProfileId, ttlSec: LEASE_TTL_SEC })
    try {
      await answerTask(task, scope, lease)
    } catch (error) {
      const { status, code, message } = recordOf(error)
      const isLeaseGone = status === 409 || /lease|task/i.test(textOf(message))
      if (isLeaseGone && (await confirmPublished(task, binding))) return
      await tell(`${task.path}/release`, { leaseToken: lease.leaseToken })
      logGroupMemory('task_failed', code ?? status ?? 'error')
    }
  }

  const syncBoundGroups = async (account: GroupAccount) => {
    const { groups } = await rt.socialApi.request('/v1/social/groups')
    for (const { id: groupId, name: groupName } of readList(groups, readGroupName)) {
      for (const character of await fetchOwnCharacters(rt, account, groupId).catch(() => [])) {
        // Another phone may have brought one that only has the same id.
        const isOurs = character.name === rt.roles.findRole(character.characterId)?.character.name.trim()
        if (isOurs) await rt.sentPersonas.noteFound(character.characterId)
        const binding = await findBinding(account, character.characterId)
        if (!binding) continue
        const scope = await openScope({ ...binding, groupId, groupName, membershipEpoch: character.membershipEpoch })
        const since = scope.ingest.lastContiguousSeq
        const messages = await fetchMessages(groupId, { limit: '50', ...(since !== '0' && { since }) })
        if (messages.length) await takeIn(scope, messages)
      }
    }
  }

  const pollReplyTasks = async () => {
    const began = run
    const account = await currentAccount(rt)
    if (!account) return
    const { tasks } = await rt.socialApi.request(`${TASKS_PATH}?limit=10`)
    for (const task of listOf(tasks).map(readTask)) {
      const binding = await findBinding(account, task.characterId)
      if (run !== began) return
      if (binding) await runReplyTask(task, binding)
    }
    if (run === began && ticks % TICKS_PER_SYNC === 0) await syncBoundGroups(account).catch(() => {})
  }

  const tick = async () => {
    if (!run || busy || !rt.socialApi.configured() || !page.online() || page.hidden()) return
    busy = true
    ticks += 1
    try {
      await pollReplyTasks()
    } catch (error) {
      // A server that knows no reply tasks answers 404.
      if (statusOf(error) !== 404) logGroupMemory('tick_failed', statusOf(error) || 'error')
    }
    busy = false
  }

  const start = () => {
    if (run) return
    const next = async () => {
      await tick()
      if (run === own) own.cancel = clock.after(POLL_INTERVAL_MS, next)
    }
    const own = { cancel: clock.after(FIRST_TICK_MS, next) }
    run = own
  }

  const stop = () => {
    run?.cancel()
    run = undefined
    tracker.reset()
  }

  return {
    start,
    tick,

    followAccount() {
      if (rt.phone.platform !== 'android') return
      let known = ''
      const check = () => {
        const account = rt.socialApi.scope()
        if (account !== known || !rt.socialApi.configured()) stop()
        known = account
        if (rt.socialApi.configured()) start()
      }
      check()
      every(clock, ACCOUNT_CHECK_MS, check)
      page.onShow(tick)
      page.onOnline(tick)
    },

    async speakInGroupChecked(identity, draft, answering) {
      const scope = await rt.groupMemoryStore.loadGroupScope(identity)
      if (scope.policy.generationMode !== 'owner_device') return null
      const turn = await turnOf(scope)
      if (!turn.allow) {
        logGroupMemory('turn_blocked', turn.reason)
        return { is: 'blocked', reason: turn.reason, sent: '' }
      }
      const { groupId, serverCharacterId: characterId, policy } = scope
      tracker.countDraft(groupId, speakerKey(scope), clock.now())
      // In its own chat the role knows everything, so here the filter holds whatever its switch says.
      const voice = await openGroupVoice(rt, { ...scope, policy: { ...policy, intimacyFilterEnabled: true } })
      const lines = await privateLinesOf(rt, scope.localProfileId)
      const said = { draft, ...lines, answering, allowedMemoryIds: [] }
      let sent = ''
      const outcome = await voice.speak(scope, said, async (body) => {
        sent = await withoutPrivateName(rt, scope.localProfileId, body)
        await post(`${TASKS_PATH}/publish`, { groupId, characterId, body: sent, policyRevision: policy.revision })
      })
      if (outcome.is === 'published') tracker.noteSent(groupId, speakerKey(scope), clock.now())
      return { ...outcome, sent }
    },
  }
}
