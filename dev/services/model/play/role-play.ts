import type { Answer, Question, Schema } from '../answer'
import { createCallPlay } from './calls'
import { createFirstWords } from './first-words'
import { createGamePlay } from './game-play'
import { JOURNAL_WISH } from './journal'
import { BABY_WISHES, keepBabyMoment } from './life/baby'
import { createHomeDesignPlay } from './life/home-design'
import { OWN_LIFE_DONE, playReflection, shapeOwnLife } from './life/own-days'
import { playTownOutings } from './life/town-outings'
import { playTownScene } from './life/town-scenes'
import { NOTION_WISHES } from './notion-wishes'
import { COMPANY_WISHES } from './people/company-wishes'
import { playLocalGroup } from './people/local-groups'
import { createMomentsPlay } from './people/moments'
import { playServerGroup } from './people/server-groups'
import { createPeekPlay, OWN_PHONE_WISHES } from './phone/own-phone'
import { PHONE_WISHES, type Wish } from './phone/phone-wishes'
import { playPictures } from './phone/pictures'
import { SHOP_WISHES, takeFromShelf } from './phone/shopping'
import { createSongPlay } from './phone/songs'
import { createPrivateLife, MEMO_WISH } from './private-life'
import { smallTalk } from './small-talk'
import { timeNamed, withoutTime } from './time-named'
import { VOICE_WISHES } from './voice-wishes'

/** Models that a person can choose to see how the app takes a bad day of the service. */
export const MODELS: Record<string, Answer> = {
  practice: {},
  'practice-slow': { delay: 5000, tokensPerSecond: 5 },
  'practice-busy': { error: { status: 503, message: 'The engine is currently overloaded, please try again later' } },
  'practice-drops': { breaks: 'dropped connection' },
  'practice-silent': { breaks: 'silence' },
}

interface Manner {
  persona: RegExp
  opening: string[]
  closing: string[]
}

const GENTLE: Manner = {
  persona: /温柔|体贴|细心/,
  opening: ['嗯，我在。', '听见啦。', '我在听呢。'],
  closing: ['慢慢说，不急。', '有我呢。', '要不要跟我多说一点？'],
}

const MANNERS: Manner[] = [
  {
    persona: /傲娇|毒舌|嘴硬/,
    opening: ['哼，才没有在等你。', '啧，你可算来了。', '又是你啊。'],
    closing: ['……我可不是担心你。', '下次早点来。', '听见没有？'],
  },
  {
    persona: /活泼|元气|开朗|调皮/,
    opening: ['来啦来啦！', '诶嘿，是你！', '哈哈，我正想找你呢！'],
    closing: ['快接着说！', '我等着听下文呢。', '今天也要开开心心的。'],
  },
  {
    persona: /高冷|寡言|沉默|克制|话不多|话少/,
    opening: ['嗯。', '在。', '知道了。'],
    closing: ['别逞强。', '我听着。', '不急。'],
  },
  GENTLE,
]

/** The user is described there too, and a gentle role stays gentle with somebody sharp-tongued. */
const mannerOf = (system: string): Manner => {
  const ofTheRole = system.replace(/【User 本人设定】.*/g, '')
  return MANNERS.find((one) => one.persona.test(ofTheRole)) ?? GENTLE
}

