import type { DayMoments } from '#src/life/days/texts/moment-rules'
import type { Answer, Question } from '../../answer'

/** A role looks back on its day, and shapes its life when it is asked to. */

const OPENINGS = [
  '夜里安静下来，才有空把今天从头看一遍。',
  '这一天合上之前，想先替自己留几句。',
  '白天的事，总要等到晚上才显出轮廓。',
  '今天不算长，也不算短，刚好够我认真过完。',
  '原本想早点睡，又觉得这一天还欠一个结尾。',
]

/** What the role says of a part of its day; the last row takes whatever is left. */
const ALONE: { title: RegExp; lines: ((title: string) => string)[] }[] = [
  {
    title: /起床|出门/,
    lines: [
      () => '早上先把自己收拾清楚，一天的头开得还算端正。',
      () => '醒来的时候，今天还是一张白纸。我在上面先写了一件最要紧的事。',
    ],
  },
  {
    title: /早餐|午餐|晚餐|晚宴|吃/,
    lines: [
      () => '吃饭的时候没有再想别的。一口是一口，原来专心也可以这么简单。',
      () => '好好吃了一顿。肚子踏实了，心也跟着落回原来的地方。',
    ],
  },
  {
    title: /通勤|返程|外出/,
    lines: [
      () => '路上的时间谁也不属于，我拿它把外面的自己和里面的自己换了个位置。',
      () => '在路上的那一段，是今天的一道门。走过去，人就不一样了。',
    ],
  },
  {
    title: /睡/,
    lines: [
      () => '睡前把明天要用的东西放好，像是替明天的自己留了一盏小灯。',
      () => '该收的都收好了。一天有始有终，睡着也安心。',
    ],
  },
  {
    title: /阅读|音乐|计划|住处|联络|联系|独处|琐事|自由|准备/,
    lines: [
      (title) => `「${title}」的那一段最像我自己。没有谁在等结果，做到哪里，就算哪里。`,
      (title) => `留给「${title}」的时间不算多，可它是今天的缝隙，风从那里进来。`,
      (title) => `「${title}」，听着像小事。日子大半是小事搭起来的，我愿意搭得慢一点。`,
    ],
  },
  {
    title: /./,
    lines: [
      (title) => `「${title}」是今天最硬的一块。我一点一点把它磨薄，收手的时候，竟有点舍不得。`,
      (title) => `轮到「${title}」，我比自己以为的更专心，别的念头都退得很远。`,
      (title) => `「${title}」花了些力气。好在力气落在看得见的地方，回头想想，不觉得亏。`,
      (title) => `还有「${title}」。说起来平常，做久了，平常的事也会长出自己的分量。`,
    ],
  },
]

/**
 * Some rows use the mood's label and others its text, so both must read well inside a sentence.
 */
const MOODS: ((mood: { label: string; text: string }) => string)[] = [
  ({ text }) => `那一刻，${text}`,
  ({ label }) => `要给当时的心情起个名字，就叫${label}吧。`,
  ({ text }) => text,
  ({ label }) => `心里的天气，是${label}。`,
]

/**
 * Unlike the other lists this one is read from the top each day, because its lines follow on from
 * each other, from a first stretch to 最后那一段. None of them names the title.
 */
const TALKED = [
  '中间有一小段，是和你的。说过什么不写在这里了，写下来反而轻。只记得那之后做别的事，我都慢了半拍。',
  '后来又有一段和你的互动，不长。长短其实不要紧，它在，今天就和别的日子不一样。',
  '再后来，还是和你。我发现自己会把这样的片段单独放着，不跟别的事混在一起。',
  '又说上话的时候，天色已经换过一次。我没有去数今天是第几回，只觉得这样很好。',
  '最后那一段也是和你的。话停下来以后，屋子里还有一点余温。',
]
/**
 * These lines serve moments that come from the calendar, and each has to work the title in.
 */
const AGREED: ((title: string) => string)[] = [
  (title) => `「${title}」是和你的约定。约好的事放在日子里，像一枚书签，翻到那一页，整天都好认。`,
  (title) => `「${title}」是早就和你说好的。说好的事不用提醒，到了时候，心里自己会亮一下。`,
  (title) => `和你约的「${title}」，让这一天有了形状。`,
  (title) => `「${title}」写在我们共同的日历上。两个人都记得的事，分量是双份的。`,
  (title) => `为了「${title}」，我把别的心事先放下了。和你约好的时间，不该分给它们。`,
]

