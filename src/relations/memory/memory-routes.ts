import { textOf } from '#src/runtime/basics/value-rules'
import type { Routes } from '#src/runtime/local-router'
import type { Runtime } from '#src/runtime/runtime'
import { memoryText } from './memory-rules'

export const createMemoryRoutes = (rt: Runtime): Routes => ({
  'GET /memory': () => {
    const characterId = rt.roles.activeRoleId()
    return { characterId, content: memoryText(rt.records.db(), characterId) }
  },

  'PUT /memory': async ({ body }) => {
    const characterId = rt.roles.activeRoleId()
    rt.records.db().memoriesByCharacter[characterId] = textOf(body.content)
    await rt.records.persistDb()
    return { ok: true, characterId }
  },
})
