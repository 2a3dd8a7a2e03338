import { weekdayStamp } from '#src/agent/history/message-text-rules'
import { explainFailure } from '#src/agent/model/model-advice-rules'
import type { ModelError } from '#src/agent/model/model-error-rules'
import { unlessPassed } from '#src/agent/model/silence-rules'
import type { ChatMessage } from '#src/agent/types'
import { toldAmongOthers } from '#src/relations/memory/memory-rules'
import { shuffled } from '#src/runtime/basics/list-rules'
import { logFailure } from '#src/runtime/log-failure'
import { createQueue } from '#src/runtime/queue'
import { heedTalk } from '#src/runtime/role/own-words'
import { canRoleAct } from '#src/runtime/role/role-rules'
import { toldUserName } from '#src/runtime/role/user-name-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { RoleProfile } from '#src/runtime/types'
import { visibleGroupMessages } from '../group-rules'
import type { GroupChat } from '../types'
import { buildGroupSystemPrompt, CUES, transcriptOf, turnPrompt } from './group-prompt-rules'
import { summarizeGroupToMemory } from './group-summary'
import {
  cleanReply,
  GROUP_MEMBER_TIMEOUT_MS,
  groupMemberErrorPolicy,
  groupTurnTools,
  mentions,
  providerAccessKey,
} from './member-rules'

export interface GroupSendOptions {
  signal?: AbortSignal
  /** The user's line is stored. */
  onStored?(): void
  /** A member's line, once it is saved. */
  onGroupMessage?(message: ChatMessage): void
  onMemberError?(failure: { memberId: string; name: string; message: string }): void
}

/** Who speaks when. Nothing guards a group: several rounds may run in it, and in others, at the same time. */
export interface GroupTurns {
  /** Fails only while the user's line is not stored; no member's failure ends it. */
  groupChatSend(
    send: { groupId: string; message: string },
    options?: GroupSendOptions,
  ): Promise<{ ok: true; replies: number; interrupted: boolean }>
  /** The others may answer a role that spoke up by itself. Never fails, and reports no member's failure. */
  runGroupFollowUp(
    groupId: string,
    options: { starterProfileId: string; maxMessages?: number; rounds?: number },
  ): Promise<{ ok: true; replies: number } | { ok: false }>
}

interface Round extends GroupSendOptions {
  groupId: string
  /** The role that spoke up by itself, and is being answered. */
  starterId?: string
  passes: number
  maxMessages: number
  /** Who of the shuffled members gets a turn, in which order. */
  lineUp(memberIds: string[]): string[]
  cue(memberId: string, pass: number): string
}

const TRANSCRIPT_LINES = 40

