import { displayTime, type LocalTool, NO_INPUT } from '#src/agent/tools/local-tool-rules'
import type { Runtime } from '#src/runtime/runtime'

export const createPinnedNotesTool = (rt: Runtime): LocalTool => {
  const notesOf = (roleId: string) => rt.roles.findRole(roleId)?.character.pinnedNotes ?? []
  return {
    name: 'read_pinned_notes',
    title: '翻被钉起来的重要便签',
    description:
      '翻看用户亲手钉起来的全部消息，来自你们所有的对话。这些是 TA 觉得重要、希望被记住的话，不是你自己写的东西。最近几条已经在系统提示里；想找更早的，或者 TA 问你还记不记得某句话时，再来翻。',
    inputSchema: NO_INPUT,
    offered: ({ roleId }) => notesOf(roleId).length > 0,
    async run(_input, { roleId }) {
      const notes = [...notesOf(roleId)].sort((one, other) => other.pinnedAt - one.pinnedAt)
      if (!notes.length) return { ok: true, notes: [], message: '现在还没有被钉起来的便签' }
      return {
        ok: true,
        notes: notes.map(({ role, content, pinnedAt }) => ({
          from: role === 'user' ? '用户' : '你',
          text: content,
          pinnedAt: displayTime(pinnedAt),
        })),
      }
    },
  }
}
