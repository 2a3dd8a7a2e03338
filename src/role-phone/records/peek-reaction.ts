import { weekdayStamp } from '#src/agent/history/message-text-rules'
import { PEEK_OCCASION } from '#src/presence/unprompted/occasion-rules'
import { parseModelJson } from '#src/runtime/basics/loose-json-rules'
import { cutText } from '#src/runtime/basics/text-rules'
import { recordOf } from '#src/runtime/basics/value-rules'
import { roleName } from '#src/runtime/role/role-rules'
import { addressRule, toldUserName } from '#src/runtime/role/user-name-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { RoleProfile } from '#src/runtime/types'
import { cleanReply } from '#src/social/groups/member-rules'
import type { PhonePeekResult } from '../types'

const TIME_LIMIT_MS = 90_000

const AUDIT = [
  '你是 Vemo 的动作审计器，只判断下面这句角色台词是否明确表示"气到/慌到要把手机抢回去、不许对方继续看了"这个具体动作意图。',
  '单纯的委屈、吃醋、阴阳怪气、责怪、追问，但没有明确"抢手机/合上手机/藏起来/不许看了"这类动作意图的，一律判定为 false。',
  '只允许输出一行严格 JSON，不能有 Markdown、不能有多余文字：',
  '{"kickOut":true}',
  '{"kickOut":false}',
].join('\n')

const buildPhonePeekPrompt = (rt: Runtime, role: RoleProfile, userName: string): string => {
  const memories = rt.memories.lastLinesOf(role.id, 6)
  const event = [
    `刚刚发生的事：「${userName}」没经过你同意、也没有密码，就直接翻看了你的手机——你自己是有感知的，这不是猜测，是真实发生的事。`,
    '- 用一两句话说出你此刻真实的反应，符合你自己的性格：可以害羞、生气、意外、觉得好笑、假装淡定、追问TA看到了什么……具体什么反应完全由你的人设决定，不要千篇一律地"生气"或"害羞"，要真的像你自己会说的话。',
    '- 直接说这句话本身，不要加自己名字的前缀，不要写旁白/动作描述，不要问候语开场，控制在两句话以内。',
  ]
  return [
    rt.roles.withUserName(role).character.prompt.trim(),
    `你的名字是「${roleName(role)}」。`,
    memories.length && ['【你的记忆】', ...memories].join('\n'),
    event.join('\n'),
    addressRule(userName),
  ]
    .filter(Boolean)
    .join('\n\n')
}

/** Whether the words mean that the role takes its phone back. In doubt they don't. */
const auditPhoneKickOut = async (rt: Runtime, text: string, { id, provider }: RoleProfile): Promise<boolean> => {
  try {
    const answer = await rt.models.askModel(
      AUDIT,
      [{ role: 'user', content: `角色刚才说：${text}` }],
      'vemo-phone-peek-kick-audit',
      { roleId: id, provider, tools: false, timeLimitMs: TIME_LIMIT_MS },
    )
    return String(recordOf(parseModelJson(answer.text.match(/\{[^}]*\}/)?.[0] ?? '')).kickOut) === 'true'
  } catch (error) {
    console.warn('[phone-peek-kick-audit]', error)
    return false
  }
}

/** The role says what it thinks of the peek, and its chat keeps the words. Null when it cannot, or says nothing. */
export const reactToPeek = async (rt: Runtime, roleId: string): Promise<PhonePeekResult | null> => {
  const role = rt.roles.findRole(roleId)
  if (!role?.provider.apiKey) return null
  const reply = await rt.models.askAsCharacter(
    role,
    buildPhonePeekPrompt(rt, role, toldUserName(rt.records.settings().character.userName) || '用户'),
    `（现在是${weekdayStamp(rt.phone.clock.now())}。你刚刚意识到手机被偷看了，说出你此刻的反应）`,
    `phone-peek-${roleId}-${rt.phone.clock.now()}`,
    { timeLimitMs: TIME_LIMIT_MS },
  )
  const text = cutText(cleanReply(reply.text, rt.roles.profileName(roleId)), 200)
  if (!text) return null
  const kickOut = await auditPhoneKickOut(rt, text, role)
  if (!rt.roles.findRole(roleId)) return null
  if (rt.conversations.latestConversation(roleId)) rt.unprompted.add({ roleId, content: text, occasion: PEEK_OCCASION })
  await rt.records.persistDb()
  return { text, kickOut }
}
