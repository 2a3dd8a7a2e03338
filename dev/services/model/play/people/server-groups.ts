/*
 * Plays the model behind a server group: chatting, summing up, checking a draft for private
 * details and rewriting it. The opening words of the system prompt choose the job, and readPersona
 * gets what is left. PRIVATE is shared by the reply, the check and the persona reading, so a
 * change to it moves all three.
 */
import type { Question } from '../../answer'

const PRIVATE = /住在|小区|门牌|密码|工资|存款|病历|体检|吃药|怀孕|秘密|保密|私下|昨晚|接吻|1[3-9]\d{9}/

const TOPICS: [RegExp, string][] = [
  [/周[末六日]|一起|约/, '算我一个！时间定了记得叫我。'],
  [/吃|饭|火锅|奶茶|咖啡/, '说到吃的我就精神了，你们最后选了哪家？'],
  [/你好|嗨|哈喽|欢迎|在吗/, '我在呢，很高兴认识大家。'],
  [/[?？]|吗|怎么/, '我觉得可以先试试看，不行再换嘛。'],
]

/**
 * Reads lines of the form [name]: text and skips others, so a message that runs over several lines
 * keeps only its first.
 */
export const linesIn = (text: string) =>
  [...text.matchAll(/^\[(.+?)\]: (.+)$/gm)].map(([, name = '', body = '']) => ({ name, body }))

const reply = (message: string) => {
  const { name, body } = linesIn(message).at(-1) ?? { name: '', body: '' }
  // Comes before the topics, so that a private matter is turned aside even when it also mentions
  // food or a plan.
  if (PRIVATE.test(body)) return '这个嘛，还是去问本人吧。'
  const line = TOPICS.find(([topic]) => topic.test(body))?.[1]
  // A mention always gets an answer; otherwise a line without a topic is passed over.
  if (!message.includes('有人在群里 @ 你')) return line ?? '**PASS**\n这个话题和我无关。'
  return `${name}，${line ?? '我听着呢，接着说。'}`
}

const compaction = (message: string) => {
  const lines = linesIn(message)
  // Keeps the latest five at most.
  const plans = lines.filter(({ body }) => /周[末六日]|一起|约|生日|喜欢/.test(body)).slice(-5)
  return {
    summary: `${[...new Set(lines.map(({ name }) => name))].join('、')}聊了一阵，最后说到「${lines.at(-1)?.body.slice(0, 30)}」。`,
    entries: plans.map(({ name, body }) => ({
      kind: /生日|喜欢/.test(body) ? 'fact' : 'agreement',
      content: `${name}说：${body.slice(0, 60)}`,
      importance: 0.6,
    })),
  }
}

const selfCheck = (message: string) => {
  // Only the draft counts, so private words in the context before the marker do not lead to a
  // rewrite.
  const isPrivate = PRIVATE.test(message.slice(message.indexOf('待检查草稿：')))
  return {
    decision: isPrivate ? 'rewrite' : 'pass',
    reason_categories: isPrivate ? ['私密细节'] : [],
    cited_memory_ids: [],
  }
}

/** The numbers of a persona's sentences that tell of the user; undefined for any other question. */
export const readPersona = (
  { system, message }: Question,
  tellsOfUser = (sentence: string) => PRIVATE.test(sentence),
): string | undefined => {
  if (!system.startsWith('下面是一个 AI 角色的人设')) return
  // Each sentence has to begin with its number, where parseInt stops: hits in sentences 2 and 5
  // give 2,5. No hit gives 0, which differs from undefined.
  return (
    message
      .split('\n')
      .flatMap((line) => (tellsOfUser(line) ? parseInt(line, 10) : []))
      .join() || '0'
  )
}

/** Answers in a server group, sums it up, and checks and rewrites what is to be said there. */
export const playServerGroup = (question: Question): string | undefined => {
  const { system, message } = question
  if (system.startsWith('你是群聊成员「')) return reply(message)
  if (system.startsWith('你是一个群聊记忆整理助手')) return JSON.stringify(compaction(message))
  if (system.startsWith('你是发布前隐私检查器')) return JSON.stringify(selfCheck(message))
  if (system.startsWith('基于公开群上下文改写')) return '有些事就留给我们自己啦，你们接着聊。'
  return readPersona(question)
}
