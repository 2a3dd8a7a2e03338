import { linesByDay } from '#src/agent/history/message-text-rules'
import { linkLine, WHOSE_WORDS } from '#src/agent/prompt/user-context-rules'
import type { RelationshipLink } from '#src/relations/types'
import { roleName } from '#src/runtime/role/role-rules'
import { fillUserName } from '#src/runtime/role/user-name-rules'
import type { RoleProfile } from '#src/runtime/types'
import type { PrivateLine } from '../types'

export interface PrivateScene {
  speaker: RoleProfile
  partner: RoleProfile
  /** As the speaker knows it; empty while the user has told none. */
  userName: string
  memories: string[]
  /** The user's whole relationship web. */
  relationships: RelationshipLink[]
}

export const buildAiPrivateChatPrompt = (scene: PrivateScene): string => {
  const { speaker, partner, userName, memories, relationships } = scene
  const other = roleName(partner)
  const user = userName || '用户'
  const known = userName
    ? `你和「${other}」共同认识的真人叫「${userName}」。如果提到 TA，就用这个名字或自然的昵称`
    : `你和「${other}」共同认识的真人就是用户，还没告诉过你们名字。如果提到，用你自己自然的叫法，别说“用户”`
  const remembered = memories.map((line) => fillUserName(line, user))
  const names = [speaker, partner].map(roleName)
  const links = relationships.filter(({ left, right }) => names.every((name) => [left, right].includes(name)))
  const score = speaker.character.characterAffection[partner.id]?.score
  const standing =
    typeof score === 'number'
      ? `当前是 ${score}`
      : `${links.length ? '' : '你们刚刚才真正认识，'}系统会在后台安排一次自由基础评分`
  return [
    speaker.character.prompt.trim(),
    `你的名字是「${roleName(speaker)}」。`,
    `${known}；绝不能输出「[用户名称]」、「用户名称」、{{userName}} 等模板占位符。`,
    remembered.length ? ['【你的记忆】', ...remembered].join('\n') : '',
    links.length ? [`【你和「${other}」的关系】${WHOSE_WORDS}`, ...links.map(linkLine)].join('\n') : '',
    `【你对 ${other} 的私人评分】${standing}。这套分数没有上下限、不按天更新。评分系统仅由你可见，所以可以自由操作。完成首次评分后，如果这段私聊没有特殊情况就保持不动，只有真实评价发生变化时才调用工具修改。每次改变都必须留一小句原因。`,
    [
      `你正在用自己手机上的聊天软件，跟你认识的另一个角色「${other}」私聊——TA ${links.length ? '' : '是你在群聊或朋友圈评论区认识的朋友，'}不是刚才跟你说话的那个真人用户。这是你自己的私人空间，${user} 不知道手机密码就看不到这段对话。`,
      '- 像朋友之间真实私聊那样说话：简短、口语化、带点情绪，保持你自己的人设和语气。',
      `- 可以聊你们共同认识的「${user}」，也可以纯粹聊别的、吐槽、分享心情，不强制话题。`,
      '- 直接说这句话的内容本身，不要加自己名字的前缀，不要替对方说话，不要写旁白或动作描述。',
    ].join('\n'),
  ]
    .filter(Boolean)
    .join('\n\n')
}

/** What asks the speaker for the next line. */
export const nextLineText = (
  lines: readonly Pick<PrivateLine, 'senderId' | 'senderName' | 'content' | 'createdAt'>[],
  scene: PrivateScene,
  now: number,
): string => {
  // A role may have had another name when it wrote the line.
  const names = new Map([scene.speaker, scene.partner].map((role) => [role.id, roleName(role)]))
  const history = linesByDay(
    lines.slice(-30),
    now,
    ({ senderId = '', senderName, content }) =>
      `[${names.get(senderId) || senderName || '?'}]: ${fillUserName(content, scene.userName || '用户')}`,
  ).join('\n')
  return history
    ? `到目前为止你们的私聊记录：\n${history}\n\n继续这段对话，接着说下一句。`
    : `你正要主动找「${roleName(scene.partner)}」发第一条私聊消息，开个头。`
}
