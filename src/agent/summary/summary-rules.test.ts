import { expect, test } from 'vitest'
import type { WalletTransfer } from '#src/role-phone/types'
import { contextWindowFor } from '../model/context-window-rules'
import type { ChatMessage } from '../types'
import {
  countExchanges,
  markedHistory,
  messagesFingerprint,
  planCompaction,
  windowAfterRefusal,
} from './compaction-rules'
import { summaryErrorText } from './summary-error-rules'
import { splitInHalf, transcriptChunks } from './transcript-rules'

const message = (role: 'user' | 'assistant', content: string, more: Partial<ChatMessage> = {}): ChatMessage => ({
  id: content,
  conversationId: 'c',
  characterId: 'lin',
  role,
  content,
  createdAt: 0,
  ...more,
})

const exchanges = (count: number, length: number): ChatMessage[] =>
  Array.from({ length: count }, () => [
    message('user', '问'.repeat(length)),
    message('assistant', '答'.repeat(length)),
  ]).flat()

const conversation = {
  id: 'c',
  characterId: 'lin',
  characterName: '',
  characterAvatar: '',
  title: '',
  createdAt: 0,
  updatedAt: 0,
}

test('summaries of earlier versions stay valid: the fingerprint is FNV-1a over the messages as JSON', () => {
  expect(messagesFingerprint([])).toBe('811c9dc5')
  expect(
    messagesFingerprint([
      { id: 'm1', role: 'user', content: '晚安🌙' },
      { id: 'm2', role: 'assistant', content: '好', image: '' },
    ]),
  ).toBe('7210e5f6')
  expect(
    messagesFingerprint([
      {
        id: 'm3',
        role: 'user',
        content: '看',
        image: 'media/a.png',
        voiceNote: { audioDataUrl: 'a', duration: 1, tone: '轻快' },
        journal: { date: '2026-10-08' },
      },
    ]),
  ).toBe('726e75cf')
})

test.each([
  ['moonshot-v1-128k', 0, 256_000],
  ['moonshot-v1-8k', 0, 128_000],
  ['anthropic/Claude-sonnet-4', 0, 200_000],
  ['deepseek-chat', 0, 64_000],
  ['practice', 0, Infinity],
  ['deepseek-chat', 10_000, 10_000],
])('%s (set to %i) takes %i tokens', (model, contextWindow, expected) => {
  expect(contextWindowFor({ model, contextWindow })).toBe(expected)
})

test.each([
  ['request (20011 tokens) exceeds the available context size (16384 tokens)', Infinity, 16_384],
  ['maximum context length is 16,384 tokens. However, you requested 24107 tokens', 128_000, 16_384],
  ['prompt is too long: 210345 tokens > 200000 maximum', Infinity, 200_000],
  ['maximum context length is 16384 tokens', 16_384, 8192],
  ['maximum context length is 0 tokens', 30_000, 12_053],
  ['the context is too long', Infinity, 12_053],
  ['length of prompt_tokens (57535) must be less than max_seq_len (32768)', Infinity, 32_768],
  ['max_total_tokens (33802) must be less than or equal to max_seq_len (32768)', 128_000, 32_768],
  ['The input token count (40000) exceeds the maximum number of tokens allowed (32768)', Infinity, 32_768],
  ['Prompt exceeds max length', 128_000, 12_053],
  ['maximum context length is 131072 tokens (parameter=input_tokens, value=3073)', Infinity, 131_072],
])('after "%s" a model that should read %i tokens gets %i', (message, contextWindow, expected) => {
  expect(windowAfterRefusal(new Error(message), contextWindow, 20_011)).toBe(expected)
})

test('an exchange is something said and its reply', () => {
  const roles = ['assistant', 'user', 'user', 'assistant', 'assistant', 'user'] as const
  expect(countExchanges(roles.map((role) => ({ role })))).toBe(1)
})

test('a summary is due when 20 exchanges fill the free context, and again 30 later or when something would be left out', () => {
  const request = {
    provider: { model: 'm', contextWindow: 32_000 },
    sensitivity: 'medium' as const,
  }
  const dueWith = (messages: ChatMessage[], marks = {}, promptTokens = 2000) =>
    planCompaction(markedHistory(messages), { ...conversation, ...marks }, { ...request, promptTokens }).compress
      .length > 0
  // 40 messages of 473 and 12 tokens, and 24 for the missing summary and carry: 19,424 of the 19,428 that are needed.
  expect(dueWith(exchanges(20, 473))).toBe(false)
  expect(dueWith(exchanges(20, 474))).toBe(true)
  expect(dueWith(exchanges(19, 2000))).toBe(false)
  expect(dueWith(exchanges(20, 40), {}, 40_000), 'prompt and tools leave no room').toBe(true)
  expect(dueWith(exchanges(20, 1), {}, 40_000), 'these few are sent all the same').toBe(false)

  const long = exchanges(60, 180)
  const markAt = (count: number) => ({
    androidSummaryBaseline: { count, fingerprint: messagesFingerprint(long.slice(0, count)), updatedAt: 1 },
  })
  expect(dueWith(long, markAt(62))).toBe(false)
  expect(dueWith(long, markAt(60))).toBe(true)
  expect(dueWith(long, markAt(62), 8000)).toBe(true)
  expect(dueWith(long, { androidSummaryBaseline: { count: 62, fingerprint: 'other', updatedAt: 1 } })).toBe(true)
})

