import { withUserNamed } from '#src/relations/link-name-rules'
import { toldUserName } from '#src/runtime/role/user-name-rules'
import type { Runtime } from '#src/runtime/runtime'
import { CACHE_BREAK, stripCacheBreak } from '../history/wire-message-rules'
import { PROMPT_ORDER, type PromptContext, type PromptRow } from './prompt-row-rules'
import { userContextText } from './user-context-rules'

export interface PromptOptions {
  /** The names of the tools that the call offers. Left out for a call without tools, whose prompt says less. */
  toolNames?: string[]
  /** The reply may end in the hidden desire tag. */
  desireTag?: boolean
  /** The reply goes into the user's own chat with the role. */
  ownChat?: boolean
  /** The talk may be about a child. */
  ofChild?: boolean
  /** What its memory may take; when missing, as much as its model has room for at most. */
  memoryTokens?: number
  /** The messages whose place the reply takes. */
  replacedIds?: ReadonlySet<string>
}

export interface Prompts {
  /** The stable, the semi-stable and the live section, joined by the cache-break marker. */
  buildChatPrompt(roleId: string, localDate: string, options?: PromptOptions): string
  /**
   * Who the user is, and how everybody is related; for prompts outside the chat too. When other people read the
   * answer, it takes the name by which they know the user.
   */
  userContextSection(userName?: string): string
}

/** One feature's broken record must not silence the role. */
const textOf = (name: string, row: PromptRow | undefined, context: PromptContext): string => {
  try {
    return stripCacheBreak(row?.(context) ?? '').trim()
  } catch (error) {
    console.warn(`[prompt] ${name}`, error)
    return ''
  }
}

export const createPrompts = (rt: Runtime): Prompts => ({
  buildChatPrompt(roleId, localDate, options = {}) {
    const { toolNames, desireTag = false, ownChat = false, ofChild = false, memoryTokens, replacedIds } = options
    const role = rt.roles.requireRole(roleId)
    const userName = toldUserName(role.character.userName)
    const asked = { toolNames, desireTag, ownChat, ofChild, memoryTokens, replacedIds }
    const context: PromptContext = { role, userName, localDate, ...asked }
    const rows = rt.joins.promptRows
    const sections = Object.values(PROMPT_ORDER).map((names) =>
      names
        .map((row) => textOf(row, rows[row], context))
        .filter(Boolean)
        .join('\n\n'),
    )
    return sections.filter(Boolean).join(CACHE_BREAK)
  },

  userContextSection(userName = '') {
    const { relationships, ...settings } = rt.records.settings()
    const { name } = settings.userProfile
    const user = userName || toldUserName(name) || '用户'
    // Who tells no name stands there as "你", which a role takes for itself; many write "我".
    const links = [name, '你', '我'].reduce((named, from) => withUserNamed(named, from, user), relationships)
    return userContextText({ ...settings, relationships: links })
  },
})
