import { writtenOn } from '#src/agent/history/message-text-rules'
import { itemLine, type PromptRows, shortLine } from '#src/agent/prompt/prompt-row-rules'
import type { Runtime } from '#src/runtime/runtime'

const PINNED =
  '【被钉起来的重要话】这些是 TA 特意钉成便签的话，可见在 TA 心里有分量。你可以记着，在合适的时候呼应或提起，不必点明它们被钉过。'

export const createChatRows = (rt: Runtime): PromptRows => ({
  pinnedNotes({ role, toolNames }) {
    const notes = [...role.character.pinnedNotes].sort((a, b) => b.pinnedAt - a.pinnedAt).slice(0, 5)
    if (!toolNames || !notes.length || rt.records.settings().tools.read_pinned_notes === 'deny') return ''
    const lines = notes.map(({ role, content, createdAt }) =>
      itemLine(`[${role === 'user' ? '用户说' : '你说'}] ${shortLine(content, 100)}${writtenOn(createdAt)}`),
    )
    return [PINNED, ...lines].join('\n')
  },
})
