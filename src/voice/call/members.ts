import type { Runtime } from '#src/runtime/runtime'
import type { TalkPage } from './shared'
import type { Talk } from './talk'

export const createCallMembers = (rt: Runtime) => ({
  /** The page makes its one talk when the first call comes. */
  createTalk: async (page: TalkPage) => (await import('./talk')).createTalk(rt, page),
  bindNativeCalls: async (loadTalk: () => Promise<Talk>) =>
    (await import('./native-calls')).bindNativeCalls(rt, loadTalk),
})
