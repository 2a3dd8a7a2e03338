import type { Runtime } from '#src/runtime/runtime'
import type { ProviderConfig } from '#src/runtime/types'
import { successfulOutputs } from '../tools/execution-rules'
import type {
  AffectionateAction,
  CallMessage,
  ChatMessage,
  ModelReply,
  TokenUsage,
  ToolContext,
  ToolExecution,
  VoiceMessage,
} from '../types'
import { withoutOwnName } from './own-name-rules'
import {
  APP_MARKER,
  addTranslationUsage,
  cleanTranslation,
  hasChinese,
  looksEnglish,
  stripMisplacedTranslation,
} from './translation-rules'
import { voiceFollowupText, voiceReplyText } from './voice-reply-rules'

/** The turn that a reply belongs to. */
export interface ReplyTurn extends ToolContext {
  /** What the model was asked, the newest message last. */
  history: CallMessage[]
  provider: ProviderConfig
  signal?: AbortSignal
  /** The app has carried out a lock or an unlock in this turn. */
  lockHandled: boolean
}

/** What a reply puts on its message, and the gestures that go before it. */
export interface FinishedReply {
  parts: Required<
    Pick<
      ChatMessage,
      'content' | 'thinking' | 'usage' | 'voiceMessage' | 'voiceMessages' | 'voiceFollowup' | 'transfer'
    >
  > &
    Pick<ChatMessage, 'brokenOff'>
  gestures: AffectionateAction[]
  unexecuted: boolean
}

/** What has come of a reply. */
type Written = Pick<ModelReply, 'text' | 'thinking' | 'toolExecutions' | 'isCut'> & { usage: TokenUsage | null }

const TRANSLATOR = [
  '你是一位准确的英译中译者。',
  '把用户给出的英文完整译成自然的简体中文，保留段落、Markdown、专有名词和语气。',
  '只输出中文译文本身，不要写“中文”“翻译”之类的标题，不要解释，不要代码围栏。',
].join('\n')

/** From what a model answered to what is stored; for every reply in which tools may have run. */
export interface Replies {
  finishReply(reply: ModelReply, turn: ReplyTurn): Promise<FinishedReply>
  /** The same of a reply that did not come to its end: no model is asked about it. */
  finishBrokenOff(read: Written, roleId: string): Promise<FinishedReply>
  /**
   * Runs the work of one reply and hands it the list for `toolExecutions`. Money and voices that no
   * stored message carries when the work ends, well or badly, go back where they came from.
   */
  withToolResults<T>(work: (executions: ToolExecution[]) => Promise<T>): Promise<T>
  /** A voice message waits here for the reply whose tool made it; answers the id for the tool's result. */
  keepVoiceMessage(voice: VoiceMessage): Promise<string>
}

export const createReplies = (rt: Runtime): Replies => {
  const pendingVoiceMessages = new Map<string, VoiceMessage>()

  const takeVoiceMessages = (executions: ToolExecution[]): VoiceMessage[] =>
    successfulOutputs(executions, 'send_voice_message').flatMap(({ voiceMessageId }) => {
      const id = String(voiceMessageId)
      const voice = pendingVoiceMessages.get(id)
      pendingVoiceMessages.delete(id)
      return voice ?? []
    })

  const storeVoiceMessageAudio = async (voice: VoiceMessage): Promise<VoiceMessage> => ({
    ...voice,
    audioDataUrl: await rt.chatMedia.storeChatMedia(voice.audioDataUrl),
  })

  const affectionateEvents = (executions: ToolExecution[]): AffectionateAction[] =>
    successfulOutputs(executions, 'express_affectionate_action')
      .map(({ interaction }) => interaction as AffectionateAction | undefined)
      .filter((gesture) => gesture?.actor === 'assistant' && gesture.content && gesture.eventLabel)
      .slice(-2) as AffectionateAction[]

  const translateEnglishReply = async (
    reply: Pick<ModelReply, 'text' | 'usage'>,
    { roleId, provider, signal }: ReplyTurn,
  ): Promise<{ text: string; usage: TokenUsage | null }> => {
    const text = stripMisplacedTranslation(reply.text)
    const untranslated = { text, usage: reply.usage }
    if (!looksEnglish(text)) return untranslated
    try {
      const content = text.replace(APP_MARKER, ' ').trim()
      const answer = await rt.models.askModel(TRANSLATOR, [{ role: 'user', content }], 'vemo-chat-translation', {
        tools: false,
        roleId,
        provider,
        signal,
      })
      const translation = cleanTranslation(answer.text, content)
      if (!hasChinese(translation)) return untranslated
      return { text: `${text}\n中文：${translation}`, usage: addTranslationUsage(reply.usage, answer.usage) }
    } catch (error) {
      console.warn('[chat-translation-fallback]', error)
      return untranslated
    }
  }

  /** `translate` sees only what is not spoken. */
  const withToolParts = async <Reply extends Written>(
    reply: Reply,
    roleId: string,
    translate: (reply: Reply) => Promise<Pick<Written, 'text' | 'usage'>>,
  ): Promise<Pick<FinishedReply, 'parts' | 'gestures'>> => {
    const { thinking, usage, toolExecutions } = reply
    const text = withoutOwnName(reply.text, rt.roles.profileName(roleId))
    const voiceMessages = await Promise.all(takeVoiceMessages(toolExecutions).map(storeVoiceMessageAudio))
    const spoken = voiceMessages.length > 0
    const voiceFollowup = spoken ? voiceFollowupText(voiceMessages, text) : ''
    const written = spoken
      ? { text: voiceReplyText(voiceMessages, voiceFollowup), usage }
      : await translate({ ...reply, text })
    return {
      parts: {
        content: written.text,
        thinking: thinking || '',
        usage: written.usage,
        voiceMessage: voiceMessages[0] ?? null,
        voiceMessages,
        voiceFollowup,
        transfer: rt.wallet.transferFromToolCalls(roleId, toolExecutions),
        ...(reply.isCut && { brokenOff: true }),
      },
      gestures: affectionateEvents(toolExecutions),
    }
  }

  return {
    async finishReply(reply, turn) {
      const { text, carriedOut } = await rt.hostLock.keepLockPromise(reply, turn)
      const finished = await withToolParts({ ...reply, text }, turn.roleId, (kept) => translateEnglishReply(kept, turn))
      return { ...finished, unexecuted: reply.unexecuted === true && !carriedOut }
    },

    async finishBrokenOff(read, roleId) {
      return { ...(await withToolParts(read, roleId, async (kept) => kept)), unexecuted: false }
    },

    async withToolResults(work) {
      const executions: ToolExecution[] = []
      try {
        return await work(executions)
      } finally {
        takeVoiceMessages(executions)
        await rt.wallet.returnUnsentTransfers(executions).catch((error) => console.warn('[unsent-transfers]', error))
      }
    },

    async keepVoiceMessage(voice) {
      const id = rt.newId()
      pendingVoiceMessages.set(id, voice)
      return id
    },
  }
}
