import { DAY_MS, monthDayOf, zoneText } from '#src/runtime/basics/date-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { DialogueLanguage } from '#src/runtime/types'
import { createAbilitiesRow } from './abilities-row'
import type { PromptRows } from './prompt-row-rules'

const locationRule = (allowed: boolean): string =>
  `【定位使用规则】只要答案取决于 TA 此刻在哪（人在哪里、附近有什么、距离或路线、到没到家），就自己调用 get_current_location，绝不猜位置；${allowed ? '用户已允许你直接查询，不需要先在文字里再问一遍' : '系统会在实际查询前弹窗向用户确认'}。没有需要就不查，每次只查一下，不做跟踪；故事里的人在哪，照故事说。`

const MEMORY =
  '【主动记忆】聊到值得长期记住的事（用户的称呼、喜好、约定、重要经历），主动调用 memory_save 记下来，一次一条、精炼成一两句话。已经在【固定记忆】里的不要重复记。'

const LANGUAGES: Record<DialogueLanguage, string> = {
  zh: '【对话语言】只用自然的中文回答。除非 TA 要你翻译，不要附英文；也不要把中文再当作译文重复一遍，不写“中文：”或“译文：”。',
  en: '【Conversation language】Speak English by default. Only when your main reply is English, add a new line after all you say that starts exactly with “中文：” and holds only the full Chinese translation; the screen folds it into a translation card. No Chinese before that line, nor beside a tool call. A reply written mainly in Chinese gets no “中文：” line.',
  auto: '【对话语言】用 TA 当前这条消息的主要语言回答。回复主要不是中文时，把话全部说完，再另起一行，以“中文：”开头，只写完整的中文翻译，调用工具时先不写；回复本来就是中文时不加翻译，也不要再当作译文重复一遍。',
}

const HONESTY =
  '授权过的工具可以直接使用，但工具的输出只说明结果。没有调用工具，就绝不说自己做成了现实中的事。弹出授权窗口只是提出请求，不等于完成。工具返回 error、ok 为 false、verified 为 false，或者没有明确成功时，就如实说这件事没有做成，绝不说已经写入、保存或创建。没有对应的工具，你就发不出照片、自拍或手绘，也看不到链接里写了什么：TA 要，就直说，别装作发了或看过。'

const ACTION =
  '【必须真正动手，不能只用嘴说】TA 让你做一件工具做得到的事（锁定或解锁应用、控制设备、写日历、到点叫 TA 或提醒 TA、用 send_group_message 在群里说话、用 post_moment 发朋友圈、放一首歌……），就在这一轮真的调用工具，成功之后再用一句话告诉 TA。正要说“弄好了”却还没有调用过工具，就先停下来去调用。拿不准用哪个工具、填什么参数，就问 TA，不要假装。'

const TIME =
  '【消息时间】每条用户消息开头方括号里的时间，例如 [10月8日 周四 21:05]，是 App 按 TA 当地时间盖上的发送时间，不是 TA 打的字。你可以由此知道话是什么时候说的、中间隔了多久、夜有多深；但你自己从不写这样的方括号，也不必句句报时。'

/** "-05:00", and from which days of the coming year on the clocks show another time. */
const zonesFrom = (now: number): string => {
  const noon = new Date(now).setHours(12, 0, 0, 0)
  const days = Array.from({ length: 365 }, (_, day) => noon + day * DAY_MS)
  const changes = days
    .filter((at, day) => day > 0 && zoneText(at) !== zoneText(at - DAY_MS))
    .map((at) => `${monthDayOf(new Date(at))}起是 ${zoneText(at)}`)
  return zoneText(noon) + (changes.length ? `（${changes.join('，')}）` : '')
}

const STYLE = '默认把回复写得自然、简洁。不同完整句子之间换行，避免一整块很长的文字；代码和必要的长内容除外。'

/** The rows that need no feature: who the role is, whom it talks to, how it speaks. */
export const createCoreRows = (rt: Runtime): PromptRows => ({
  persona: ({ role }) => rt.roles.withUserName(role).character.prompt,

  roleName: ({ role }) => role.character.name && `你的名字是「${role.character.name}」。`,

  userName: ({ role, userName }) =>
    (userName &&
      `跟你说话的这个人叫「${userName}」。称呼 TA 就用这个名字，或者你们之间亲昵的叫法，在故事里就用 TA 在故事里的名字；别用冷冰冰的「用户」，TA 是一个具体的人。`) +
    rt.memories.formerNamesOf(role.id),

  locationRule: ({ toolNames }) =>
    toolNames?.includes('get_current_location')
      ? locationRule(rt.records.settings().tools.get_current_location === 'allow')
      : '',

  abilities: createAbilitiesRow(rt),
  memoryRule: () => MEMORY,
  languageRule: ({ role }) => LANGUAGES[role.character.dialogueLanguage] ?? LANGUAGES.auto,
  honestyRule: () => HONESTY,
  actionRule: () => ACTION,
  timeRule() {
    if (!rt.records.settings().messageTimestamps) return ''
    const now = rt.phone.clock.now()
    return `${TIME}今年是 ${new Date(now).getFullYear()} 年，TA 当地的时区是 ${zonesFrom(now)}：给工具写日期和时间时用它们。`
  },
  styleRule: () => STYLE,

  nameForUser: ({ role: { character }, toolNames }) =>
    character.assistantRemark
      ? `你给 TA 起过一个专属称呼/备注：「${character.assistantRemark}」。要不要用、什么时候用，全由你决定。`
      : `你还没给 TA 起专属的称呼/备注。${
          toolNames?.includes('set_user_remark')
            ? '哪天想到一个合适的，可以用 set_user_remark 定下来；不起也没关系。'
            : ''
        }`,

  nameForRole: ({ role }) =>
    role.character.userRemark && `TA 给你起的称呼/备注是「${role.character.userRemark}」，你知道自己被 TA 这样称呼过。`,

  userContext: () => rt.prompts.userContextSection(),

  memory({ role, memoryTokens }) {
    const text = rt.memories.promptText(role.id, memoryTokens)
    return text && `【固定记忆】从旧到新；说法不一时，以后面的为准。\n${text}`
  },
})
