import { throwIfAborted } from '#src/runtime/basics/aborted'
import { deepClone } from '#src/runtime/basics/clone-rules'
import { heedMessage } from '#src/runtime/role/own-words'
import type { Runtime } from '#src/runtime/runtime'
import { tellAll } from '#src/runtime/tell-all'
import {
  type BranchPoint,
  type ChatMessage,
  type ChatStreamCallbacks,
  type ChatTurnResult,
  ROOT_ANCHOR,
} from '../types'
import { answerChat } from './answer-chat'
import { askRole, turnResult } from './ask-role'
import { followMessage } from './chat-title-rules'
import { newMessage } from './new-message'
import { putBehind } from './put-behind'
import { rememberDeeds, saveChat } from './save-chat'
import type { BranchRequest, BranchState, ReplyRequest, Turns } from './turns'
import {
  FINISH_YOUR_WORDS,
  isUnanswered,
  lastingDeeds,
  PRESSED_CONTINUE,
  replacedDeeds,
  SILENCE,
  withDeeds,
} from './unanswered-rules'
import {
  anchorOf,
  keepSettledTransfers,
  liveVersion,
  parkLiveVersion,
  recordBranchVersion,
  tailAfter,
  versionsWith,
} from './version-rules'

const idsOf = (messages: readonly ChatMessage[]): Set<string> => new Set(messages.map(({ id }) => id))

/** Which messages a new answer replaces. */
interface Rewrite {
  all: readonly ChatMessage[]
  /** The first message that belongs to the version. */
  versionFrom: number
  /** The first message that goes; the new reply takes its place. */
  dropFrom: number
  /** Changes the message before the new reply. */
  edit?: Pick<ChatMessage, 'content' | 'editedAt' | 'voiceNote'>
}

type VersionTurns = Pick<
  Turns,
  'regenerateReply' | 'editMessageAndResend' | 'continueReply' | 'switchBranch' | 'deleteBranch'
>

