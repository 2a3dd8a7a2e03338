import { weekdayStamp } from '#src/agent/history/message-text-rules'
import { spokenText } from '#src/agent/model/silence-rules'
import { cutText } from '#src/runtime/basics/text-rules'
import { toldUserName } from '#src/runtime/role/user-name-rules'
import type { Runtime } from '#src/runtime/runtime'
import { memberHistorySince } from '../group-rules'
import { SUMMARY_SYSTEM, summaryPrompt, transcriptOf } from './group-prompt-rules'

const LINES = 16
/** Of those that nobody has answered for long. */
const MOST_NEW_LINES = 40
const ENTRY_LENGTH = 300
/** Nothing worth keeping; some models add why, or say so in a sentence. But 约了周六，其他没有值得长期记的 tells something. */
const NONE =
  /^[*_"“「（(]*(?:NONE(?![A-Za-z])|(?:[Nn]one|没有|暂?无)\P{L}*$|没有(?:什么)?(?:值得|需要)|$)|^(?![\s\S]*(?:其[他它余]|别的|另外|此外|除此).{0,7}值得)[\s\S]*(?:没有.{0,4}值得长期记|NONE\P{L}*$)/u

/** One member sums up what all of them saw; if it is worth keeping, all of them remember it. Each line is news once. */
export const summarizeGroupToMemory = async (rt: Runtime, groupId: string): Promise<void> => {
  const group = rt.groupChats.findGroupChat(groupId)
  const unreadSince = group?.unreadSince
  if (!group || !unreadSince) return
  const { profiles, character } = rt.records.settings()
  const members = profiles.filter(({ id }) => group.memberIds.includes(id))
  const memberIds = members.map(({ id }) => id)
  const summariser = members.find(({ provider }) => provider.apiKey)
  const since = Math.max(...members.map((member) => memberHistorySince(group, member)))
  const seen = rt.groupChats.getGroupMessages(groupId).filter(({ createdAt }) => createdAt >= since)
  const news = seen.filter(({ createdAt }) => createdAt >= unreadSince).slice(-MOST_NEW_LINES)
  const [firstNew] = news
  if (!summariser || !firstNew) return

  const now = rt.phone.clock.now()
  const userName = toldUserName(character.userName)
  const messages = seen.slice(-Math.max(LINES, news.length))
  const transcript = transcriptOf({ messages, firstNew, userName, profiles, now })
  const question = `今天是${weekdayStamp(now)}。${summaryPrompt(group.title, transcript)}`
  const reply = await rt.models.askAsCharacter(summariser, SUMMARY_SYSTEM, question, `group-memory-${groupId}`, {
    participantIds: memberIds,
  })
  const present = rt.groupChats.findGroupChat(groupId)
  if (!present) return
  const lastRead = news[news.length - 1]!.createdAt
  present.unreadSince = rt.groupChats.getGroupMessages(groupId).find(({ createdAt }) => createdAt > lastRead)?.createdAt
  const sentence = spokenText(reply.text)
  const entry = cutText(`【群聊「${group.title}」】${sentence}`, ENTRY_LENGTH)
  const takesIt = (id: string) =>
    rt.roles.findRole(id) &&
    rt.memories.roomForNewsOf(id) > 0 &&
    !rt.memories.linesOf(id).some((line) => line.content === entry)
  const takers = NONE.test(sentence) ? [] : memberIds.filter(takesIt)
  await Promise.all([rt.records.persistDb(), ...takers.map((id) => rt.memories.remember(id, 'assistant', [entry]))])
}
