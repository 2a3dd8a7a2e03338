import { HOUR_MS } from '#src/runtime/basics/date-rules'
import { addressRule, personaOf } from '#src/runtime/role/user-name-rules'
import type { Character, RoleProfile, Settings } from '#src/runtime/types'
import { hoursBetweenMessages } from '../briefing-rules'

/** A role that was deleted, that sleeps, or that the user has blocked, writes nothing by itself. */
export const mayReachUser = (role: Pick<RoleProfile, 'character'> | undefined): boolean =>
  role !== undefined && !role.character.dormant && !role.character.userBlocked

/** When the role next writes out of the blue; `chance` lies between 0 and 1. */
export const drawProactiveTime = ({ proactive }: Pick<Settings, 'proactive'>, now: number, chance: number): number => {
  const { minH, maxH } = hoursBetweenMessages(proactive)
  const min = Math.max(1, minH)
  const max = Math.max(min, maxH)
  return now + Math.round((min + chance * (max - min)) * HOUR_MS)
}

/** The opening of the short prompts outside the chat. */
export const personaParts = (character: Character, userName: string): string[] => [
  personaOf(character, userName).trim(),
  `你的名字是「${character.name.trim() || '未命名'}」。`,
]

/** For a role that is not the active one: who it is, and the last things it has remembered. */
export const shortPersonaPrompt = (character: Character, userName: string, memories: string[]): string =>
  [
    ...personaParts(character, userName),
    addressRule(userName) || `跟你说话的人叫「${userName}」。`,
    memories.join('\n'),
  ]
    .filter(Boolean)
    .join('\n\n')

export const voiceCallReminder =
  '\n\n注意：此刻是一通正在进行的双向电话，不是文字聊天。你的回复会被实时朗读给用户听，每一句话都直接说出口就好；不要调用 send_voice_message 或任何发送消息、语音条、图片、表情的工具，也不要说“我给你发了条语音/消息”。' +
  '只输出实际说出口的台词，不写动作、神态、括号旁白。'