export const createVersionTurns = (rt: Runtime, inQueue: Turns['runInConversationQueue']): VersionTurns => {
  /** Nothing stored changes before the new reply is there. */
  const answerAnew = (
    { conversationId, localDate }: ReplyRequest,
    callbacks: ChatStreamCallbacks,
    { all, versionFrom, dropFrom, edit }: Rewrite,
  ): Promise<ChatTurnResult> =>
    rt.replies.withToolResults(async (toolExecutions) => {
      const known = rt.conversations.requireConversation(conversationId)
      const roleId = known.characterId
      const context = { roleId, conversationId }
      const last = all[dropFrom - 1]
      const replacedIds = idsOf(all.slice(dropFrom))
      const messages = all.slice(0, dropFrom)
      if (last && edit) {
        messages[dropFrom - 1] = { ...last, ...edit }
        heedMessage(rt, messages[dropFrom - 1]!)
      }
      callbacks.onConversation?.(conversationId)

      const parked = versionsWith(known, all.slice(0, versionFrom), messages.at(-1))
      const doneAlready = [all.slice(dropFrom), ...parked].flatMap(replacedDeeds)
      const ask = async () => {
        const question = { ...context, messages, replacedIds, localDate, callbacks, toolExecutions, doneAlready }
        const finished = await askRole(rt, question)
        throwIfAborted(callbacks.signal)
        return finished
      }
      const { parts } = await ask().catch(async (error) => {
        await rememberDeeds(rt, edit ? last : all[dropFrom], toolExecutions)
        throw error
      })

      const conversation = rt.conversations.requireConversation(conversationId)
      const stored = () => rt.conversations.conversationMessages(conversationId)
      // Messages may have been deleted meanwhile.
      const left = (messages: readonly ChatMessage[]) => {
        const ids = idsOf(messages)
        return stored().filter(({ id }) => ids.has(id))
      }
      const { anchorKey, asides } = anchorOf(conversation, left(all.slice(0, versionFrom)))
      const replaced = left(all.slice(versionFrom))
      const deeds = withDeeds(...doneAlready, ...lastingDeeds(toolExecutions, parts.brokenOff))
      const reply = newMessage(rt, context, { role: 'assistant', ...parts, ...deeds })
      rt.messages.insertAfterMessage(conversationId, last?.id ?? '', reply)
      putBehind(rt, reply, all)
      rt.messages.remove(({ id }) => replacedIds.has(id))
      if (last && edit) {
        rt.messages.update(
          ({ id }) => id === last.id,
          () => edit,
        )
        followMessage(rt.records.db(), conversation, last.content, edit.content)
      }
      const live = tailAfter(stored(), anchorKey) ?? stored()
      // From a version without a message there would be no way back.
      const isSeen = replaced.some(({ event }) => !event)
      if (isSeen) recordBranchVersion(conversation, anchorKey, asides.concat(replaced), live)
      conversation.updatedAt = reply.createdAt
      tellAll(rt.joins.chatRewritten, roleId)
      await rt.records.persistDb()
      return { ...turnResult(conversationId, parts), messageId: reply.id }
    })

  /** Shows the chosen version in place of the live one. `choose` fails with a sentence when there is none. */
  const showVersion = async (
    { conversationId, anchorKey = ROOT_ANCHOR }: BranchRequest,
    choose: (point: BranchPoint | undefined) => number,
    forgetLive: boolean,
  ): Promise<BranchState> => {
    const conversation = rt.conversations.requireOwnConversation(conversationId)
    const points = conversation.branchPoints ?? {}
    const target = choose(points[anchorKey])
    const point = points[anchorKey] as BranchPoint
    const live = tailAfter(rt.conversations.conversationMessages(conversationId), anchorKey)
    if (!live) throw new Error('找不到对应的消息位置')
    const version = point.versions[target]
    if (!version?.length) throw new Error('这个对话版本的快照已经损坏')

    const show = () => {
      parkLiveVersion(conversation, anchorKey, live)
      const parked = point.activeIndex
      const liveIds = idsOf(live)
      rt.messages.exchange(({ id }) => liveIds.has(id), keepSettledTransfers(version, live))
      followMessage(rt.records.db(), conversation, live[0]?.content ?? '', version[0]?.content)
      Object.assign(points, deepClone(point.descendants[target]))
      point.activeIndex = target
      if (forgetLive) {
        point.versions.splice(parked, 1)
        point.descendants.splice(parked, 1)
        if (target > parked) point.activeIndex -= 1
      }
      conversation.updatedAt = rt.phone.clock.now()
      tellAll(rt.joins.chatRewritten, conversation.characterId)
    }
    if (forgetLive) await rt.wallet.deleteReturningTransfers(conversationId, show)
    else {
      show()
      await rt.records.persistDb()
    }
    return { conversationId, activeIndex: point.activeIndex, versionCount: point.versions.length }
  }

  /** What the role is still writing there unasked would hold up the queue. */
  const inQueueAtOnce: typeof inQueue = (conversationId, task) => {
    rt.proactive.giveWay(conversationId)
    return inQueue(conversationId, task)
  }

  return {
    regenerateReply: (request, callbacks = {}) =>
      inQueueAtOnce(request.conversationId, async () => {
        rt.conversations.requireOwnConversation(request.conversationId)
        const { all, index } = rt.conversations.findMessageIndex(request.conversationId, request.messageId)
        if (index < 0) throw new Error('这条回复已经不存在了')
        if (all[index]?.role !== 'assistant') throw new Error('只能重新生成 AI 的回复')
        // The user's message and its answer are paged together.
        const versionFrom = all[index - 1]?.role === 'user' ? index - 1 : index
        return answerAnew(request, callbacks, { all, versionFrom, dropFrom: index })
      }),

    editMessageAndResend: (request, callbacks = {}) =>
      inQueueAtOnce(request.conversationId, async () => {
        const content = request.content.trim()
        if (!content) throw new Error('消息内容不能为空')
        rt.conversations.requireOwnConversation(request.conversationId)
        const { all, index } = rt.conversations.findMessageIndex(request.conversationId, request.messageId)
        if (index < 0) throw new Error('这条消息已经不存在了')
        if (all[index]?.role !== 'user') throw new Error('只能编辑你自己发出的消息')
        const { voiceNote } = all[index]
        const edit = {
          content,
          editedAt: rt.phone.clock.now(),
          // Now there are words in place of those that nobody could hear.
          ...(voiceNote && { voiceNote: { ...voiceNote, failed: undefined } }),
        }
        return answerAnew(request, callbacks, { all, versionFrom: index, dropFrom: index + 1, edit })
      }),

    async continueReply({ conversationId, localDate }, callbacks = {}) {
      const { characterId: roleId } = rt.conversations.requireOwnConversation(conversationId)
      const context = { roleId, conversationId }
      rt.proactive.giveWay(conversationId)
      const last = rt.conversations.conversationMessages(conversationId).at(-1)
      // Nobody is silent while a reply has failed or broken off: it is only asked for again.
      if (!isUnanswered(last) && !last?.brokenOff) {
        const withToy = rt.controllers.device()?.isConnected() && !rt.roles.isWithMinor(roleId)
        const event = withToy ? PRESSED_CONTINUE : SILENCE
        rt.messages.append(newMessage(rt, context, { role: 'user', event: true, ...event }))
        await saveChat(rt, conversationId)
      }
      callbacks.onConversation?.(conversationId)
      const messages = rt.conversations.conversationMessages(conversationId)
      const extraPrompt = last?.brokenOff ? FINISH_YOUR_WORDS : ''
      return answerChat(rt, { ...context, messages, localDate, extraPrompt }, callbacks)
    },

    switchBranch: ({ direction, ...request }) =>
      showVersion(
        request,
        (point) => {
          if (!point?.versions.length) throw new Error('这条消息没有其他版本')
          const target = liveVersion(point) + (direction === 'prev' ? -1 : 1)
          if (target < 0 || target >= point.versions.length) throw new Error('已经是这一侧最后一个版本了')
          return target
        },
        false,
      ),

    deleteBranch: (request) =>
      showVersion(
        request,
        (point) => {
          if (!point || point.versions.length < 2) {
            throw new Error('这条消息没有可单独删除的其他分支')
          }
          const live = liveVersion(point)
          return live + 1 < point.versions.length ? live + 1 : live - 1
        },
        true,
      ),
  }
}
