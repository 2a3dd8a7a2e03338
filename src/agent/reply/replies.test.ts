import { expect, test } from 'vitest'
import { createTestRuntime } from '#dev/phone/apps/test-runtime'
import { seededRandom } from '#dev/phone/simulate-phone'
import type { Answer } from '#dev/services/model/answer'
import * as anthropic from '#dev/services/model/anthropic'
import * as openAi from '#dev/services/model/openai'
import { shownReplyText } from '#src/chat/text/reply-text-rules'
import { splitSentenceBubbles } from '#src/chat/text/sentence-rules'
import type { PlatformName } from '#src/platform/types'
import { escapeRegExp } from '#src/runtime/basics/text-rules'
import { SETTINGS_STORE_KEY } from '#src/runtime/records/records'
import { splitTranslation } from './translation-rules'

/** How people write who live in long stories or keep lists. Each _ is a few words. */
const FORMS = [
  '_ | _， | _。 | _！ | _？！ | _…… | …_。 | _~ | _😂 | _>_< | 8：3_ | _：_。 | _，“_！” | _"_。" | _*_*。 | [_]',
  '（_） | (_) | （_，_） | （_。_！） | （“_”） | _（_）。 | *_* | *_。_。* | **_** | **_。** | **_**：_ | 《_》 | 【_：9%】',
  '“_。” | “_。_。” | “……_。” | “_，”_，“_。” | "_." | "_. _." _ | ‘_。’ | 「_。_」 | `_` | ```⏎_⏎``` | ```js⏎_。⏎```',
  '- _⏎- _ | * _⏎* _ | 1. _⏎2. _ | _⏎_⏎_ | > _ | # _⏎_ | 【_】⏎【_】 | ━━⏎_⏎━━',
  '♪_♪ | <3 _ | T_T | 「『_』_」 | （_）“_”（_） | *“_”* | [_](https://a.test/_) | _⏎12:30 | _⏎https://a.test/_ | _⏎😘 | _⏎……',
].flatMap((line) => line.replace(/⏎/g, '\n').split(' | '))
/** Many words begin alike. */
const CHINESE = [
  ['', '我', '我再', '你的', '摸摸你的', '闹钟定好了，还有', '周一～周五的', '外面下着雨，别忘了'],
  '月亮 奶茶 围巾 钥匙 相册 日程 晚饭 车票 拖鞋 耳机 生日 阳台 信箱 窗帘 雨伞 台灯 书包 海边 头发 猫咪'.split(' '),
] as const
const ENGLISH = [
  ['', "I'll bring ", "I've seen ", 'You and '],
  'rain tea books keys home shoes lamps soup photos music letters cats roses songs stars trains'.split(' '),
] as const

const THOUGHTS = ['', '', '<think>_</think>', '<thinking>\n_\n</thinking>\n\n', '_\n</think>\n\n']

const FIRST_WORDS = ['好。', '好呀～', '嗯嗯😊', '好，8点叫你。', '（点头）好！']
const LAST_WORDS = ['好吗？', '“等我。”', '（抬头。）', '嗯~', '8点见']

/** Many stories end with the state of things, of which little changes. */
const STATUS = ['', '', '\n\n```\n时间：亥时三刻钟\n好感度：_\n```', '\n\n【状态栏】\n时间：亥时三刻钟\n好感度：_']

