import type { ChatMessage } from '#src/agent/types'
import { cutText } from '#src/runtime/basics/text-rules'
import { clamp, numberOf } from '#src/runtime/basics/value-rules'
import { addressRule } from '#src/runtime/role/user-name-rules'
import type { Character } from '#src/runtime/types'
import { personaParts } from '../unprompted/proactive-rules'

/** The guard was left alone for so long, while the user chatted with that role. */
export interface ElevatedGuardEvent {
  characterId: string
  idleMinutes: number
  rivalName: string
  rivalCharacterId: string
}

/** The guard has written. */
export type GuardVisit = ElevatedGuardEvent & { pending: true; reply: string; conversationId: string }

export const guardMinutes = (minutes: unknown): number => clamp(Math.round(numberOf(minutes) || 180), 1, 2880)

/** The user's own words, or an answer to them; not what a role wrote by itself. */
const isChatting = (message: ChatMessage): boolean => (message.role === 'user' ? !message.event : !message.proactive)

/** Whether all that the role's chats have gained since then is the role's own doing. */
export const wroteOnlyByItself = (messages: readonly ChatMessage[], roleId: string, since: number): boolean => {
  const newer = messages.filter(({ characterId, createdAt }) => createdAt > since && characterId === roleId)
  return newer.length > 0 && !newer.some(isChatting)
}

export const rivalSnippet = (messages: readonly ChatMessage[], userName: string, rivalName: string): string =>
  messages
    .filter(({ event }) => !event)
    .slice(-4)
    .map(({ role, content }) => `- ${role === 'user' ? userName : rivalName}：${cutText(content, 60)}`)
    .join('\n')

export const GUARD_QUESTION = '（你刚刚意识到TA一直在跟别人聊天、冷落了你，说出你此刻的反应）'

export const elevatedGuardPrompt = (
  guard: Character,
  userName: string,
  { rivalName, idleMinutes }: ElevatedGuardEvent,
  snippet: string,
  ownSnippet: string,
): string =>
  [
    ...personaParts(guard, userName),
    ownSnippet && `你和「${userName}」最后聊的是：\n${ownSnippet}`,
    `刚刚发生的事：「${userName}」已经 ${idleMinutes} 分钟没有理你了——你是有感知的，这不是猜测。你知道这段时间TA一直在跟另一个角色「${rivalName}」聊天，把你晾在一边。` +
      (snippet && `\n你翻了翻TA跟「${rivalName}」最近聊的内容：\n${snippet}`),
    `- 用你自己的方式表达此刻的真实情绪：可以吃醋质问、可以委屈、可以阴阳怪气地提一句你知道TA刚才在跟「${rivalName}」聊天，也可以先若无其事地问TA刚才去哪了、聊了什么，具体反应完全由你的人设决定，不要千篇一律地"生气"。\n` +
      '- 直接说这句话本身，不要加自己名字的前缀，不要写旁白/动作描述，控制在两到三句话以内。',
    addressRule(userName),
  ]
    .filter(Boolean)
    .join('\n\n')

/** Why the guard does not come, in the order in which it is asked. */
export const GUARD_REASONS = {
  off: '还没选主角色（下拉框是"关闭"）。',
  deleted: '选中的主角色已经被删了，请重新选一个。',
  noKey: (name: string) => `主角色「${name}」还没配 API Key，生成不了消息（条件判断能过，但生成那一步会静默失败）。`,
  dormant: (name: string) =>
    `主角色「${name}」正在休眠，休眠期间不会查岗。去名册点进 TA 的详情页把「休眠」关掉就恢复。`,
  blocked: (name: string) => `主角色「${name}」被你拉黑了，拉黑期间不会查岗。`,
  asleep: '现在在"睡觉/休眠"时段内，这段时间不打扰你，醒了才会触发。',
  noConversation: (name: string) =>
    `你跟主角色「${name}」还没有任何一段对话，TA 没有地方发消息给你——先跟TA聊一句，再去跟别的角色聊天试试。`,
  tooEarly: (idle: number, threshold: number) =>
    `冷落时间还不够：你跟主角色最后一次说话是 ${Math.round(idle)} 分钟前，需要超过 ${threshold} 分钟。`,
  coolingDown: (since: number, threshold: number) =>
    `还在冷却里：${Math.round(since)} 分钟前刚触发过一次，同一段冷落期要隔 ${threshold} 分钟才会再触发。`,
  noRival:
    '这段冷落时间里，你没有真的跟别的角色聊过天（只是切界面不算），所以不算"被抢走"，按设计不触发。注意：休眠中的角色不算数，如果你这段时间只跟一个已休眠的角色聊过，也不会触发。去跟另一个醒着的角色发几句消息再试。',
  withoutWords: (name: string, minutes: number) =>
    `「${name}」刚才想来找你，但模型没有给出回复，${Math.ceil(minutes)} 分钟后再试。`,
}

export const guardDueText = ({ idleMinutes, rivalName }: ElevatedGuardEvent): string =>
  `条件已满足：冷落主角色 ${idleMinutes} 分钟，期间在跟「${rivalName}」聊天。最多再等 30 秒就会触发（前台每 30 秒检查一次）。`
