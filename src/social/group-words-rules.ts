import type { LocalTool } from '#src/agent/tools/local-tool-rules'
import { namesAnother } from '#src/agent/tools/role-name-rules'
import type { Settings } from '#src/runtime/types'

/** What brings the tools of groups into a turn, and those for breaking with a role. */
export const GROUP_WORDS =
  /(?:^|[^人一成合])群(?![众体岛山演])|拉[上进过]|[喊叫]上|[家他她都也]来.{0,3}聊|一起聊|名册|有哪些角色|group/i
export const BLOCK_WORDS = /拉黑|黑名单|屏蔽|绝交|冷战|和好|好友|[删理回]了?[他她]|把[他她].{0,2}[删加]|block/i

export const PHONE_CHAT_WORDS = /小手机|手机密码|解锁密码|私聊|和.+聊了什么|聊天记录|你们?俩/

/** Who wants a role fetched, told something or shut out names it, whatever the other words are. */
export const aboutRoles =
  (settings: () => Settings, ...words: RegExp[]): LocalTool['inTurn'] =>
  (wanted, _messages, { roleId }) =>
    words.some((one) => one.test(wanted)) || namesAnother(settings(), roleId, wanted)
