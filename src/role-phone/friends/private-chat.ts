import { weekdayStamp } from '#src/agent/history/message-text-rules'
import { unlessPassed } from '#src/agent/model/silence-rules'
import { toldAmongOthers } from '#src/relations/memory/memory-rules'
import { shuffled } from '#src/runtime/basics/list-rules'
import { shortText } from '#src/runtime/basics/value-rules'
import { logFailure } from '#src/runtime/log-failure'
import { fillUserName, toldUserName } from '#src/runtime/role/user-name-rules'
import type { Runtime } from '#src/runtime/runtime'
import { cleanReply } from '#src/social/groups/member-rules'
import { MAX_WRITTEN_CHARS, otherMember } from './friendship-rules'
import { buildAiPrivateChatPrompt, nextLineText, type PrivateScene } from './private-chat-rules'

const aiChatTurnLimit = 4

const hasKey = (rt: Runtime, roleId: string): boolean => Boolean(rt.roles.findRole(roleId)?.provider.apiKey)

/** The friendship may be deleted at any moment, by the user or with one of its roles; then its chat takes no more lines. */
const chatOf = (rt: Runtime, friendshipId: string) => {
  const friendship = () => rt.records.db().aiFriendships.find(({ id }) => id === friendshipId)

  const addLine = (senderId: string, content: string, more?: { impersonatedByUser: true }): string => {
    const id = rt.newId()
    rt.messages.append({
      id,
      conversationId: friendshipId,
      characterId: 'ai-friend-chat',
      role: 'assistant',
      senderId,
      senderName: rt.roles.profileName(senderId),
      content,
      createdAt: rt.phone.clock.now(),
      ...more,
    })
    rt.phone.events.emit('vemo-private-line-added', { friendshipId })
    return id
  }

  /** Answers whether the speaker added a line. */
  const letSpeak = async (speakerId: string, partnerId: string, cue: (scene: PrivateScene) => string) => {
    const speaker = rt.roles.requireRole(speakerId)
    const scene = {
      speaker: rt.roles.withUserName(speaker),
      partner: rt.roles.requireRole(partnerId),
      userName: toldUserName(rt.roles.userNameFor(speaker)),
      memories: toldAmongOthers(rt.memories.lastLinesOf(speakerId, 6)),
      relationships: rt.records.settings().relationships,
    }
    const hasMinor = () => [speakerId, partnerId].some(rt.roles.isWithMinor)
    const amongAdults = !hasMinor()
    const { text } = await rt.models.askAsCharacter(
      speaker,
      `${buildAiPrivateChatPrompt(scene)}\n\n现在是${weekdayStamp(rt.phone.clock.now())}。`,
      cue(scene),
      friendshipId,
      {
        participantIds: [partnerId],
        allowedToolNames: ['adjust_character_affection'],
      },
    )
    const said = unlessPassed(cleanReply(text, rt.roles.profileName(speakerId), [rt.roles.profileName(partnerId)]))
    const line = fillUserName(said, scene.userName || 'TA')
    // What was written without the rule for minors is nothing for a chat that has one by now.
    if (!line || !friendship() || (amongAdults && hasMinor())) return false
    addLine(speakerId, line)
    return true
  }

  /** The cool-down begins. */
  const save = async () => {
    const live = friendship()
    if (!live) return
    live.lastChatAt = rt.phone.clock.now()
    await rt.records.persistDb()
  }

  return { friendship, addLine, letSpeak, save }
}

/** The two take turns for a few lines. Without a key for each nothing happens, and the next trigger tries again. */
export const runAiPrivateChat = async (rt: Runtime, friendshipId: string): Promise<void> => {
  const chat = chatOf(rt, friendshipId)
  const [first = '', second = ''] = shuffled(chat.friendship()?.memberIds ?? [], rt.phone.random)
  if (!hasKey(rt, first) || !hasKey(rt, second)) return
  const cue = (scene: PrivateScene) =>
    nextLineText(rt.conversations.conversationMessages(friendshipId), scene, rt.phone.clock.now())
  await logFailure('[ai-private-chat]', async () => {
    for (let turn = 0; turn < aiChatTurnLimit && chat.friendship(); turn += 1) {
      const said = await (turn % 2 ? chat.letSpeak(second, first, cue) : chat.letSpeak(first, second, cue))
      // The user may be reading along, and the next words may take minutes.
      if (said) await rt.records.persistDb()
    }
  })
  await chat.save()
}

export const sendAsAiFriend = async (rt: Runtime, roleId: string, friendshipId: string, text: string) => {
  const chat = chatOf(rt, friendshipId)
  const friendship = chat.friendship()
  if (!friendship?.memberIds.includes(roleId)) throw new Error('没找到这段好友关系')
  if (!rt.roles.findRole(roleId)) throw new Error('这个角色不存在')
  const content = shortText(text, MAX_WRITTEN_CHARS)
  if (!content) throw new Error('要说点什么？')

  const lineId = chat.addLine(roleId, content, { impersonatedByUser: true })
  // The user keeps the text of a line that could not be saved, and will send it again.
  await chat.save().catch((error) => {
    rt.messages.remove(({ id }) => id === lineId)
    throw error
  })

  const friendId = otherMember(friendship, roleId)
  await logFailure('[send-as-ai-friend]', async () => {
    if (hasKey(rt, friendId) && (await chat.letSpeak(friendId, roleId, () => content))) await chat.save()
  })
}