/**
 * Filler for days with little to tell. The lines name no event, so they claim nothing that the
 * moments did not say.
 */
const THOUGHTS = [
  '我不太会给一天打分。能说的只是，该做的做了，没做完的，也知道放在哪里。',
  '有些时刻当时没觉得怎样，隔了几个钟头再想，才尝出一点味道。',
  '明天大概又是差不多的样子。差不多也好，熟悉的路走起来，心可以分出来想点别的。',
  '我喜欢事情有个先后。先后排好了，人就不容易慌，偶尔走一会儿神，也找得到回来的地方。',
  '要说遗憾，也有一点，很小，小到不用起名字。留着它，明天会走得更留心些。',
]

/**
 * The first row that matches wins, so the row that takes any character has to stay last.
 */
const CLOSINGS: { persona: RegExp; lines: string[] }[] = [
  { persona: /傲娇|毒舌|嘴硬/, lines: ['……只是随手记的，没有特别想起谁。', '写这么多做什么。算了，留着吧。'] },
  { persona: /活泼|元气|开朗|调皮/, lines: ['总之今天也好好过完了，给自己鼓个掌！', '好啦，收工，明天再接着热闹！'] },
  { persona: /高冷|寡言|沉默|克制|话不多|话少/, lines: ['就这些。', '够了，灯可以关了。'] },
  { persona: /./, lines: ['就写到这里，剩下的交给睡眠替我收拾。', '先这样吧。今天到此为止，我对它没有什么怨言。'] },
]

/**
 * Both limits count string length with the closing included. SHORTEST is only aimed at: when the
 * thoughts run out, the text may stay below it. LONGEST decides whether a sentence is added at
 * all.
 */
const SHORTEST = 230
const LONGEST = 440

/** What the role writes about its day. It keeps to the moments that it was told. */
export const playReflection = ({ system, message }: Question): string | undefined => {
  if (!system.includes('写下今天归档里的“今日想说”')) return
  // The whole message has to be JSON here; anything else makes the parse throw.
  const { localDate, moments }: DayMoments = JSON.parse(message)
  // Another day begins and ends in other words.
  const day = Number(localDate.replace(/\D/g, '')) || 0
  // The date's digits form one number: 2024-05-03 becomes 20240503, which leaves 3 when divided by
  // 5, so the fourth of five openings is taken. The next day of the month moves on by one.
  const pick = (lines: string[]) => lines[day % lines.length]!
  // The persona is looked for in the third line of the system prompt only. If that line is missing
  // or empty no row matches, and the closing is an empty string.
  const closing = pick(CLOSINGS.find(({ persona }) => persona.test(system.split('\n')[2] ?? ''))?.lines ?? [''])

  let text = pick(OPENINGS)
  const add = (sentence: string) => {
    // Room for the closing is kept from the start, so it can be appended at the end without a
    // check. With 400 characters written and a closing of 20, a sentence of 20 still fits and one
    // of 21 is dropped whole. A shorter sentence may still get in after that.
    if (text.length + sentence.length + closing.length <= LONGEST) text += sentence
  }
  /** Of each list the lines take turns, so that nothing is said twice. */
  const turns = new Map<unknown, number>()
  // The count hangs on the array itself, so each list has its own turn and must be passed as the
  // same object every time. A list repeats only once all its lines have been used. The turn moves
  // on even if add then drops the sentence.
  const next = <Line>(lines: Line[]): Line => {
    const turn = turns.get(lines) ?? day
    turns.set(lines, turn + 1)
    return lines[turn % lines.length]!
  }
  // A mood label is spoken of at its first moment only, and counts as told even when the sentence
  // did not fit.
  const felt = new Set<string>()
  let talks = 0
  for (const { title, source, sharedWithUser, mood } of moments) {
    // The calendar comes before sharedWithUser, so a shared appointment is told as an agreement.
    // For the rest the first matching row of ALONE decides: 早餐准备 is a meal, though 准备 stands in a
    // later row. A title needs at least one character for the last row to match.
    if (source === 'existing_calendar') add(next(AGREED)(title))
    else if (sharedWithUser) add(TALKED[talks++ % TALKED.length]!)
    else add(next(ALONE.find((row) => row.title.test(title))!.lines)(title))
    if (mood && !felt.has(mood.label)) add(next(MOODS)(mood))
    if (mood) felt.add(mood.label)
  }
  // Starts at the day's thought and goes round once at most, so no thought comes twice.
  for (let at = 0; text.length + closing.length < SHORTEST && at < THOUGHTS.length; at += 1) {
    add(THOUGHTS[(day + at) % THOUGHTS.length]!)
  }
  return text + closing
}

