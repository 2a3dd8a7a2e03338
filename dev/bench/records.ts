import type { ChatMessage, Conversation } from '#src/agent/types'
import { normalizeData } from '#src/runtime/records/data-rules'
import { DB_STORE_KEY, SETTINGS_STORE_KEY } from '#src/runtime/records/records'
import { normalizeSettings } from '#src/runtime/records/settings-rules'

const NAMES = ['沈砚', '阿宁', '小满', '顾言', '林溪', '周也', '许知', '江眠']
const SENTENCES = [
  '今天下班路上看见一只橘猫，蹲在便利店门口等人开门。',
  '我把你上次说的那本书找出来了，晚上读两页再睡。',
  '雨下得好大，伞都翻过去了，幸好你提醒我带外套。',
  '周末要不要去河边走走？听说那边的柳树已经绿了。',
  '刚才开会开了三个小时，脑子像一团浆糊，想听你说点别的。',
  '记得吃饭，别又拿咖啡当午饭。',
  '我梦见我们在一列很慢的火车上，窗外全是海。',
  '嗯，我在。慢慢说，不急。',
]
const FIRST_DAY = Date.UTC(2024, 0, 1)
const MINUTE = 60_000

/** About 550 bytes a message, as people write them: short ones, and now and then a long one. */
const contentOf = (at: number) =>
  Array.from({ length: 1 + ((at * 7) % 8) }, (_, line) => SENTENCES[(at * 5 + line * 3) % SENTENCES.length]).join('\n')

/**
 * The stored texts of somebody who has written that many messages, in so many chats, by their keys. Half of what was
 * said alone lies in the first role's chats, and nothing tells that anybody has read it.
 */
export const makeRecords = (messageCount: number, chats = 24): Record<string, string> => {
  const facts = { platform: 'web', now: FIRST_DAY + messageCount * MINUTE, timeZone: 'Asia/Shanghai' } as const
  const profiles = NAMES.map((name, at) => ({ id: `profile_${at}`, character: { name }, createdAt: FIRST_DAY }))
  // A role that posts by chance would bring its saves into a measure.
  const proactive = { momentsMode: 'off' }
  const settings = normalizeSettings(
    { profiles, activeProfileId: 'profile_0', onboardingSeen: true, desireEnabled: false, proactive },
    facts,
  )

  const conversations: Conversation[] = NAMES.flatMap((name, role) =>
    [0, 1, 2].map((part) => ({
      id: `conv_${role}_${part}`,
      characterId: `profile_${role}`,
      characterName: name,
      characterAvatar: '',
      title: `和${name}的第${part + 1}段对话`,
      createdAt: FIRST_DAY,
      updatedAt: facts.now,
    })),
  )
  const messages = Array.from({ length: messageCount }, (_, at): ChatMessage => {
    // People stay with one chat for a while.
    const visit = Math.floor(at / 40)
    const { id: conversationId, characterId } = conversations[(visit % 2 ? visit % 3 : visit) % chats]!
    const message = {
      id: `msg_${at}`,
      conversationId,
      characterId,
      content: contentOf(at),
      createdAt: FIRST_DAY + at * MINUTE,
    }
    // The first tenth was said in a group.
    if (at < messageCount / 10) {
      const sender = { senderId: `profile_${at % 3}`, senderName: NAMES[at % 3] }
      return { ...message, ...sender, conversationId: 'group_0', characterId: 'group', role: 'assistant' }
    }
    return at % 2 === 0
      ? { ...message, role: 'user' }
      : { ...message, role: 'assistant', usage: { tin: 3200, tout: 80, cacheRead: 2048, cacheWrite: 0 } }
  })
  const groupChats = [{ id: 'group_0', title: '茶话会', memberIds: ['profile_0', 'profile_1', 'profile_2'] }]
  const db = normalizeData({ conversations, groupChats, messages }, settings, facts, () => 'bench')
  return { [SETTINGS_STORE_KEY]: JSON.stringify(settings), [DB_STORE_KEY]: JSON.stringify(db) }
}
