import { toldAmongOthers } from '#src/relations/memory/memory-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { RoleProfile } from '#src/runtime/types'

const MEMORIES = 30

/** Who a role is, where its own life lets it speak outside a chat. */
export type LifePersona = (role: RoleProfile, amongOthers?: boolean) => string

export const createLifePersona =
  (rt: Runtime): LifePersona =>
  (role, amongOthers = false) => {
    const { prompt, assistantRemark, userRemark } = rt.roles.withUserName(role).character
    const name = rt.roles.userNameFor(role)
    const user = name === '你' ? '用户' : name
    const memories = rt.memories.fittingLinesOf(role.id, MEMORIES)
    return [
      prompt.trim(),
      `你的名字是「${rt.roles.profileName(role.id)}」。`,
      assistantRemark && `你私下给「${user}」起的称呼/备注：「${assistantRemark}」。`,
      userRemark && `「${user}」给你起的称呼/备注是「${userRemark}」。`,
      rt.prompts.userContextSection(),
      memories.length > 0 && ['【你的固定记忆】', ...(amongOthers ? toldAmongOthers(memories) : memories)].join('\n'),
    ]
      .filter(Boolean)
      .join('\n\n')
  }
