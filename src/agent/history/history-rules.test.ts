import { expect, test } from 'vitest'
import { framedFile } from '#src/chat/text/file-text-rules'
import type { WalletTransfer } from '#src/role-phone/types'
import { transferPromptText } from '#src/role-phone/wallet/wallet-rules'
import { OPENINGS } from '#src/voice/call/call-rules'
import type { CallMessage } from '../types'
import { readAnthropicReply } from '../wire/anthropic-rules'
import { createStreamedRound, readWholeRound } from '../wire/openai-reply-rules'
import { chatViewMessages, endWithUser, hasJournalIntent, historyWindow, picturesInSight } from './history-window-rules'
import { linesByDay, modelMessageText, renderAffectionMarkers, weekdayStamp } from './message-text-rules'
import { CACHE_BREAK, systemMessage, toAnthropicMessage, toOpenAiMessage } from './wire-message-rules'

const user = (content: string, more: Partial<CallMessage> = {}): CallMessage => ({ role: 'user', content, ...more })
const role = (content: string, more: Partial<CallMessage> = {}): CallMessage => ({
  role: 'assistant',
  content,
  ...more,
})
const phone = { phoneApp: true, timestamps: true }
const web = { phoneApp: false, timestamps: false }
const evening = new Date(2026, 9, 8, 21, 5).getTime()

test('the window takes the newest messages that fit, and always what the newest is about', () => {
  const turns = Array.from({ length: 17 }, (_, at) => (at % 2 ? role(`${at}`) : user(`${at}`)))
  const long = '长'.repeat(1000)
  const story = '长'.repeat(4000)
  const cases: [string, CallMessage[], string[]][] = [
    ['16 messages, less the reply they begin with', turns, turns.slice(2).map(({ content }) => content)],
    ['one message beyond the limit alone', [user('a'), user('长'.repeat(4000))], ['长'.repeat(4000)]],
    ['no more than 3,500 tokens', [user(long), user(long), user(long), user(long)], [long, long, long]],
    [
      'an older picture costs nothing',
      [user(long), user(long), user(long, { image: 'x' }), user('b')],
      [long, long, long, 'b'],
    ],
    ['the newest picture costs', [user(long), user(long), user(long, { image: 'x' })], [long, long]],
    ['half of the tokens are enough', [user(story), user(long), role('a'), user(long)], [long, 'a', long]],
    [
      'a few words after a long answer: both, and what was asked',
      [user('a'), role('b'), user('c'), role(story), user('继续')],
      ['c', story, '继续'],
    ],
    ['a few words after a long document', [role('a'), user(story), user('怎么样')], [story, '怎么样']],
    [
      'a long document, however often it is asked about',
      [role('a'), user(story), role('b'), user('c'), role('d'), user('e')],
      [story, 'b', 'c', 'd', 'e'],
    ],
    ['a long message after a long answer alone', [user('a'), role(story), user(long + long)], [long + long]],
    ['what the role has written unasked', [role('a'), role('b', { proactive: true }), user('c')], ['b', 'c']],
    [
      'what made a role write unasked beside the 16',
      [...turns.slice(1), user('e', { event: true }), role('p', { proactive: true })],
      [...turns.slice(2).map(({ content }) => content), 'e', 'p'],
    ],
    [
      'all that has no answer yet',
      [user('a'), role('b'), ...[...'二十句话里头一句说了明早七点提醒我带伞'].map((one) => user(one))],
      [...'二十句话里头一句说了明早七点提醒我带伞'],
    ],
    ['replies only: the newest', [role('a'), role('b')], ['b']],
    ['nothing', [], []],
  ]
  for (const [name, messages, expected] of cases) {
    expect(
      historyWindow(messages, 'android').map(({ content }) => content),
      name,
    ).toEqual(expected)
  }
})

