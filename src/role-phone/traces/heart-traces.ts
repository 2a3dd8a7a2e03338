import { deepClone } from '#src/runtime/basics/clone-rules'
import { MINUTE_MS } from '#src/runtime/basics/date-rules'
import { saveOrUndo } from '#src/runtime/basics/save-or-undo'
import { logFailure } from '#src/runtime/log-failure'
import { isDormant } from '#src/runtime/role/role-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { HeartTraceMemo, HeartTraceSettings } from '../types'
import {
  MAX_MEMOS,
  MEMOS_CHANGED,
  makeHeartTraceMemo,
  mayWriteMemos,
  normalizeHeartTraceSettings,
} from './heart-trace-rules'

/** The memos that a role writes and never sends. They exist in the phone apps only. */
export interface HeartTraces {
  /** Looks for due memos now, and every minute from now on. */
  start(): void
  /** One role after another; a role's failure ends nothing. */
  runDueHeartTraces(now?: number): Promise<void>
  /** A memo that the role writes of its own accord; the schedule takes no notice of it. */
  writePhoneMemo(roleId: string, input: { title?: unknown; content?: unknown }): Promise<HeartTraceMemo>
  /** The iPhone's backend briefs the model itself, in words for adults. With a minor, the app does the writing. */
  backendMayWrite(roleId: string): boolean
  getHeartTraceSettings(roleId: string): HeartTraceSettings
  /** A memo that is being written meanwhile is dropped. */
  saveHeartTraceSettings(roleId: string, patch: Partial<HeartTraceSettings>): Promise<HeartTraceSettings>
}

export const createHeartTraces = (rt: Runtime): HeartTraces => {
  const heartTracesRunning = new Set<string>()

  const onWeb = () => rt.phone.platform === 'web'
  const backendWritesFor = (roleId: string) =>
    rt.phone.platform === 'ios' && rt.offlinePush.configured() && traces.backendMayWrite(roleId)
  const memosOf = (roleId: string) => rt.roles.findRole(roleId)?.character.phoneMemos ?? []

  const traces: HeartTraces = {
    start() {
      if (onWeb()) return
      rt.phone.clock.after(MINUTE_MS, traces.start)
      void traces.runDueHeartTraces()
    },

    async runDueHeartTraces(now = rt.phone.clock.now()) {
      if (onWeb() || !mayWriteMemos(rt.records.settings()) || rt.phone.page.hidden()) return
      for (const { id } of [...rt.records.settings().profiles]) {
        if (isDormant(rt.roles.findRole(id)) || heartTracesRunning.has(id) || backendWritesFor(id)) continue
        heartTracesRunning.add(id)
        await logFailure('[heart-trace]', async () => (await import('./trace-writer')).writeDueTrace(rt, id, now))
        heartTracesRunning.delete(id)
      }
    },

    async writePhoneMemo(roleId, input) {
      if (!rt.roles.findRole(roleId) || !rt.records.settings().aiPhoneEnabled) throw new Error('小手机未启用')
      const memo = makeHeartTraceMemo(input, rt.newId(), rt.phone.clock.now())
      if (memosOf(roleId).length >= MAX_MEMOS) throw new Error('便签已满500条，请先整理，不会覆盖旧内容')
      rt.roles.patchCharacter(roleId, { phoneMemos: [...memosOf(roleId), memo] })
      // A role that hears of a failure writes the memo again.
      await saveOrUndo(rt.records.persistSettings(), () => {
        rt.roles.patchCharacter(roleId, { phoneMemos: memosOf(roleId).filter(({ id }) => id !== memo.id) })
      })
      rt.phone.events.emit(MEMOS_CHANGED, { owner: roleId })
      return memo
    },

    backendMayWrite: (roleId) => !rt.roles.isWithMinor(roleId),

    getHeartTraceSettings: (roleId) =>
      deepClone(normalizeHeartTraceSettings(rt.roles.findRole(roleId)?.character.heartTraceSettings)),

    async saveHeartTraceSettings(roleId, patch) {
      if (onWeb()) throw new Error('当前设备不可用')
      const { heartTraceState: state, heartTraceRevision = 0 } = rt.roles.requireRole(roleId).character
      const settings = normalizeHeartTraceSettings({ ...traces.getHeartTraceSettings(roleId), ...patch })
      rt.roles.patchCharacter(roleId, {
        heartTraceSettings: settings,
        heartTraceRevision: heartTraceRevision + 1,
        heartTraceState: {
          ...state,
          startedAt: state?.startedAt || rt.phone.clock.now(),
          ...(patch.daily === false && { pendingDaily: null }),
        },
      })
      await rt.records.persistSettings()
      return deepClone(settings)
    },
  }
  return traces
}