test('a long prompt alone makes no summary due, as long as nobody knows how much the model reads', () => {
  const request = { provider: { model: 'm', contextWindow: 0 }, sensitivity: 'medium' as const, promptTokens: 40_000 }
  const dueWith = (messages: ChatMessage[]) =>
    planCompaction(markedHistory(messages), conversation, request).compress.length > 0
  expect([1, 280, 300].map((length) => dueWith(exchanges(20, length)))).toEqual([false, false, true])
})

test('the newest messages are never summed up, and begin with the user', () => {
  const { compress, recent } = planCompaction(
    markedHistory([message('assistant', '早'), ...exchanges(20, 10)]),
    conversation,
  )
  expect([compress.length, recent.length, recent[0]?.role]).toEqual([35, 6, 'user'])
  const heavy = [...exchanges(20, 10), ...exchanges(1, 900)]
  expect(planCompaction(markedHistory(heavy), conversation).recent).toEqual(heavy.slice(-1))
})

test('a long line falls into slices, and slices into chunks', () => {
  const messages = [
    message('user', 'x'.repeat(3994), { createdAt: Date.UTC(2026, 9, 8) }),
    message('assistant', '看'.repeat(1000), { image: 'a', createdAt: Number.MAX_VALUE }),
  ]
  const chunks = transcriptChunks(messages, 2200)
  expect(chunks.map((chunk) => chunk.length)).toEqual([4029, 1030])
  expect(transcriptChunks(messages, 16_000)).toEqual([chunks.join('\n')])
  expect(chunks[0]).toMatch(/^\[2026-10-08T00:00:00\.000Z] user: x/)
  expect(chunks[1]).toMatch(/^assistant: 看+\n\[附有图片，图像内容未纳入文字摘要]$/)
  expect(transcriptChunks([], 2200)).toEqual([])
})

test('a summary tells of money as it stands, and of what is open that it was', () => {
  const sent = '[微信转账] 小满向林转账 ¥5.00。等待对方领取或退回。'
  const transfer = (status: WalletTransfer['status']) => ({
    transfer: { amount: 5, note: '', status } as WalletTransfer,
  })
  const messages = [
    message('user', sent, transfer('received')),
    message('user', sent, transfer('pending')),
    message('assistant', '拿去', transfer('returned')),
  ]
  const lines = transcriptChunks(messages, 2200)
  expect(lines.join().match(/(?<=¥5.00。).*/g)).toEqual(['已到账。', '当时还没有领取。', '已退回。]'])
})

test('a text is parted near its middle, never inside an emoji', () => {
  expect(splitInHalf('x'.repeat(127))).toHaveLength(1)
  expect(splitInHalf('x'.repeat(200)).map((half) => half.length)).toEqual([100, 100])
  expect(splitInHalf(`${'x'.repeat(80)}\n${'y'.repeat(119)}`)).toEqual(['x'.repeat(80), 'y'.repeat(119)])
  expect(splitInHalf(`x${'🌙'.repeat(100)}`)).toEqual([`x${'🌙'.repeat(49)}`, '🌙'.repeat(51)])
})

test.each([
  [{ status: 402, message: '' }, '模型账户余额或额度不足，请检查服务商账户后重试'],
  [
    { message: 'You exceeded your current quota: insufficient_quota' },
    '模型账户余额或额度不足，请检查服务商账户后重试',
  ],
  [{ status: 401, message: 'Incorrect key' }, '模型鉴权失败，请检查接口配置'],
  [{ message: '模型返回 429' }, '模型服务商限流了：账户达到速率限制。请求频率或令牌用量超过服务商限制，请稍后重试'],
  [{ message: '连不上模型服务，请检查网络和服务地址后重试' }, '摘要请求网络异常或超时'],
  [{ code: 'ANDROID_SUMMARY_LENGTH', message: '' }, '摘要多次超出字数限制'],
  [null, '摘要请求失败，请检查模型接口后重试'],
])('%o reads as %s', (error, text) => {
  expect(summaryErrorText(error)).toBe(`${text}。原始记录已保留。`)
})
