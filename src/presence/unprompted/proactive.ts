import { historyWindow } from '#src/agent/history/history-window-rules'
import { endIfHungUp } from '#src/agent/model/model-error-rules'
import { spokenText } from '#src/agent/model/silence-rules'
import { summaryBlock } from '#src/agent/summary/compaction-rules'
import { isUnanswered, lastingDeeds, withDeeds } from '#src/agent/turn/unanswered-rules'
import type { CallMessage, ChatStreamCallbacks, ToolContext, ToolExecution } from '#src/agent/types'
import { localToday } from '#src/runtime/basics/date-rules'
import { shortText, textOf } from '#src/runtime/basics/value-rules'
import { heedTalk, isAgeAwaited } from '#src/runtime/role/own-words'
import { promptUserName } from '#src/runtime/role/user-name-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { RoleProfile } from '#src/runtime/types'
import { arrivedWords } from '../arrival-rules'
import type { ProactiveResult } from '../types'
import { instructedOccasion, OUT_OF_THE_BLUE, RUNTIME_OCCASION } from './occasion-rules'
import { shortPersonaPrompt, voiceCallReminder } from './proactive-rules'

export interface ProactiveRequest {
  /** What has happened, told to the role. */
  instruction: string
  /** The same for the user, as a line in the chat. */
  eventLabel?: string
  /** The active role when missing. */
  characterId?: string
  /** The words open a call: it has come about, and its line is stored, only once there are some. */
  voiceCall?: boolean
  /** That call runs on the iPhone's own call screen: one quick answer, without tools and thinking. */
  nativeSystemCall?: boolean
}

export type Delivery = { conversationId: string; reply: string } | { skipped: true; reason: 'dormant' | 'blocked' }

export interface Proactive {
  /**
   * The role speaks first, in its newest conversation. When the model fails, the line of what has happened stays
   * unanswered; so it does when the model has no words, and `reply` is empty then. That of a call, or of a message
   * out of the blue, comes only with the words.
   */
  proactiveReply(request: ProactiveRequest, callbacks?: ChatStreamCallbacks): Promise<ProactiveResult>
  /** The user writes or calls in that chat: what the role writes there unasked, or waits to, would not know of it, and ends. */
  giveWay(conversationId: string): void
  /** Stores a text of the continuous-runtime server. An action that was delivered before gets the same answer again. */
  deliverRuntimeMessage(payload: { text?: unknown; character_id?: unknown }, actionId?: string): Promise<Delivery>
}

/** Nobody has said anything that a link could answer, and what the role has read may want one. */
const ONLY_IN_ANSWERS = 'open_link'

/** The answer was lost with the app or the network. Anything else would stand in its place. */
const ANSWER_FIRST = '用户最后发来的，你还没有回。现在回它'

