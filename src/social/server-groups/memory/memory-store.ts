import type { Preferences } from '#src/platform/phone'
import type { VemoGroupMemoryPlugin } from '#src/platform/plugins/vemo-group-memory'
import { deepClone } from '#src/runtime/basics/clone-rules'
import { listOf, recordOf } from '#src/runtime/basics/value-rules'
import { createQueue } from '#src/runtime/queue'
import type { Runtime } from '#src/runtime/runtime'
import type { PrivateRecallAnnotation } from '../../privacy/privacy-rules'
import type { GroupTurnSettings } from '../replies/turn-rules'
import {
  type GroupMemoryBinding,
  type GroupMemoryScope,
  groupScopeKey,
  isScopeOf,
  newGroupScope,
  normalizeGroupScope,
  type ScopeIdentity,
} from './scope-rules'

export interface GroupMemoryMeta {
  bindings: GroupMemoryBinding[]
  /** By the key of a scope. */
  turnSettings: Record<string, GroupTurnSettings>
  /** By the id of a local role. */
  annotations: Record<string, PrivateRecallAnnotation[]>
  schemaVersion: 1
}

/**
 * Nobody keeps a record to save it later. A change is made at once on a record that was just read, and the work on
 * one key stands in one line: so what the user cleared or deleted cannot be written back by whoever was waiting.
 */
export interface GroupMemoryStore {
  kind(): string
  /** A missing scope is made. */
  loadGroupScope(identity: ScopeIdentity): Promise<GroupMemoryScope>
  /** Saves after the change, unless that throws. */
  changeGroupScope<Answer>(identity: ScopeIdentity, change: (scope: GroupMemoryScope) => Answer): Promise<Answer>
  loadGroupMemoryMeta(): Promise<GroupMemoryMeta>
  changeGroupMemoryMeta(change: (meta: GroupMemoryMeta) => void): Promise<GroupMemoryMeta>
  forgetRole(roleId: string): Promise<void>
}

/** While a stored text is no JSON, whatever needs it fails, and nothing is written over it. */
interface Shelf {
  kind: string
  get(key: string): Promise<unknown>
  set(key: string, record: object): Promise<void>
  remove(key: string): Promise<void>
  keys(): Promise<string[]>
}

const META_KEY = '__meta__'
const PREFERENCES_KEY = 'morvik-agent-group-memory-v1'

const createKeystoreShelf = (plugin: VemoGroupMemoryPlugin): Shelf => ({
  kind: 'keystore-encrypted',
  get: async (key) => JSON.parse((await plugin.get({ key })).value ?? 'null'),
  set: (key, record) => plugin.set({ key, value: JSON.stringify(record) }),
  remove: (key) => plugin.remove({ key }),
  keys: async () => (await plugin.keys()).keys,
})

/** All records in one text. */
const createPreferencesGroupStore = (preferences: Preferences): Shelf => {
  const inLine = createQueue()
  let known: Record<string, unknown> | undefined
  const read = async () => {
    known ??= recordOf(JSON.parse((await preferences.get(PREFERENCES_KEY)) || '{}'))
    return known
  }
  const all = () => inLine('', read)
  const write = (change: (records: Record<string, unknown>) => Record<string, unknown>) =>
    inLine('', async () => {
      const records = change(await read())
      await preferences.set(PREFERENCES_KEY, JSON.stringify(records))
      known = records
    })
  return {
    kind: 'fallback:preferences',
    get: async (key) => deepClone((await all())[key] ?? null),
    set: (key, record) => write((records) => ({ ...records, [key]: deepClone(record) })),
    remove: (key) => write(({ [key]: _, ...others }) => others),
    keys: async () => Object.keys(await all()),
  }
}

export const createGroupMemoryStore = (rt: Runtime): GroupMemoryStore => {
  const inLine = createQueue()
  const { phone } = rt
  const fallback = createPreferencesGroupStore(phone.preferences)
  const shelf = () =>
    phone.hasPlugin('VemoGroupMemory') ? createKeystoreShelf(phone.plugins.VemoGroupMemory) : fallback

  const readScope = async (identity: ScopeIdentity): Promise<GroupMemoryScope> => {
    // Work that was under way when the role was deleted must not make its memory anew.
    rt.roles.requireRole(identity.localProfileId)
    const stored = await shelf().get(groupScopeKey(identity))
    if (isScopeOf(stored, identity)) return normalizeGroupScope(stored, phone.clock.now())
    const scope = newGroupScope(identity, phone.clock.now())
    await shelf().set(groupScopeKey(identity), scope)
    return scope
  }

  const readMeta = async (): Promise<GroupMemoryMeta> => {
    const stored = recordOf(await shelf().get(META_KEY))
    return {
      ...stored,
      bindings: listOf(stored.bindings),
      turnSettings: recordOf(stored.turnSettings) as GroupMemoryMeta['turnSettings'],
      annotations: recordOf(stored.annotations) as GroupMemoryMeta['annotations'],
      schemaVersion: 1,
    }
  }

  const changeGroupMemoryMeta: GroupMemoryStore['changeGroupMemoryMeta'] = (change) =>
    inLine(META_KEY, async () => {
      const meta = await readMeta()
      change(meta)
      await shelf().set(META_KEY, meta)
      return meta
    })

  return {
    kind: () => shelf().kind,

    loadGroupScope: (identity) => inLine(groupScopeKey(identity), () => readScope(identity)),

    changeGroupScope: (identity, change) =>
      inLine(groupScopeKey(identity), async () => {
        const scope = await readScope(identity)
        const answer = change(scope)
        scope.revision += 1
        scope.updatedAt = phone.clock.now()
        await shelf().set(groupScopeKey(identity), scope)
        return answer
      }),

    loadGroupMemoryMeta: () => inLine(META_KEY, readMeta),
    changeGroupMemoryMeta,

    async forgetRole(roleId) {
      const keys = await shelf().keys()
      if (!keys.length) return
      const isOfRole = (key: string) => key.split('|')[2] === roleId
      await changeGroupMemoryMeta((meta) => {
        meta.bindings = meta.bindings.filter(({ localProfileId }) => localProfileId !== roleId)
        meta.turnSettings = Object.fromEntries(Object.entries(meta.turnSettings).filter(([key]) => !isOfRole(key)))
        delete meta.annotations[roleId]
      })
      for (const key of keys.filter(isOfRole)) await inLine(key, () => shelf().remove(key))
    },
  }
}
