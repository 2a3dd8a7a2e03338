import { textOf } from '#src/runtime/basics/value-rules'
import { createSharedRun } from '#src/runtime/queue'
import { readCharacterFriend, readFriend, readFriendRequest, readGroupName, readUser } from '../server/reply-rules'
import { socialPath } from '../server/social-wire'
import { SOCIAL_OFFLINE_NOTICE } from './notice-rules'
import { requireList, type Session } from './session'
import type { Threads } from './threads'

const FIRST_BACK_OFF_MS = 15_000
const LAST_BACK_OFF_MS = 60_000
const EVENTS_PAGE = 100

/** Fetches what the screen shows, and again whenever the server says that something has happened. */
export const keepFresh = (session: Session, threads: Threads, reopen: () => unknown) => {
  const { state, request } = session
  let cursor = '0'
  let backOff = FIRST_BACK_OFF_MS

  const loadCharacterFriends = async () => {
    const { characterId } = state
    if (!characterId) return
    const { friends } = await request(socialPath`/v1/social/characters/${characterId}/friends`)
    if (state.characterId === characterId) session.set({ characterFriends: requireList(friends, readCharacterFriend) })
  }

  const fetchAll = async () => {
    const [me, { friends }, incoming, outgoing, { groups }] = await Promise.all([
      request('/v1/social/me'),
      request('/v1/social/friends'),
      request('/v1/social/friends/requests?box=incoming'),
      request('/v1/social/friends/requests?box=outgoing'),
      request('/v1/social/groups'),
    ])
    session.set({
      me: readUser(me),
      friends: requireList(friends, readFriend),
      incoming: requireList(incoming.requests, readFriendRequest),
      outgoing: requireList(outgoing.requests, readFriendRequest),
      groups: requireList(groups, readGroupName),
      connected: true,
    })
    await loadCharacterFriends()
    await threads.refresh()
    session.set({ notice: state.notice === SOCIAL_OFFLINE_NOTICE ? '' : state.notice })
    return session.isCurrent()
  }

  const { run: refresh, underWay } = createSharedRun(() => fetchAll().catch((error) => session.showSocialError(error)))

  /** A refresh that is already under way may have been answered before what has just happened. */
  const refreshAnew = async () => {
    await underWay()
    return refresh()
  }

  const pollLater = () => {
    session.after(backOff, pollSocialEvents)
    backOff = Math.min(2 * backOff, LAST_BACK_OFF_MS)
  }

  const pollSocialEvents = async (): Promise<unknown> => {
    if (!session.isCurrent()) return reopen()
    if (!state.connected && !(await refresh())) return pollLater()
    try {
      const { events, nextCursor } = await request(
        socialPath`/v1/events?cursor=${cursor}&timeout=20&limit=${EVENTS_PAGE}`,
      )
      if (!Array.isArray(events) || !/^\d{1,19}$/.test(textOf(nextCursor))) throw new Error('invalid reply')
      // The first polls go through months of old events; what they tell of has just been fetched.
      if (events.length >= EVENTS_PAGE && textOf(nextCursor) !== cursor) {
        cursor = textOf(nextCursor)
        return session.after(0, pollSocialEvents)
      }
      if (!(await refreshAnew())) return session.after(backOff, pollSocialEvents)
      cursor = textOf(nextCursor)
      backOff = FIRST_BACK_OFF_MS
      return session.after(1000, pollSocialEvents)
    } catch (error) {
      session.showSocialError(error)
      return pollLater()
    }
  }

  return {
    refresh,
    refreshAnew,
    loadCharacterFriends,
    idle: async () => void (await underWay()),
    async start() {
      const fresh = await refresh()
      if (!state.thread) session.set({ loading: false })
      session.after(fresh ? 0 : backOff, pollSocialEvents)
      return fresh
    },
  }
}