export const createGroupTurns = (rt: Runtime): GroupTurns => {
  const onAndroid = () => rt.phone.platform === 'android'
  const userName = () => toldUserName(rt.records.settings().character.userName)
  /** What one summary has read is no news for the next. */
  const inTurn = createQueue()

  /** What the member says; empty when it keeps quiet. */
  const askGroupMember = async (group: GroupChat, member: RoleProfile, cue: string, signal?: AbortSignal) => {
    const name = rt.roles.profileName(member.id)
    const participantIds = rt.groupChats.participantsOf(group)
    const system = buildGroupSystemPrompt({
      member,
      members: participantIds.map((id) => rt.roles.requireRole(id)),
      userName: userName(),
      memories: toldAmongOthers(rt.memories.fittingLinesOf(member.id)),
      userContext: rt.prompts.userContextSection(),
    })
    const seen = visibleGroupMessages(rt.groupChats.getGroupMessages(group.id), group, member)
    const now = rt.phone.clock.now()
    const messages = seen.slice(-TRANSCRIPT_LINES)
    const transcript = transcriptOf({ messages, userName: userName(), profiles: rt.records.settings().profiles, now })
    const prompt = turnPrompt(transcript, `现在是${weekdayStamp(now)}。${cue}`, name)
    const others = [userName() || '用户', ...participantIds.filter((id) => id !== member.id).map(rt.roles.profileName)]
    const amongAdults = !rt.groupChats.hasMinor(group)
    const reply = await rt.models.askAsCharacter(member, system, prompt, group.id, {
      signal,
      participantIds,
      allowedToolNames: groupTurnTools,
      timeLimitMs: onAndroid() ? GROUP_MEMBER_TIMEOUT_MS : undefined,
    })
    // A minor who came in meanwhile must not read what was written without the rule for minors.
    return amongAdults && rt.groupChats.hasMinor(group) ? '' : unlessPassed(cleanReply(reply.text, name, others))
  }

  const afterRound = (group: GroupChat, speakerIds: string[]) => {
    void logFailure('[group-memory]', () => inTurn(group.id, () => summarizeGroupToMemory(rt, group.id)))
    rt.aiFriends.triggerPairChats(speakerIds)
    rt.ratings.queueContactRatings(rt.groupChats.getGroupMessages(group.id).flatMap(({ senderId }) => senderId ?? []))
  }

  /** Answers how many lines the members wrote. */
  const runRound = async (round: Round): Promise<number> => {
    const { groupId, signal } = round
    /** On Android: the members that failed, and the accounts that are exhausted. */
    const givenUp = new Set<string>()
    const speakerIds = round.starterId ? [round.starterId] : []
    let replies = 0
    /** The group as it is now, while the round goes on. */
    const goesOn = () =>
      signal?.aborted || replies >= round.maxMessages ? undefined : rt.groupChats.findGroupChat(groupId)

    const report = ({ id }: RoleProfile, message: string) =>
      round.onMemberError?.({ memberId: id, name: rt.roles.profileName(id), message })

    const runPass = async (pass: number, memberIds: string[]) => {
      for (const id of memberIds) {
        const group = goesOn()
        const member = rt.roles.findRole(id)
        if (!group) return
        if (!member || !group.memberIds.includes(id) || !canRoleAct(member)) continue
        const account = providerAccessKey(member.provider)
        if (givenUp.has(id) || givenUp.has(account)) continue
        try {
          const cue = speakerIds[speakerIds.length - 1] === id ? CUES.self : round.cue(id, pass)
          const text = await askGroupMember(group, member, cue, signal)
          if (!text || !goesOn() || !rt.roles.findRole(id)) continue
          const message = await rt.groupChats.storeMessage(groupId, text, id)
          replies += 1
          speakerIds.push(id)
          round.onGroupMessage?.(message)
        } catch (failure) {
          const error = failure as ModelError
          if (signal?.aborted) return
          if (onAndroid()) {
            const { exhausted, message } = groupMemberErrorPolicy(error)
            givenUp.add(exhausted ? account : id)
            report(member, message)
          } else if (/abort/i.test(`${error.name} ${error.message}`)) return
          else report(member, explainFailure(error) || '请求失败')
        }
      }
    }

    for (let pass = 0; pass < round.passes; pass += 1) {
      const before = replies
      await runPass(pass, round.lineUp(shuffled(goesOn()?.memberIds ?? [], rt.phone.random)))
      if (replies === before) break
    }
    const group = rt.groupChats.findGroupChat(groupId)
    if (group && replies) afterRound(group, speakerIds)
    return replies
  }

  /** Once for all members. */
  const heedUser = async (groupId: string, signal?: AbortSignal): Promise<void> => {
    const group = rt.groupChats.findGroupChat(groupId)
    const readers = group?.memberIds.filter((id) => canRoleAct(rt.roles.findRole(id))) ?? []
    const reader = readers[0] && rt.roles.findRole(readers[0])
    if (!group || !reader) return
    const seen = visibleGroupMessages(rt.groupChats.getGroupMessages(groupId), group, reader)
    await heedTalk(rt, readers, seen, { signal })
  }

  return {
    async groupChatSend({ groupId, message }, options = {}) {
      const { content } = await rt.groupChats.storeMessage(groupId, message)
      options.onStored?.()
      await heedUser(groupId, options.signal)
      const isMentioned = (id: string) => mentions(content, rt.roles.profileName(id))
      const replies = await runRound({
        ...options,
        groupId,
        passes: 3,
        maxMessages: 6,
        lineUp: (ids) => [...ids.filter(isMentioned), ...ids.filter((id) => !isMentioned(id))],
        cue: (id, pass) => (pass ? CUES.members : CUES[isMentioned(id) ? 'mentioned' : 'user'](userName() || '用户')),
      })
      return { ok: true, replies, interrupted: options.signal?.aborted === true }
    },

    async runGroupFollowUp(groupId, { starterProfileId, maxMessages = 3, rounds = 2 }) {
      if (!rt.groupChats.findGroupChat(groupId)) return { ok: false }
      const replies = await runRound({
        groupId,
        starterId: starterProfileId,
        passes: rounds,
        maxMessages,
        lineUp: (ids) => ids.filter((id) => id !== starterProfileId),
        cue: () => CUES.starter(rt.roles.profileName(starterProfileId)),
        onGroupMessage: (message) => rt.phone.events.emit('morvik-group-message', { groupId, message }),
      })
      return { ok: true, replies }
    },
  }
}
