import { deepClone } from '#src/runtime/basics/clone-rules'
import { cutText } from '#src/runtime/basics/text-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { PinnedNote } from '#src/runtime/types'
import { messageLine } from './history/history-view-rules'

const PINNED_NOTES_MAX = 100

/** Messages the user wants to keep. Each is a copy and belongs to the role of its chat. */
export const createPinnedNotes = (rt: Runtime) => ({
  getPinnedNotes: (roleId: string): PinnedNote[] =>
    deepClone(rt.roles.findRole(roleId)?.character.pinnedNotes ?? []).sort(
      (one, other) => other.pinnedAt - one.pinnedAt,
    ),

  async togglePinMessage(conversationId: string, messageId: string): Promise<{ ok: true; pinned: boolean }> {
    const conversation = rt.conversations.findConversation(conversationId)
    if (!conversation) throw new Error('这段对话不存在，可能已经被删除了')
    const { all, index } = rt.conversations.findMessageIndex(conversationId, messageId)
    const message = all[index]
    if (!message) throw new Error('这条消息不存在，可能已经被删除了')
    const role = rt.roles.findRole(conversation.characterId)
    if (!role) throw new Error('这段对话没有归属的角色')

    const notes = role.character.pinnedNotes
    const others = notes.filter((note) => note.messageId !== messageId)
    const pinned = others.length === notes.length
    if (pinned && notes.length >= PINNED_NOTES_MAX) throw new Error('最多只能钉 100 条，先取消几条旧的再钉新的吧')
    const now = rt.phone.clock.now()
    const note: PinnedNote = {
      id: rt.newId(),
      conversationId,
      conversationTitle: conversation.title,
      messageId,
      role: message.role,
      content: cutText(messageLine(message, rt.phone.platform), 2000),
      createdAt: message.createdAt || now,
      pinnedAt: now,
    }
    rt.roles.patchCharacter(role.id, { pinnedNotes: pinned ? [...notes, note] : others })
    await rt.records.persistSettings()
    return { ok: true, pinned }
  },
})
