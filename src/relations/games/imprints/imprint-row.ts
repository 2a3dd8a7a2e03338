import { type PromptRow, shortLine } from '#src/agent/prompt/prompt-row-rules'
import type { Runtime } from '#src/runtime/runtime'

const SHARED =
  '这些不是外面的资料，也不是与你无关的游戏记录，是你和用户一起亲身经历的互动。你记得它们，前后一致，不会说没有发生过；不必复述，但可以像真正的回忆一样自然想起。'

/** The cards that the role and the user have faced. */
export const createImprintsRow =
  (rt: Runtime): PromptRow =>
  ({ role, userName }) => {
    const faced = rt.records
      .db()
      .relationshipImprints.filter(({ characterId, status }) => characterId === role.id && status === 'completed')
      .filter(({ answer, prompt }) => answer || prompt)
      .slice(-10)
    if (!faced.length) return ''
    const names = { assistant: role.character.name.trim() || '你', user: userName || '用户' }
    const lines = faced.map(({ actor, prompt, answer }) => {
      const left = shortLine(answer, 180) || '完成了这件事'
      return `- ${names[actor]}亲自面对过「${shortLine(prompt, 120)}」，当时留下：${left}`
    })
    return ['【你们共同经历的关系印记】', SHARED, ...lines].join('\n')
  }