const WISHES: Wish[] = [
  ...BABY_WISHES,
  JOURNAL_WISH,
  ...NOTION_WISHES,
  ...PHONE_WISHES,
  ...VOICE_WISHES,
  MEMO_WISH,
  {
    message: /提醒我/,
    tool: 'reminder_create',
    args: (message, sent) => ({
      title: withoutTime(message.replace(/^.*提醒我/s, '')).trim() || message,
      at: timeNamed(message, sent),
    }),
    done: () => '提醒设好了，到时候我叫你。',
  },
  {
    message: /星图|点亮.*星/,
    tool: 'create_star_card',
    args: (message) => ({ title: message.split(/[，。！!\n]/)[0]?.slice(0, 16), text: message, tags: ['想记住的'] }),
    done: () => '今晚的天上，多了一点亮。',
  },
  {
    message: /转给我|给我钱|零花钱/,
    tool: 'transfer_to_user',
    args: (message) => ({ amount: Number(message.match(/\d+(?:\.\d+)?/)?.[0] ?? 52), note: '去买点喜欢的' }),
    done: () => '转过去了，记得收。',
  },
  {
    message: /^\[微信转账\]/,
    tool: 'respond_to_transfer',
    args: () => ({ action: 'receive' }),
    done: () => '收下了。怎么突然给我钱？下次换我请你。',
  },
  {
    message: /群里(?:说|发)/,
    tool: 'send_group_message',
    args: (message) => ({
      message: message.replace(/^.*群里(?:说|发)(?:一[句声下])?[：:，,]?/s, '') || '大家都在吗？',
    }),
    done: () => '发到群里了，看看谁先接话。',
  },
  {
    message: /发.{0,2}朋友圈/,
    tool: 'post_moment',
    args: () => ({ content: '有人催我发朋友圈。那就记一笔：今天也有人惦记我。' }),
    done: () => '发好了，快去给我点赞。',
  },
  {
    message: /记住|记下来|别忘/,
    tool: 'memory_save',
    args: (message) => ({ content: message }),
    done: () => '记好了，这件事我不会忘。',
  },
  {
    message: /几点|几号|星期几/,
    tool: 'get_local_time',
    args: () => ({}),
    done: (result) => `我看了一眼，现在是${result.match(/display.*?(\d{1,2}:\d{2})/)?.[1] ?? '……这钟好像停了'}。`,
  },
  {
    message: /亲亲|亲一|抱抱|摸摸|拍拍/,
    tool: 'express_affectionate_action',
    args: (message) => ({ action: /亲/.test(message) ? 'kiss' : /拍/.test(message) ? 'pat' : 'touch' }),
    done: () => '好啦，这样有没有好一点？',
  },
  ...SHOP_WISHES,
  ...OWN_PHONE_WISHES,
  ...COMPANY_WISHES,
]

const filled = (schema: Schema, text: string): unknown => {
  if (schema.enum) return schema.enum[0]
  if (schema.type === 'integer' || schema.type === 'number') return schema.minimum ?? 1
  if (schema.type === 'boolean') return true
  if (schema.type === 'array') return [filled(schema.items ?? {}, text)]
  if (schema.type !== 'object') return text
  return Object.fromEntries(
    (schema.required ?? []).map((name) => [name, filled(schema.properties?.[name] ?? {}, text)]),
  )
}

const callWanted = (question: Question, message: string): Answer | undefined => {
  const otherLife = shapeOwnLife(question, message)
  if (otherLife) return otherLife
  const named = question.tools.find((tool) => tool.name === question.forcedTool || message.includes(tool.name))
  const wish = WISHES.find(
    (one) =>
      (named ? one.tool === named.name : one.message.test(message)) &&
      question.tools.some((tool) => tool.name === one.tool),
  )
  const [, doneBefore = ''] = question.system.split('【已经做过】')
  if (wish && doneBefore.includes(`\n${wish.tool} `)) return { text: wish.done(doneBefore) }
  if (wish) return { toolCalls: [{ name: wish.tool, arguments: wish.args(message, question.message) }] }
  if (named)
    return {
      toolCalls: [{ name: named.name, arguments: filled({ ...named.schema, type: 'object' }, message) as object }],
    }
}

const afterTools = (results: string[], message: string) => {
  const failure = results.map((result) => result.match(/"error":\s*"([^"]+)/)?.[1]).find(Boolean)
  if (failure?.includes('用户拒绝')) return '好，听你的，那就先不动它。'
  if (failure) return `刚才没办成：${failure}`
  if (results.some((result) => result.includes('身份和作息用于之后生成的生活'))) return OWN_LIFE_DONE
  return WISHES.find((wish) => wish.message.test(message))?.done(results.join()) ?? '好，办好了。'
}

const nameIn = (system: string, before: string) => system.match(new RegExp(`${before}「([^」]+)」`))?.[1]

const linesFor = (system: string, message: string) => {
  if (/你是谁|你叫什么/.test(message)) return [`我是${nameIn(system, '你的名字是') ?? '我呀'}，一直都在。`]
  if (!message.trim()) return ['这张真好看，我收下了。', '这是在哪儿拍的？']
  return smallTalk(message)
}

/** What the user said last of a chat record. */
const summaryOf = (record: string) => {
  const said = [...record.matchAll(/user: (.{1,20})/g)].slice(-8).map(([, words]) => words)
  return `两个人一直在聊天。用户说过：${said.join('；')}。`
}

