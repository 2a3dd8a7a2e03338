import type { Runtime } from '#src/runtime/runtime'
import { readList } from '../server/reply-rules'
import {
  exchange,
  type SocialMethod,
  type SocialReply,
  type SocialServerConfig,
  sameConnection,
  socialConnection,
  statusOf,
} from '../server/social-wire'
import type { SocialState } from '../types'
import { noticeFor, SOCIAL_OFFLINE_NOTICE } from './notice-rules'

/** One opening of the friends screen. It has a state of its own, so what comes late can reach no later opening. */
export interface Session {
  readonly state: SocialState
  readonly connection: SocialServerConfig | null
  /** Not ended, and the settings still name its server and token. */
  isCurrent(): boolean
  set(patch: Partial<SocialState>): void
  /** `socialRequest`: a refusal carries `status` and `details`. Fails too when the session is no longer current. */
  request(path: string, method?: SocialMethod, body?: object): Promise<SocialReply>
  /** `notices` word some statuses otherwise. Answers false, as every operation does that failed. */
  showSocialError(error: unknown, notices?: Record<number, string>): false
  /** One timer at a time; it goes with the session. */
  after(ms: number, task: () => unknown): void
  end(): void
}

export const closedState = (): SocialState => ({
  open: false,
  connected: false,
  loading: false,
  busy: false,
  notice: '',
  me: null,
  friends: [],
  incoming: [],
  outgoing: [],
  groups: [],
  characterId: null,
  characterFriends: [],
  thread: null,
  group: null,
  messages: [],
  hasMore: false,
  paging: false,
  modelSync: null,
})

/** A list that is missing must not be taken for an empty one. */
export const requireList = <Entry>(list: unknown, read: (value: unknown) => Entry): Entry[] => {
  if (!Array.isArray(list)) throw new Error('invalid reply')
  return readList(list, read)
}

export const startSession = (rt: Runtime, onChange: (state: SocialState) => void): Session => {
  const connection = socialConnection(rt)
  const state = { ...closedState(), open: true, loading: !!connection, notice: connection ? '' : SOCIAL_OFFLINE_NOTICE }
  const running = new Set<AbortController>()
  let cancelTimer = () => {}

  const isCurrent = () => state.open && sameConnection(connection, socialConnection(rt))
  const set = (patch: Partial<SocialState>) => {
    Object.assign(state, patch)
    if (state.open) onChange(state)
  }

  return {
    state,
    connection,
    isCurrent,
    set,

    async request(path, method = 'GET', body) {
      if (!connection || !isCurrent()) throw new Error('stale')
      const stop = new AbortController()
      running.add(stop)
      const { ok, status, reply } = await exchange(rt, connection, { path, method, body, stop }).finally(() =>
        running.delete(stop),
      )
      if (!isCurrent()) throw new Error('stale')
      if (!ok) throw Object.assign(new Error(`status ${status}`), { status, details: reply })
      if (reply.ok !== true) throw new Error('invalid reply')
      return reply
    },

    showSocialError(error, notices = {}) {
      const notice = notices[statusOf(error)] ?? noticeFor(statusOf(error))
      if (isCurrent()) set({ notice, connected: state.connected && notice !== SOCIAL_OFFLINE_NOTICE })
      return false
    },

    after(ms, task) {
      cancelTimer()
      if (state.open) cancelTimer = rt.phone.clock.after(ms, task)
    },

    end() {
      state.open = false
      cancelTimer()
      for (const stop of running) stop.abort()
    },
  }
}
