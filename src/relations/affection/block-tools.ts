import { findNamed, inputSchema, type LocalTool, type ToolInput } from '#src/agent/tools/local-tool-rules'
import type { ToolContext } from '#src/agent/types'
import { textOf } from '#src/runtime/basics/value-rules'
import type { Runtime } from '#src/runtime/runtime'
import { aboutRoles, BLOCK_WORDS } from '#src/social/group-words-rules'

/** The tools with which a role ignores another one, or no longer does. */
export const createBlockTools = (rt: Runtime): LocalTool[] => {
  const others = (roleId: string) => rt.records.settings().profiles.filter(({ id }) => id !== roleId)

  const setBlocked = async (input: ToolInput, { roleId }: ToolContext, blocked: boolean) => {
    const name = textOf(input.characterName).trim()
    if (!name) throw new Error('要拉黑/取消拉黑谁？给我名字')
    const target = findNamed(others(roleId), ({ character }) => character.name, name)
    if (!target) throw new Error(`名册里没找到「${name}」`)
    const characterName = rt.roles.profileName(target.id)
    const before = rt.roles.requireActingRole(roleId).character.blockedIds
    const blockedIds = blocked ? [...new Set([...before, target.id])] : before.filter((id) => id !== target.id)
    rt.roles.patchCharacter(roleId, { blockedIds })
    await rt.records.persistSettings()
    await rt.memories.remember(roleId, 'assistant', [
      blocked ? `我拉黑了「${characterName}」，不想再理TA了。` : `我解除了对「${characterName}」的拉黑。`,
    ])
    return { ok: true, characterName, blocked }
  }

  const shared = {
    ability:
      '名册里的哪个角色惹你不高兴了，你可以用 block_character 拉黑 TA，之后在群聊和朋友圈评论里都不再理会。这是你自己的决定，不需要用户批准；想通了，再用 unblock_character 解除。',
    inputSchema: inputSchema({ characterName: { type: 'string', description: '对方的名字' } }, ['characterName']),
    offered: ({ roleId }: ToolContext) => others(roleId).length > 0,
    inTurn: aboutRoles(() => rt.records.settings(), BLOCK_WORDS),
  }
  return [
    {
      ...shared,
      name: 'block_character',
      title: '拉黑/屏蔽某个角色',
      description:
        '不想再和名册里的某个角色有任何来往，就拉黑 TA：从此在群聊和朋友圈评论里，你当 TA 不存在，不回应 TA。这是你自己的感受和决定，不需要用户批准；被冒犯、闹翻了、单纯不喜欢，符合你的性格就够了。这不会删除谁，也不会把谁移出群聊。',
      run: (input, context) => setBlocked(input, context, true),
    },
    {
      ...shared,
      name: 'unblock_character',
      title: '取消拉黑',
      description: '解除之前的拉黑，恢复正常来往。想通了、和好了、改主意了，都可以自己决定。',
      run: (input, context) => setBlocked(input, context, false),
    },
  ]
}