/** A model with habits at random: what it sends, and what must stand of that. */
const writeReply = (seed: number, platform: PlatformName) => {
  const random = seededRandom(seed)
  const below = (count: number) => Math.floor(random() * count)
  const pick = (texts: readonly string[]) => texts[below(texts.length)]!
  const maybe = (chance: number, text: string) => (random() < chance ? text : '')
  const createWords = ([beginnings, ends]: typeof CHINESE | typeof ENGLISH) => {
    const left = [...ends]
    return () => pick(beginnings) + (left.splice(below(left.length), 1)[0] ?? below(1e9))
  }
  const chinese = createWords(CHINESE)
  const english = random() < 0.2 && createWords(ENGLISH)
  const name = maybe(0.2, pick(['林：', '**林**：', '**林：**', '[林]: ', '回复：']))
  const status = name || english ? '' : pick(STATUS)
  const translates = english && random() < 0.3
  const gesture = maybe(0.5, pick(['（_）', '*_*']))
  const opening = (translates ? gesture : status && '她替你掌灯，说起_。\n').replace('_', chinese)
  const saysAgain = opening
    ? 'all'
    : pick(['nothing', 'all', 'a phrase', ...(english ? [] : ['first words', 'last words'])])
  const firstWords = saysAgain === 'first words' ? pick(FIRST_WORDS) : ''
  const lastWords = saysAgain === 'last words' ? `\n${pick(LAST_WORDS)}` : ''
  const isStreamed = random() < 0.7
  // An iPhone takes that for a failure.
  const isCut = platform !== 'ios' && random() < 0.1

  let stands = escapeRegExp(opening + firstWords)
  let translation = ''
  const phrases = ['']
  const speak = (_: unknown, at: number) => {
    // Where somebody else speaks, names stay; and neither code nor lines alone are translated.
    const form = pick(FORMS.filter((one) => !(name && one.includes('：')) && !(english && !at && /[`━]/.test(one))))
    const gap = pick(['', '', '\n', '\n\n'])
    const said = form.replace(/_(?!<)/g, english || chinese)
    if (english) translation += form.replace(/_(?!<)/g, chinese) + gap
    if (!/\n|_.*_/.test(form)) phrases.push(said)
    return said + gap
  }

  let all = opening
  const roundCount = 1 + below(3)
  const translatesEarly = english && !translates && saysAgain === 'nothing' && roundCount > 1 && random() < 0.5
  let early = ''
  const rounds = Array.from({ length: roundCount }, (_, at) => {
    const phrase = saysAgain === 'a phrase' ? pick(phrases) : ''
    const written = Array.from({ length: 1 + below(3) }, speak)
      .join('')
      .trimEnd()
      .concat(status.replace('_', `${52 + at}`), at < roundCount - 1 ? lastWords : '')
    if (translatesEarly && !at) early = `${translation.trim()}。`
    const said = isCut && at === roundCount - 1 ? [...written].slice(0, -1).join('').trimEnd() : written
    const marker = maybe(0.2, platform === 'ios' && !lastWords ? `[[set_bg:G${at}]]` : '')
    const feeling = maybe(
      0.2,
      platform === 'android' && isStreamed ? '\n<desire delta="+3" event="none" note=""/>' : '',
    )
    // Who may say no more before any tag has come may still be thinking.
    const thoughts = pick(isCut ? THOUGHTS.slice(2) : THOUGHTS)
    const again =
      saysAgain === 'all' ? all : firstWords || (at && lastWords && `${lastWords}\n`) || (phrase && `${phrase}\n`)
    if (!status) all += said + marker
    // A short phrase may be said twice.
    stands += `\\s*${phrase && `(?:${escapeRegExp(phrase)}\\s*)?`}${escapeRegExp(said)}`
    const thought = chinese() + maybe(0.3, said)
    return (
      thoughts.replace('_', () => thought) +
      maybe(0.2, '[10月8日 周四 21:05] ') +
      name +
      again +
      said +
      marker +
      (at ? '' : early && `\n中文：${early}`) +
      feeling
    )
  })
  const ownTranslation = translates && `\n${pick(['中文：', '**中文：**', '译文（意译）: '])}${translation}`
  if (ownTranslation) rounds.push(rounds.pop() + ownTranslation)
  return {
    seed,
    rounds,
    stands: `^${stands}$`,
    translation: early || translation.trim(),
    isCut,
    isStreamed,
    pieceLength: 1 + below(12),
    /** Some are asked whether they have only said that something was done. */
    excuse: pick([
      'PASS',
      '“PASS”',
      'PASS。',
      '我说的是论文，不是替用户做的。 PASS',
      '这是故事里的台词，我没有执行任何操作。',
    ]),
  }
}

/** With REPLIES=100000 it tries more. */
const REPLIES = Number(process.env.REPLIES ?? 300)

test.each([
  ['web', 'deepseek'],
  ['web', 'anthropic'],
  ['android', 'deepseek'],
  ['android', 'anthropic'],
  ['ios', 'deepseek'],
  ['ios', 'anthropic'],
] as const)('what a role says stands in the chat, once, and nothing else does (%s, %s)', async (platform, type) => {
  let reply: ReturnType<typeof writeReply>
  let left: string[] = []
  const answerTo = (request: string): Answer => {
    if (request.includes('英译中')) return { text: reply.translation }
    if (request.includes('系统提醒')) return { text: reply.excuse }
    const text = left.shift()!.match(new RegExp(`[^]{1,${reply.pieceLength}}`, 'g')) ?? []
    if (left.length) return { text, toolCalls: [{ name: 'memory_save', arguments: {} }] }
    return reply.isCut ? { text, finishReason: type === 'anthropic' ? 'max_tokens' : 'length' } : { text }
  }
  const http = async (_url: unknown, init?: RequestInit) => {
    const request = JSON.parse(String(init?.body))
    const answer = answerTo(String(init?.body))
    if (type === 'anthropic') return Response.json(anthropic.wholeReply(request, answer))
    if (!request.stream) return Response.json(openAi.wholeReply(request, answer))
    const events = [...openAi.streamedReply(request, answer)].map((event) => `data: ${JSON.stringify(event)}\n\n`)
    return new Response(events.join(''), { headers: { 'Content-Type': 'text/event-stream' } })
  }
  const provider = { type, baseUrl: 'https://model.test/v1', apiKey: 'any', model: 'any' }
  const settings = { profiles: [{ id: 'lin', character: { name: '林' }, provider }], activeProfileId: 'lin' }
  const { rt, phone } = createTestRuntime({ platform, answers: { http }, stored: { [SETTINGS_STORE_KEY]: settings } })
  const remember = rt.joins.tools.find(({ name }) => name === 'memory_save')!
  rt.joins.tools = [{ ...remember, run: async () => ({ ok: true }) }]
  await phone.finish(rt.startUp.ready())

  const context = { roleId: 'lin', conversationId: 'c', ownChat: true }
  const turn = { ...context, history: [], provider: rt.roles.requireRole('lin').provider, lockHandled: false }
  for (let seed = 1; seed <= REPLIES; seed++) {
    reply = writeReply(seed, platform)
    left = [...reply.rounds]
    const ask = reply.isStreamed ? rt.models.streamWithDesireTag : rt.models.askModel
    const answer = await ask('', [{ role: 'user', content: '在吗' }], 'c', context)
    const { parts } = await rt.replies.finishReply(answer, turn)
    const shown = splitTranslation(shownReplyText(parts.content, platform))
    const told = JSON.stringify(reply, null, 2)
    expect(shown.primary, told).toMatch(new RegExp(reply.stands))
    const bubbles = splitSentenceBubbles(shown.primary).map(({ text }) => text)
    expect(bubbles.join('').replace(/\s/g, ''), told).toBe(shown.primary.replace(/\s/g, ''))
    expect([shown.translation, parts.brokenOff === true], told).toEqual([reply.translation, reply.isCut])
  }
})