const PLANS = [
  { title: '沿着河边走一圈', description: '不看时间，走到想回头的地方再回头。', location: '河边' },
  { title: '给窗台的花换土', description: '把旧土松开，顺便看看新芽冒到哪里了。', location: '家' },
  { title: '照着旧菜谱做一道菜', description: '火候慢一点，味道坏不到哪里去。', location: '家' },
  { title: '去旧书店翻翻架子', description: '不找哪一本，等哪一本来找我。', location: '旧书店' },
  { title: '把想听的专辑从头听完', description: '一首也不跳，听完再做别的。', location: '家' },
]

/**
 * The index is the hour, so the order must not change. The same words also supply the characters
 * that clockIn accepts before 点.
 */
const HOURS = ['零', '一', '两', '三', '四', '五', '六', '七', '八', '九', '十', '十一', '十二']

/** "十一点半睡" is 23:30; whoever says 七点起 means the morning. */
const clockIn = (message: string, doing: '睡' | '起'): string | undefined => {
  const [, said = '', half] =
    message.match(new RegExp(`(\\d{1,2}|[${HOURS.join('')}]+)点(半)?[^，。]{0,3}${doing}`)) ?? []
  // Without a match, said is empty and has to become NaN, since Number('') would be 0 and pass for
  // midnight. Number words beyond 十二 also end as NaN.
  const hour = HOURS.includes(said) ? HOURS.indexOf(said) : Number(said || Number.NaN)
  // Written as a negated range so that NaN is turned away too.
  if (!(hour >= 0 && hour < 24)) return
  // For going to bed, 7 to 12 are evening hours: 十一点 becomes 23 and 十二点 becomes 24 % 24, which is
  // 0. One o'clock stays 1, and so does an hour already given as 22.
  const ofDay = doing === '睡' && hour >= 7 && hour <= 12 ? (hour + 12) % 24 : hour
  return `${String(ofDay).padStart(2, '0')}:${half ? '30' : '00'}`
}

/** Asked for other hours, another job or another plan for today, the role changes its own life. */
export const shapeOwnLife = ({ system, tools }: Question, message: string): Answer | undefined => {
  if (!tools.some(({ name }) => name === 'shape_my_life')) return
  // People also tell when they go to bed themselves.
  const hour = (doing: '睡' | '起') => (/你|以后/.test(message) ? clockIn(message, doing) : undefined)
  // For 以后当个画家吧 the identity is 画家: the measure word is skipped and 吧 ends the match. Whatever the
  // message does not mention stays undefined.
  const profile = {
    identity: message.match(/(?:去|改行|以后)(?:当|做)(?:一?[个名位])?([^，。！？!?吧呢好]{2,10})/)?.[1],
    sleepStart: hour('睡'),
    sleepEnd: hour('起'),
  }
  const asksForPlan = /(?:换|改|重新|调整).{0,6}(?:安排|计划)|(?:安排|计划).{0,4}(?:换|改)/.test(message)
  // Only the first free entry is used. Without the list in the prompt the fallback is an empty
  // array, and free is undefined.
  const [free] = JSON.parse(system.match(/今天可自行调整的自由安排：(\[.*\])/)?.[1] ?? '[]')
  // The length of the message picks the plan, so the same words bring the same plan: 10 characters
  // give the first one.
  const plan = PLANS[message.length % PLANS.length]
  const activities = asksForPlan && free ? [{ entryId: free.entryId, ...plan }] : undefined
  // Without a usable wish there is no call at all, rather than one that changes nothing.
  if (!activities && !Object.values(profile).some(Boolean)) return
  return { toolCalls: [{ name: 'shape_my_life', arguments: { profile, activities } }] }
}

export const OWN_LIFE_DONE = '改好了。我的日子，我也想认真过。'
