import type { ChatMessage } from '#src/agent/types'
import { deepClone } from '#src/runtime/basics/clone-rules'
import { deepFreeze } from '#src/runtime/basics/frozen-rules'
import { saveOrUndo } from '#src/runtime/basics/save-or-undo'
import { shortText } from '#src/runtime/basics/value-rules'
import { heedMessage, heedTone } from '#src/runtime/role/own-words'
import { fillUserName } from '#src/runtime/role/user-name-rules'
import type { Runtime } from '#src/runtime/runtime'
import { GROUP_TITLE_LENGTH, newestFirst } from '../group-rules'
import type { GroupChat } from '../types'

export const GROUP_ID_PREFIX = 'group_'
export const MEMBER_TEXT_LENGTH = 2000

/** The rooms on this phone in which the user talks with several roles, and what was said there. */
export interface GroupChats {
  /** The live record. */
  findGroupChat(groupId: string): GroupChat | undefined
  /** Fails when it is gone. */
  requireGroup(groupId: string): GroupChat
  /** The members that still exist: what a model call about the group takes as `participantIds`. */
  participantsOf(group: GroupChat): string[]
  /** Then everything said there is held to the rule for minors. */
  hasMinor(group: GroupChat): boolean
  /** False when the role is a member already. Saves nothing. */
  addGroupMember(group: GroupChat, roleId: string): boolean
  /** Saves a change made to the live record, and tells the screens. */
  saveChange(group: GroupChat): Promise<void>
  /** Stores and saves a line of that role, without one of the user. What could not be saved is taken back. */
  storeMessage(groupId: string, text: string, senderId?: string): Promise<ChatMessage>
  /** A role speaks up by itself: it joins the group if need be, and the screens are told. */
  postAs(groupId: string, roleId: string, text: string): Promise<ChatMessage>

  createGroupChat(group: { memberIds: string[]; title?: string }): Promise<GroupChat>
  updateGroupChat(groupId: string, changes: { title?: string; avatar?: string }): Promise<GroupChat>
  deleteGroupChat(groupId: string): Promise<{ ok: true }>
  /** Groups named after their members lose the name of the one that is about to be deleted. */
  dropFromTitles(roleId: string): void
  listGroupChats(): GroupChat[]
  getGroupMessages(groupId: string): readonly ChatMessage[]
}

export const createGroupChats = (rt: Runtime): GroupChats => {
  const findGroupChat = (groupId: string) => rt.records.db().groupChats.find(({ id }) => id === groupId)

  const requireGroup = (groupId: string): GroupChat => {
    const group = findGroupChat(groupId)
    if (!group) throw new Error('这个群不存在了')
    return group
  }

  const removeGroup = (groupId: string) => {
    const db = rt.records.db()
    db.groupChats = db.groupChats.filter(({ id }) => id !== groupId)
    rt.messages.remove(({ conversationId }) => conversationId === groupId)
  }

  const titleFrom = (memberIds: string[]) =>
    shortText(memberIds.map((id) => rt.roles.profileName(id)).join('、'), GROUP_TITLE_LENGTH)

  const groups: GroupChats = {
    findGroupChat,
    requireGroup,
    participantsOf: ({ memberIds }) => memberIds.filter((id) => rt.roles.findRole(id)),
    hasMinor: (group) => groups.participantsOf(group).some((id) => rt.roles.isWithMinor(id)),

    addGroupMember(group, roleId) {
      if (group.memberIds.includes(roleId)) return false
      const joinedAt = Math.max(rt.phone.clock.now(), rt.roles.findRole(roleId)?.character.socialHistorySinceAt ?? 0)
      group.memberIds.push(roleId)
      group.memberJoinedAt = { ...group.memberJoinedAt, [roleId]: joinedAt }
      return true
    },

    async saveChange(group) {
      group.updatedAt = rt.phone.clock.now()
      await rt.records.persistDb()
      rt.phone.events.emit('morvik-groups-changed')
    },

    async storeMessage(groupId, text, senderId) {
      const group = requireGroup(groupId)
      const content = senderId
        ? shortText(fillUserName(text, rt.roles.userNameFor(rt.roles.findRole(senderId))), MEMBER_TEXT_LENGTH)
        : text.trim()
      if (!content) throw new Error('消息不能为空')
      const message: ChatMessage = {
        id: rt.newId(),
        conversationId: groupId,
        characterId: 'group',
        ...(senderId ? { role: 'assistant', senderId, senderName: rt.roles.profileName(senderId) } : { role: 'user' }),
        content,
        createdAt: rt.phone.clock.now(),
      }
      rt.messages.append(message)
      heedMessage(rt, message)
      if (!senderId) heedTone(rt, groupId)
      group.updatedAt = message.createdAt
      group.unreadSince ??= message.createdAt
      await saveOrUndo(rt.records.persistDb(), () => rt.messages.remove(({ id }) => id === message.id))
      return message
    },

    async postAs(groupId, roleId, text) {
      const joined = groups.addGroupMember(requireGroup(groupId), roleId)
      const message = await groups.storeMessage(groupId, text, roleId)
      if (joined) rt.phone.events.emit('morvik-groups-changed')
      rt.phone.events.emit('morvik-group-message', { groupId, message })
      return message
    },

    async createGroupChat({ memberIds: wanted, title }) {
      const memberIds = [...new Set(wanted)].filter((id) => rt.roles.findRole(id))
      if (memberIds.length < 2) throw new Error('群聊至少需要两个角色')
      const now = rt.phone.clock.now()
      const group: GroupChat = {
        id: GROUP_ID_PREFIX + rt.newId(),
        title: shortText(title, GROUP_TITLE_LENGTH) || titleFrom(memberIds),
        memberIds,
        memberJoinedAt: Object.fromEntries(memberIds.map((id) => [id, now])),
        createdAt: now,
        updatedAt: now,
      }
      rt.records.db().groupChats.push(group)
      await saveOrUndo(rt.records.persistDb(), () => removeGroup(group.id))
      return deepClone(group)
    },

    async updateGroupChat(groupId, { title, avatar }) {
      const group = requireGroup(groupId)
      group.title = shortText(title, GROUP_TITLE_LENGTH) || group.title
      if (typeof avatar === 'string') group.avatar = avatar
      await groups.saveChange(group)
      return deepClone(group)
    },

    async deleteGroupChat(groupId) {
      removeGroup(groupId)
      await rt.records.persistDb()
      return { ok: true }
    },

    dropFromTitles(roleId) {
      for (const group of rt.records.db().groupChats) {
        const others = group.memberIds.filter((id) => id !== roleId)
        if (others.length === group.memberIds.length || group.title !== titleFrom(group.memberIds)) continue
        group.title = titleFrom(others) || '群聊'
      }
    },

    listGroupChats: () => deepClone(newestFirst(rt.records.db().groupChats)),
    getGroupMessages: (groupId) => rt.conversations.conversationMessages(groupId).map(deepFreeze),
  }
  return groups
}