test('a message reads as what happened', () => {
  const page = { date: '2026-10-08', entryId: 'n1', content: '今天下雨' }
  const transfer = { amount: 5, status: 'pending', senderName: '小满', receiverName: '林' } as WalletTransfer
  const sent = transferPromptText(transfer, '')
  const cases: [CallMessage, typeof phone, string][] = [
    [user('晚上好', { createdAt: evening }), phone, '[10月8日 周四 21:05] 晚上好'],
    [user('晚上好', { createdAt: evening }), web, '晚上好'],
    [user('晚上好'), phone, '晚上好'],
    [role('好 [[Express_Affectionate_Action: kiss ]]', { createdAt: evening }), phone, '好 （亲了亲你）'],
    [role('好 [[express_affectionate_action:kiss]]'), web, '好 [[express_affectionate_action:kiss]]'],
    [
      user('在吗', { voiceNote: { audioDataUrl: 'a', duration: 2, tone: ' 轻快 ' } }),
      web,
      '（这是一条语音消息，你听到了；TA 的语气：轻快）\n在吗',
    ],
    [
      user('', { voiceNote: { audioDataUrl: 'a', duration: 2, tone: '', failed: '太吵' } }),
      web,
      '（这是一条语音消息，但没能听清内容：太吵）',
    ],
    [
      user('看', { journal: page }),
      phone,
      '看\n[共同手账操作：请使用 notes_create，kind=diary，date=2026-10-08，replyTo=n1。给下方日记留一张独立署名便签，不覆盖原文。\n日记原文：今天下雨]',
    ],
    [
      user('看', { journal: { date: '2026-10-08' } }),
      phone,
      '看\n[共同手账操作：请使用 notes_create，kind=diary，date=2026-10-08。保存你自己的独立署名日记，不编造未知经历。]',
    ],
    [user('看', { journal: page }), web, '看'],
    [user('帮我看看\n\n[文件] 合同.txt\n急'), web, '帮我看看\n\n[文件] 合同.txt（只传来了文件名，没有正文）\n急'],
    [user(framedFile('合同.txt', '甲方')), web, framedFile('合同.txt', '甲方')],
    [user(sent, { transfer: { ...transfer, status: 'returned' } }), web, sent.replace('等待对方领取或退回', '已退回')],
    [user(sent, { transfer }), web, sent],
    // Nobody's name is "你": the role would take it for itself.
    [user(sent.replace('小满', '你'), { transfer }), web, sent.replace('小满', 'TA ')],
  ]
  for (const [message, style, text] of cases) expect(modelMessageText(message, style)).toBe(text)
  expect(weekdayStamp(Number.NaN)).toBe('')
})

test('a call that began earlier is over', () => {
  const opening = user(OPENINGS.outgoing)
  const told = (newest: boolean) =>
    [toOpenAiMessage, toAnthropicMessage].map((tell) => tell(opening, newest, web).content)
  for (const content of told(true)) expect(content).toBe(opening.content)
  for (const content of told(false)) expect(content).toMatch(/^(?!.*现在是).*当时是语音通话/)
})

test('a marker that is still being written never shows', () => {
  const cases = [
    ['抱抱[[', '抱抱'],
    ['抱抱[[ express_aff', '抱抱'],
    ['抱抱[[express_affectionate_action: pa', '抱抱'],
    ['抱抱[[express_affectionate_action:pat]]', '抱抱（拍了拍你）'],
    ['看[[笔记]]', '看[[笔记]]'],
  ] as const
  for (const [text, shown] of cases) expect(renderAffectionMarkers(text, { partial: true })).toBe(shown)
})

test('a picture that the role has sent is no word of its own, and it does not see it', () => {
  const sent = role('', { image: 'media/a.png' })
  for (const tell of [toOpenAiMessage, toAnthropicMessage]) {
    expect(tell(sent, false, web)).toMatchObject({ role: 'user', content: expect.stringContaining('不在你眼前') })
  }
})

test('a picture in sight travels, in the shape of each service', () => {
  const image = 'data:image/png;base64,AAAA'
  const seen = user('看', { image, picture: image })
  const url = { type: 'image_url', image_url: { url: image } }
  const block = { type: 'image', source: { type: 'base64', media_type: 'image/png', data: 'AAAA' } }
  const text = { type: 'text', text: '看' }
  expect(toOpenAiMessage(seen, false, web).content).toEqual([text, url])
  expect(toOpenAiMessage({ ...seen, content: '' }, true, web).content).toEqual([url])
  expect(toOpenAiMessage(user('看', { image }), false, web).content).toBe('看\n（此前发送过一张图片，现在看不到了）')
  expect(toAnthropicMessage(seen, true, web).content).toEqual([block, text])
  const lost = user('', { image: 'media/a.png', picture: '' })
  expect(toAnthropicMessage(lost, true, web).content).toBe('（此前发送过一张图片，现在看不到了）')
})

