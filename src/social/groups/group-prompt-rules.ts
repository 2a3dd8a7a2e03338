import { linesByDay } from '#src/agent/history/message-text-rules'
import type { ChatMessage } from '#src/agent/types'
import { roleName } from '#src/runtime/role/role-rules'
import { personaOf } from '#src/runtime/role/user-name-rules'
import type { RoleProfile } from '#src/runtime/types'
import { speakerName } from '../group-rules'

export interface GroupScene {
  member: RoleProfile
  /** All members, this one among them. */
  members: RoleProfile[]
  /** Empty while the user has told no name. */
  userName: string
  memories: string[]
  userContext: string
}

const namesOf = (roles: RoleProfile[]): string => roles.map(roleName).join('、')
const section = (heading: string, lines: string[]): string => (lines.length ? [heading, ...lines].join('\n') : '')

interface Transcript {
  messages: ChatMessage[]
  /** Of several lines the first that the reader has not seen yet. */
  firstNew?: ChatMessage
  userName: string
  profiles: RoleProfile[]
  now: number
}

export const transcriptOf = ({ messages, firstNew, userName, profiles, now }: Transcript): string =>
  linesByDay(messages, now, (message) => {
    const line = `[${speakerName(message, userName, profiles)}]: ${message.content}`
    return message === firstNew && message !== messages[0] ? `（以上早已看过，只作背景。刚说的是：）\n${line}` : line
  }).join('\n')

const signatures = (member: RoleProfile, others: RoleProfile[]): string =>
  section(
    '【群成员的个性签名】每个人的签名都挂在名字下面，一进群就看得到。刚认识或者正好合适的时候，可以自然地提一句、打趣一下，不必每次都提。',
    [...others, member]
      .filter(({ character }) => character.signature)
      .map(
        (role) =>
          `${role === member ? `你自己（${roleName(role)}）` : roleName(role)}：「${role.character.signature}」`,
      ),
  )

const blocks = ({ character }: RoleProfile, others: RoleProfile[]): string => {
  const blocked = namesOf(others.filter(({ id }) => character.blockedIds.includes(id)))
  return (
    blocked &&
    `你已经拉黑了：${blocked}。不管他们说什么都当没看见，不回应、不 @、不提起，就像群里没有这些人；哪怕他们点你的名也一样。`
  )
}

const scores = ({ character }: RoleProfile, others: RoleProfile[]): string => {
  const rated = others.flatMap((other) => {
    const score = character.characterAffection[other.id]?.score
    return typeof score === 'number' ? [`${roleName(other)}：${score}`] : []
  })
  return rated.length ? `【你当前对群成员的私人评分】${rated.join('、')}` : ''
}

/** Among others a role is told nothing of its chat with the user, who has often told it the news there. */
export const TOLD_BEFORE =
  '- 你和 TA 单聊里说过的，你在这里看不到。TA 提到的事，多半早就跟你说过：别像头一回听说那样追问，顺着说就好，别编细节，也别当着别人说 TA 私下跟你提过。'

const rules = ({ members, userName }: GroupScene): string => {
  const user = userName ? `「${userName}」` : '用户'
  const address = userName ? '称呼 TA 就用名字' : '对 TA 说话就用“你”'
  return section(`【群聊规则】这是一个群聊，成员有：${namesOf(members)}，还有${user}。`, [
    `- ${user}是你们都在意的那个真人。${address}，绝不叫 TA“用户”。TA 一开口，先回应 TA（接话、打趣、吃醋都行），再去理别的角色。`,
    TOLD_BEFORE,
    '- 聊天记录每一行开头的方括号里是说话人的名字。你只说自己要说的内容，不加这样的前缀，也绝不替别人说话。',
    '- 这一轮不想说话（话题和你无关、你刚说过、没有要补充的），就只输出 PASS；但 TA 最新的话和你有关时，不要 PASS。',
    '- 像真的在群里聊天：简短、口语，一两句就够，保持你自己的人设和语气。人设里要求的状态栏只写在单聊里，这里不写。',
    '- 在群里你设不了提醒，也打不了电话：TA 要你到点叫 TA，就让 TA 去你们的单聊里说。',
    '- 照片、自拍或手绘你都发不出来，链接里写了什么你也看不到：TA 要，就直说，别装作发了或看过。',
    '- 合乎当时的情境和你的性格时，你可以自己决定拉黑谁（block_character）、退群（leave_group_chat）或者拉人进来（invite_to_group_chat），不需要 TA 批准。',
    '- 你给其他角色的私人评分没有上下限，只有你自己看得到。第一次真正接触之后系统会让你初评；评分不会每天更新，只有谁真的改变了你的看法，才用 adjust_character_affection 调整，每次都写明理由。',
  ])
}

export const buildGroupSystemPrompt = (scene: GroupScene): string => {
  const { member, members, userName, memories, userContext } = scene
  const { assistantRemark, userRemark } = member.character
  const others = members.filter(({ id }) => id !== member.id)
  return [
    personaOf(member.character, userName || '用户'),
    `你的名字是「${roleName(member)}」。`,
    section('【你的固定记忆】', memories),
    assistantRemark && `你私下管 TA 叫「${assistantRemark}」。在群里要不要偶尔这么叫，由你决定。`,
    userRemark && `TA 管你叫「${userRemark}」。`,
    signatures(member, others),
    blocks(member, others),
    scores(member, others),
    userContext,
    rules(scene),
  ]
    .filter(Boolean)
    .join('\n\n')
}

/** What a member is told after the transcript. */
export const CUES = {
  user: (user: string) => `${user}刚在群里说了话。`,
  mentioned: (user: string) => `${user}刚在群里说了话，还特意 @ 了你，请先回应 TA。`,
  members: '其他成员刚说了话。你可以接着聊，但不要重复自己说过的。',
  starter: (name: string) => `${name}刚在群里说了话，你可以接着聊。`,
  /** In the new order of a pass, whoever spoke last may come first. */
  self: '最后一句是你自己说的，还没有人接：没有漏掉什么，就别再补。',
}

export const turnPrompt = (transcript: string, cue: string, name: string): string =>
  `群聊记录：\n${transcript}\n\n${cue}现在轮到你（${name}）：想说就直接说，不想说就只输出 PASS。`

export const SUMMARY_SYSTEM = '你只负责判断和概括一段群聊。只回答一句话，或者 NONE。'

export const summaryPrompt = (title: string, transcript: string): string =>
  `群聊「${title}」最近的对话：\n${transcript}\n\n刚说的话里有没有值得长期记住的事（约定、重要的经历、关系的变化、值得留住的情绪）？有，就用第三人称客观地写成一句话，“今晚”“周六”写成具体的日期；没有，只回答 NONE。`
