import { deepClone } from '#src/runtime/basics/clone-rules'
import type { Runtime } from '#src/runtime/runtime'
import { continuedTitle } from '../turn/chat-title-rules'
import type { Conversation } from '../types'
import { markedHistory, planCompaction } from './compaction-rules'
import { ABOUT_MATERIAL } from './summarize'
import { sumUp, watchMessages } from './summary-task'

const SYSTEM = `你在为一段聊天写交接摘要，新的对话会从它继续。${ABOUT_MATERIAL}
把旧摘要和聊天合并成一份交接摘要，不超过900字，只输出摘要正文。保留身份、关系、偏好、约定和未完成的事，不编造。
材料若是分段摘要而无法合并，就保留各段，不要丢掉内容。`

/** Sums up a whole conversation, and begins a new one of the same role that carries the summary. */
export const continueAndroidConversation = async (
  rt: Runtime,
  conversationId: string,
  signal?: AbortSignal,
): Promise<Conversation> => {
  if (rt.phone.platform !== 'android') throw new Error('仅安卓可用')
  const old = rt.conversations.findConversation(conversationId)
  if (old?.characterId !== rt.roles.activeRoleId()) throw new Error('请先回到对应角色的对话')
  const { provider } = deepClone(rt.roles.requireRole(old.characterId))
  const messages = rt.conversations.conversationMessages(conversationId)
  const isUnchanged = watchMessages(messages)

  const current = (): Conversation => {
    if (signal?.aborted) throw new Error('已取消')
    const conversation = rt.conversations.findConversation(conversationId)
    const unchanged = isUnchanged(rt.conversations.conversationMessages(conversationId))
    if (!conversation || !rt.roles.findRole(conversation.characterId) || !unchanged) {
      throw new Error('角色或对话已改变，请回原对话重试')
    }
    return conversation
  }

  const { summary, covered } = planCompaction(markedHistory(messages), old)
  const carry = await sumUp(
    rt,
    { sessionKey: `android-handoff:${conversationId}`, provider, signal, current },
    SYSTEM,
    messages.slice(covered),
    [old.androidContextCarry, summary].filter(Boolean).join('\n'),
    (text, chunk) => `旧摘要：${text}\n聊天：${chunk}`,
  )

  const { characterId, characterName, characterAvatar, title } = current()
  const now = rt.phone.clock.now()
  const next: Conversation = {
    id: rt.newId(),
    characterId,
    characterName,
    characterAvatar,
    title: continuedTitle(title),
    createdAt: now,
    updatedAt: now,
    androidContextCarry: carry,
  }
  rt.records.db().conversations.push(next)
  delete current().androidSummaryDraft
  await rt.records.persistDb()
  return deepClone(next)
}