test('two pictures can be compared, and asked about for a while', () => {
  const chat = (signs: string) =>
    [...signs].map((sign) => (sign === '答' ? role('好看') : user(sign, /\d/.test(sign) ? { image: sign } : {})))
  const cases = {
    '1': '1',
    '1答2': '12',
    '1答2答问': '12',
    '1答2答3': '23',
    '1答问答问答问': '1',
    '1答问答问答问答问': '',
    // Nobody has answered it: it may be why.
    '1问': '1',
    '1问问': '',
    '1问问答问': '',
    '1答2问问': '1',
    '1答问答': '1',
  }
  for (const [signs, seen] of Object.entries(cases)) {
    const inSight = picturesInSight(endWithUser(chat(signs)))
    expect(inSight.map(({ image }) => image).join(''), signs).toBe(seen)
  }
})

test('the prompt is cut where it may be cached', () => {
  const prompt = ` a ${CACHE_BREAK}${CACHE_BREAK} b `
  const cached = { type: 'ephemeral' }
  expect(systemMessage(prompt, false).content).toBe('a\n\nb')
  expect(systemMessage(prompt, true).content).toEqual([
    { type: 'text', text: 'a', cache_control: cached },
    { type: 'text', text: 'b' },
  ])
  expect(systemMessage('a', true).content).toBe('a')
})

test('the chat shows neither journal pages nor markers', () => {
  const plain = role('好')
  const shown = chatViewMessages([
    user('写', { journal: { date: '2026-10-08' } }),
    plain,
    role('[[express_affectionate_action:pat]]', { voiceFollowup: '[[express_affectionate_action:touch]]' }),
  ])
  expect(shown[0]).toBe(plain)
  expect(shown[1]).toMatchObject({ content: '（拍了拍你）', voiceFollowup: '（轻轻摸了摸你）' })
  expect(shown).toHaveLength(2)
})

test('talk of the shared journal is heard in the last two messages of the user', () => {
  expect(hasJournalIntent([user('写今天的日记'), role('好'), user('嗯')])).toBe(true)
  expect(hasJournalIntent([user('手帐'), user('嗯'), role('手账'), user('好')])).toBe(false)
})

test.each([
  ['[10月8日 周四 21:05] 换鞋了没。', '换鞋了没。'],
  ['\n[10月8日 周四 21:05]', '\n[10月8日 周四 21:05]'],
  ['[[set_bg:G2]]好看', '[[set_bg:G2]]好看'],
  ['[1] 第一条', '[1] 第一条'],
  ['在[10月8日 周四 21:05]', '在[10月8日 周四 21:05]'],
])('a time that a model has copied is never seen, unless it is the answer: %j', (answer, shown) => {
  const seen: string[] = []
  const see = (piece: string) => seen.push(piece)
  const round = createStreamedRound(0, { onText: see, onReasoning() {} })
  for (const content of answer) round.take({ choices: [{ delta: { content } }] })
  expect([round.end().text, seen.join('')]).toEqual([shown, shown])
  expect(readWholeRound({ choices: [{ message: { content: answer } }] }, 0).text).toBe(shown)
  expect(readAnthropicReply({ content: [{ type: 'text', text: answer }] }).text).toBe(shown)
})

test('a time alone is no words beside a tool call', () => {
  const content = '[10月8日 周四 21:05] '
  const call = { id: 'a', function: { name: 'post_moment', arguments: '{}' } }
  const round = createStreamedRound(0, { onText() {}, onReasoning() {} })
  round.take({ choices: [{ delta: { content, tool_calls: [call] } }] })
  expect(round.end().text).toBe('')
  expect(readWholeRound({ choices: [{ message: { content, tool_calls: [call] } }] }, 0).text).toBe('')
  expect(readAnthropicReply({ content: [{ type: 'text', text: content }, { type: 'tool_use' }] }).text).toBe('')
})

test('what was said on another day tells its day', () => {
  const at = (day: number) => new Date(2026, 9, day, 15).getTime()
  const lines = [8, 8, 9].map((day) => ({ createdAt: at(day), content: `${day}` }))
  const told = (some: typeof lines) => linesByDay(some, at(9), ({ content }) => content).join(' ')
  expect(told(lines)).toBe('（10月8日 周四） 8 8 （10月9日 周五） 9')
  expect(told(lines.slice(2))).toBe('9')
})
