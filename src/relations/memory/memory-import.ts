import type { Runtime } from '#src/runtime/runtime'
import { describesMinor } from '../minors/minor-signs-rules'
import type { ImportProgress, MemoryImportResult } from '../types'
import { readExcerpt } from './read-excerpt'
import { CANCELLED, importMemoriesFromText } from './read-file'

export interface MemoryImportOptions {
  signal?: AbortSignal
  /** Android only, where the whole text is read. */
  onProgress?(progress: ImportProgress): void
}

export interface MemoryImport {
  organizeMemoryImport(text: string, options?: MemoryImportOptions): Promise<MemoryImportResult>
}

/** A file may be a character sheet, which says at its beginning who it is about. */
const PERSONA_LENGTH = 5000
const NOTHING_SEXUAL = '\n这些记忆涉及未成年人：与性有关的内容一律不提炼、不保留。'

/** Lets the active role read a text and keep what is worth it. Until all is read nothing is written. */
export const createMemoryImport = (rt: Runtime): MemoryImport => ({
  async organizeMemoryImport(text, { signal, onProgress } = {}) {
    const role = rt.roles.requireRole()
    const { id: roleId } = role
    const provider = { ...role.provider }
    const capacity = rt.memories.roomOf(roleId)
    const isWithMinor = rt.roles.isWithMinor(roleId) || describesMinor(text.slice(0, PERSONA_LENGTH))
    const ask = async (task: string, content: string, sessionKey: string) => {
      const system = isWithMinor ? task + NOTHING_SEXUAL : task
      const options = { roleId, provider, signal, tools: false } as const
      return (await rt.models.askModel(system, [{ role: 'user', content }], sessionKey, options)).text
    }

    const whole = rt.phone.platform === 'android'
    const { items, ...how } = whole
      ? await importMemoriesFromText(text, {
          request: (system, chunk) => ask(system, chunk, `vemo-memory-import:${roleId}`),
          capacity,
          signal,
          onProgress,
        })
      : await readExcerpt(text, {
          request: (system, excerpt, tryName) => ask(system, excerpt, `vemo-memory-import${tryName}`),
          capacity,
        })

    if (signal?.aborted) throw new Error(CANCELLED)
    if (!rt.roles.findRole(roleId)) throw new Error('原角色已删除，未写入记忆')
    const known = new Set(rt.memories.linesOf(roleId).map(({ content }) => content))
    const fresh = items.filter((fact) => !known.has(fact))
    const room = rt.memories.roomOf(roleId)
    if (whole && fresh.length > room) throw new Error('导入期间记忆数量发生变化，空间不足，请清理后重试')
    const added = fresh.slice(0, room)
    await rt.memories.remember(roleId, 'import', added)
    return { ok: true, added: added.length, extracted: items.length, noRoom: fresh.length - added.length, ...how }
  },
})
