import { expect, test } from 'vitest'
import { chatTimeLabel, type HomeChat, type LastMessage, recentChats } from './home-chat-rules'

const conversation: HomeChat = { kind: 'conv', id: 'c', name: '沈砚', avatar: '', line: '旧书', updatedAt: 100 }
const group: HomeChat = { kind: 'group', id: 'g', name: '周末', avatar: '', line: '2 名成员', updatedAt: 999 }
const said = (role: string, createdAt: number, content = '晚安'): LastMessage => ({
  role,
  content,
  senderName: '小满',
  createdAt,
})

test.each<[string, HomeChat[], LastMessage | null, LastMessage[], [string, string] | undefined]>([
  ['no chat', [], null, [], undefined],
  ['an empty conversation', [conversation], null, [], ['c', '还没有消息']],
  ['my words', [conversation], said('user', 100), [], ['c', '你：晚安']],
  ['a silent group alone', [group], null, [], ['g', '2 名成员']],
  ['a group that was only renamed', [group, conversation], said('assistant', 100), [], ['c', '晚安']],
  ['equal times', [group, conversation], said('assistant', 100), [said('assistant', 100)], ['c', '晚安']],
  ['a newer group', [group, conversation], null, [said('user', 1), said('assistant', 101)], ['g', '小满：晚安']],
  ['words in bold', [conversation], said('assistant', 1, '**光**很暖，2**3 也是'), [], ['c', '光很暖，2**3 也是']],
  ['code in a group', [group], null, [said('user', 1, '跑 `ls`')], ['g', '你：跑 ls']],
  ['my words in a group', [group, conversation], null, [said('user', 101)], ['g', '你：晚安']],
])('the newest chat: %s', (_, chats, preview, lines, expected) => {
  const [newest] = recentChats(chats, { getConversationPreview: () => preview, getGroupMessages: () => lines })
  expect(newest && [newest.chat.id, newest.message]).toEqual(expected)
})

test('words that have no answer yet show their own time, and leave the order as it is', () => {
  const chats = [conversation, { ...conversation, id: 'newer', updatedAt: 150 }]
  const getConversationPreview = (id: string) => (id === 'c' ? said('user', 200) : said('assistant', 149))
  const shown = recentChats(chats, { getConversationPreview, getGroupMessages: () => [] })
  expect(shown.map(({ chat, saidAt }) => [chat.id, saidAt])).toEqual([
    ['newer', 150],
    ['c', 200],
  ])
})

test('the time of a chat goes by calendar days, not by hours', () => {
  const at = (day: number, hour: number) => new Date(2026, 2, day, hour, 5).getTime()
  const labels = [0, at(5, 9), at(4, 23), at(4, 0), at(3, 23)].map((time) => chatTimeLabel(time, at(5, 10)))
  expect(labels).toEqual(['', '09:05', '昨天', '昨天', '3月3日'])
})