export const createProactive = (rt: Runtime): Proactive => {
  /** What ends the reply that is being written in a chat. */
  const endings = new Map<string, AbortController>()
  /** How often the user has come first in a chat. */
  const interruptions = new Map<string, number>()

  const giveWay: Proactive['giveWay'] = (conversationId) => {
    endings.get(conversationId)?.abort()
    interruptions.set(conversationId, (interruptions.get(conversationId) ?? 0) + 1)
  }

  /** Runs the work until the user writes in that chat. Once a tool has begun, the role must tell of it. */
  const untilUserWrites = async <Result>(
    conversationId: string,
    work: (signal: AbortSignal) => Promise<Result>,
  ): Promise<Result> => {
    const ending = new AbortController()
    endings.set(conversationId, ending)
    const stopListening = rt.phone.events.on(
      'morvik-tool-start',
      (tool) => tool.conversationId === conversationId && endings.delete(conversationId),
    )
    try {
      return await work(ending.signal)
    } finally {
      endings.delete(conversationId)
      stopListening()
    }
  }

  const requireWriter = (roleId: string): RoleProfile => {
    const role = rt.roles.findRole(roleId)
    if (!role) throw new Error('主动消息所属角色已经不存在')
    return role
  }

  const requirePlace = ({ roleId, conversationId }: ToolContext): void => {
    requireWriter(roleId)
    if (rt.conversations.findConversation(conversationId)?.characterId !== roleId) {
      throw new Error('主动消息所属会话已经不存在')
    }
  }

  const ask = async (
    place: ToolContext,
    messages: readonly CallMessage[],
    { instruction, voiceCall = false, nativeSystemCall = false }: ProactiveRequest,
    { onDelta, onThinking, signal }: ChatStreamCallbacks,
    toolExecutions: ToolExecution[],
  ) => {
    const { platform } = rt.phone
    const { roleId } = place
    const spoken = voiceCall && platform !== 'web'
    const oneShot = spoken && platform === 'ios' && nativeSystemCall
    const chat = rt.conversations.conversationMessages(place.conversationId)
    await heedTalk(rt, [roleId], chat, { signal, inCall: voiceCall })
    const window = historyWindow(messages, platform)
    const ownChat = roleId === rt.roles.activeRoleId()
    const context = { ...place, ownChat, instruction, ofChild: isAgeAwaited(rt) || rt.nursery.isSpokenOf(window) }
    const listed = ownChat && !oneShot ? await rt.toolList.toolNamesForTurn(window, context) : []
    const withheld = [ONLY_IN_ANSWERS, ...(spoken ? ['send_voice_message', 'voice_speak'] : [])]
    const provider = { ...requireWriter(roleId).provider }
    const before = summaryBlock(rt.conversations.requireConversation(place.conversationId))

    /** The active role has its whole prompt and its tools; another one only knows who it is. */
    const promptWith = (toolNames: string[], memoryTokens: number): string => {
      if (!ownChat) {
        const { character } = requireWriter(roleId)
        const memories = rt.memories.lastLinesOf(roleId, 12)
        return shortPersonaPrompt(character, promptUserName(character, rt.records.settings()), memories)
      }
      const told = { toolNames, ownChat, ofChild: context.ofChild, memoryTokens }
      const prompt = rt.prompts.buildChatPrompt(roleId, localToday(rt.phone.clock.now()), told)
      return spoken ? prompt + voiceCallReminder : prompt
    }

    const reply = await rt.turns.askWithRoom({
      context,
      provider,
      messages: window,
      offered: listed.filter((name) => !withheld.includes(name)),
      promptWith: (...given) => promptWith(...given) + before,
      toolExecutions,
      ask: (...asked) => rt.models.streamWithDesireTag(...asked),
      options: { onDelta, onThinking, signal, ...(oneShot && { nativeSystemCall, tools: false }) },
    })
    // Nothing more is asked or locked for a chat that was deleted meanwhile.
    requirePlace(place)
    return rt.replies.finishReply(reply, { ...context, history: window, provider, signal, lockHandled: false })
  }

  const generateProactiveReply = async (
    place: ToolContext,
    given: ProactiveRequest,
    callbacks: ChatStreamCallbacks,
  ): Promise<ProactiveResult> => {
    const { conversationId } = place
    requirePlace(place)
    callbacks.onConversation?.(conversationId)
    const chat = rt.conversations.conversationMessages(conversationId)
    const owesAnswer = given.eventLabel === OUT_OF_THE_BLUE && isUnanswered(chat.at(-1))
    const request = owesAnswer ? { ...given, instruction: ANSWER_FIRST } : given
    const occasion = instructedOccasion(request.instruction, request.eventLabel)
    const messages = [...chat, { role: 'user' as const, event: true, ...occasion, createdAt: rt.phone.clock.now() }]
    // Whoever closes the page meanwhile would find a heading without a message.
    const comesWithWords = request.voiceCall || occasion.eventLabel === OUT_OF_THE_BLUE

    return rt.replies.withToolResults(async (toolExecutions) => {
      const write = async (signal: AbortSignal) => {
        if (!comesWithWords) {
          rt.unprompted.addOccasion(place, occasion)
          await rt.records.persistDb()
        }
        const own = { ...callbacks, signal }
        return ask(place, messages, request, own, toolExecutions).finally(() => endIfHungUp(signal))
      }
      // Whoever brings a signal, as a call does, ends the reply by that.
      const { parts } = await (callbacks.signal ? write(callbacks.signal) : untilUserWrites(conversationId, write))
      requirePlace(place)
      const { content: written, ...carried } = parts
      const fields = { ...carried, ...withDeeds(...lastingDeeds(toolExecutions)) }
      const content = spokenText(written) || fields.transfer ? written : ''
      if (content) {
        await rt.unprompted.deliver([{ ...place, content, fields, ...(comesWithWords && { occasion }) }])
      }
      return { conversationId, reply: content, thinking: parts.thinking, usage: parts.usage }
    })
  }

  return {
    async proactiveReply(request, callbacks = {}) {
      const instruction = textOf(request.instruction).trim()
      if (!instruction) throw new Error('缺少主动开口的情境说明')
      const roleId = requireWriter(request.characterId || rt.roles.activeRoleId()).id
      const conversationId = rt.unprompted.conversationFor(roleId).id
      if (request.voiceCall) giveWay(conversationId)
      const before = interruptions.get(conversationId)
      return rt.turns.runInConversationQueue(conversationId, () => {
        // Written only now, it would come between the user's words and their answer.
        if (!callbacks.signal && interruptions.get(conversationId) !== before) throw new Error('The user came first')
        return generateProactiveReply({ roleId, conversationId }, { ...request, instruction }, callbacks)
      })
    },

    giveWay,

    async deliverRuntimeMessage({ text, character_id }, actionId) {
      const origin = actionId ? ({ field: 'runtimeActionId', id: actionId } as const) : undefined
      const roleId = textOf(character_id) || rt.roles.activeRoleId()
      const content = shortText(arrivedWords(textOf(text), rt.roles.profileName(roleId)), 2000)
      if (!origin || !rt.unprompted.findByOrigin(origin)) {
        const role = rt.roles.findRole(roleId)
        if (!content || !role) throw new Error('连续运行时动作缺少可投递的角色或文本')
        if (role.character.dormant) return { skipped: true, reason: 'dormant' }
        if (role.character.userBlocked) return { skipped: true, reason: 'blocked' }
      }
      const { message } = rt.unprompted.add({ roleId, content, origin, occasion: RUNTIME_OCCASION })
      await rt.records.persistDb()
      return { conversationId: message.conversationId, reply: message.content }
    },
  }
}
