import { weekdayStamp } from '#src/agent/history/message-text-rules'
import { spokenText } from '#src/agent/model/silence-rules'
import { cutText } from '#src/runtime/basics/text-rules'
import { toldUserName } from '#src/runtime/role/user-name-rules'
import type { Runtime } from '#src/runtime/runtime'
import { memberHistorySince } from '../group-rules'
import type { GroupChat } from '../types'
import { SUMMARY_SYSTEM, summaryPrompt, transcriptOf } from './group-prompt-rules'

const LINES = 16
const ENTRY_LENGTH = 300

/** One member sums up what all of them saw; if it is worth keeping, all of them remember it. */
export const summarizeGroupToMemory = async (rt: Runtime, group: GroupChat, news: number): Promise<void> => {
  const { profiles, character } = rt.records.settings()
  const members = profiles.filter(({ id }) => group.memberIds.includes(id))
  const memberIds = members.map(({ id }) => id)
  const summariser = members.find(({ provider }) => provider.apiKey)
  const since = Math.max(...members.map((member) => memberHistorySince(group, member)))
  const all = rt.groupChats.getGroupMessages(group.id).filter(({ createdAt }) => createdAt >= since)
  const lines = all.slice(-LINES)
  if (!summariser || !lines.length) return

  const now = rt.phone.clock.now()
  const told = (some: typeof lines) => transcriptOf(some, toldUserName(character.userName), profiles, now)
  const before = told(lines.slice(0, -news))
  const transcript = `${before && `${before}\n（以上早已看过，只作背景。刚说的是：）\n`}${told(lines.slice(-news))}`
  const question = `今天是${weekdayStamp(now)}。${summaryPrompt(group.title, transcript)}`
  const reply = await rt.models.askAsCharacter(summariser, SUMMARY_SYSTEM, question, `group-memory-${group.id}`, {
    participantIds: memberIds,
  })
  const sentence = spokenText(reply.text)
  if (/^(?:none[.。!！]?)?$/i.test(sentence) || !rt.groupChats.findGroupChat(group.id)) return

  const entry = cutText(`【群聊「${group.title}」】${sentence}`, ENTRY_LENGTH)
  const takesIt = (id: string) =>
    rt.roles.findRole(id) &&
    rt.memories.roomForNewsOf(id) > 0 &&
    !rt.memories.linesOf(id).some((line) => line.content === entry)
  await Promise.all(memberIds.filter(takesIt).map((id) => rt.memories.remember(id, 'assistant', [entry])))
}