/** The longest sentences of a text, as many as were asked for. */
const factsIn = (text: string, system: string) => {
  const limit = Number(system.match(/最多\s*(\d+)\s*条/)?.[1] ?? 5)
  const sentences = text.split(/[\n。！？!?"[\],]+/).map((sentence) => sentence.trim().slice(0, 60))
  const longest = [...new Set(sentences)].sort((a, b) => b.length - a.length).slice(0, Math.min(limit, 12))
  return sentences.filter((sentence, at) => longest.includes(sentence) && sentences.indexOf(sentence) === at)
}

/** The private scores that a role is asked for: of the user, or of the roles it has met. */
const scoresIn = (message: string) => {
  const met = [...message.matchAll(/characterId: (\S+)/g)]
  const score = { score: 60, delta: 0, reason: '和 TA 说话很舒服' }
  return JSON.stringify(met.length ? { ratings: met.map(([, characterId]) => ({ characterId, ...score })) } : score)
}

/** What real models say beside a tool call, now and then without an end. */
const BESIDE_CALLS = ['等我一下', '', '好，我来，', '']

/** Answers in the manner that the system prompt describes, and never twice in a row with the same words; sums up when asked to. */
export const createRolePlay = (): ((question: Question) => Answer) => {
  let turn = 0
  let calls = 0
  const playGame = createGamePlay()
  const playMoments = createMomentsPlay()
  const playPrivateLife = createPrivateLife()
  const playPeek = createPeekPlay()
  const playSong = createSongPlay()
  const playCall = createCallPlay()
  const writeFirst = createFirstWords()
  const playHomeDesign = createHomeDesignPlay()

  const speak = ({ system, toolResults }: Question, message: string) => {
    const at = turn++
    const pick = (lines: string[]) => lines[at % lines.length]
    const manner = mannerOf(system)
    if (toolResults.length > 0) return `${afterTools(toolResults, message)}${pick(['', '\n还有别的吗？'])}`
    const line = pick(linesFor(system, message))
    if (at % 3 === 1) return `${line}\n${pick(manner.closing)}`
    const user = at % 3 === 2 && nameIn(system, '跟你说话的这个人叫')
    return `${user ? `${user}，` : ''}${pick(manner.opening)}\n${line}`
  }

  const play = (question: Question): Answer => {
    const aboutItsDay = playReflection(question)
    if (aboutItsDay) return { text: aboutItsDay }
    const inLocalGroup = playLocalGroup(question)
    if (inLocalGroup) return { text: inLocalGroup }
    const inPrivate = playPrivateLife(question)
    if (inPrivate) return { text: inPrivate }
    const inScene = playTownScene(question, mannerOf(question.system))
    if (inScene) return { text: inScene }
    const inServerGroup = playServerGroup(question)
    if (inServerGroup) return { text: inServerGroup }
    const caught = playPeek(question)
    if (caught) return { text: caught }
    const inMoments = playMoments(question)
    if (inMoments) return { text: inMoments }
    const message = question.message.replace(/^\[[^\]]*\]\s*/, '')
    const ofSong = playSong(message)
    if (ofSong) return { text: ofSong }
    const onlyThis = `${question.system}\n${message}`.match(/只回复[“「"]([^”」"]+)/)?.[1]
    if (onlyThis) return { text: onlyThis }
    const move = playGame(question)
    if (move) return move
    if (/只输出严格的 JSON.*"(?:score|delta)"/s.test(question.system)) {
      return { text: scoresIn(question.message) }
    }
    if (/只输出.*摘要/.test(question.system)) return { text: summaryOf(question.message) }
    if (/未满 18 岁吗/.test(question.system))
      return { text: /我(?:今年|才)?(?:\d|1[0-7])(?:岁|[，,。！]|$)/m.test(question.message) ? '1' : '3' }
    if (/JSON 字符串数组/.test(question.system)) {
      return { text: JSON.stringify(factsIn(question.message, question.system)) }
    }
    const onThePhone = playCall(question, message)
    if (onThePhone) return onThePhone
    const firstWords = writeFirst(question)
    if (firstWords) return firstWords
    const ofHome = playHomeDesign(question, message)
    if (ofHome) return ofHome
    const withPictures = playPictures(question, message)
    if (withPictures) return withPictures
    const inTown = playTownOutings(question, message)
    if (inTown) return inTown
    const call = question.toolResults.length
      ? (takeFromShelf(question, message) ?? keepBabyMoment(question, message))
      : callWanted(question, message)
    if (call) return call
    return {
      text: speak(question, message),
      thinking: question.thinking ? `对方说的是「${message.slice(0, 40)}」。先接住这份心情，再轻轻问一句。` : undefined,
    }
  }

  return (question) => {
    const answer = play(question)
    return answer.toolCalls ? { text: BESIDE_CALLS[calls++ % BESIDE_CALLS.length], ...answer } : answer
  }
}
