import { displayNameOf, readGroup, readMessage } from '../server/reply-rules'
import { compareSeq, mergeBySeq } from '../server/seq-rules'
import { socialPath, statusOf } from '../server/social-wire'
import type { ServerMessage, SocialThread } from '../types'
import { requireList, type Session } from './session'

/** The one conversation that is open. What arrives for a thread that was left is dropped. */
export interface Threads {
  select(thread: SocialThread): Promise<boolean>
  leave(): void
  /** Fails as the request did; a thread that the user may no longer read is left. */
  refresh(): Promise<void>
  loadOlder(): Promise<boolean>
  take(thread: SocialThread, messages: ServerMessage[]): void
  /** Undefined until the thread's first page has come. */
  newestSeq(): string | undefined
}

export const threadPath = (thread: SocialThread): string => {
  if (thread.kind === 'character') {
    return socialPath`/v1/social/characters/${thread.characterId}/dm/${thread.peerUserId}/${thread.peerCharacterId}`
  }
  return thread.kind === 'dm'
    ? socialPath`/v1/social/dm/${thread.id}`
    : socialPath`/v1/social/groups/${thread.id}/messages`
}

const NO_THREAD = { thread: null, group: null, messages: [], hasMore: false, paging: false, loading: false, notice: '' }

interface ThreadListeners {
  /** Before they are shown. */
  onMessages(thread: SocialThread, messages: ServerMessage[]): void
  /** A group was opened in which one of the user's roles sits. */
  onOwnRoleInGroup(): void
}

export const createThreads = (session: Session, listeners: ThreadListeners): Threads => {
  const { state } = session
  /** Up to here nothing is missing. The newest message held can't tell: it may be one just sent, beyond a gap. */
  let loadedThrough: string | undefined

  const isOpen = (thread: SocialThread) => state.thread === thread
  const friendName = ({ id, name }: SocialThread) =>
    displayNameOf(
      state.friends.find(({ userId }) => userId === id),
      name || '好友',
    )

  const take: Threads['take'] = (thread, messages) => {
    if (!isOpen(thread)) return
    listeners.onMessages(thread, messages)
    session.set({ messages: mergeBySeq(state.messages, messages) })
  }

  const fetchPage = async (thread: SocialThread, before?: string) => {
    const reply = await session.request(`${threadPath(thread)}?limit=50${before ? socialPath`&before=${before}` : ''}`)
    return { messages: mergeBySeq([], requireList(reply.messages, readMessage)), hasMore: reply.hasMore === true }
  }

  const loadGroup = async (thread: SocialThread) => {
    if (thread.kind !== 'group') return
    const { group } = await session.request(socialPath`/v1/social/groups/${thread.id}`)
    if (isOpen(thread)) session.set({ group: readGroup(group) })
  }

  const loadNewer = async (thread: SocialThread): Promise<void> => {
    if (!isOpen(thread)) return
    const known = loadedThrough
    let page = await fetchPage(thread)
    let fetched = page.messages
    while (known && page.hasMore && page.messages[0] && compareSeq(page.messages[0].seq, known) > 0) {
      const cursor = page.messages[0].seq
      page = await fetchPage(thread, cursor)
      if (page.messages[0] && compareSeq(page.messages[0].seq, cursor) >= 0) throw new Error('invalid cursor')
      fetched = [...page.messages, ...fetched]
    }
    if (!isOpen(thread)) return
    // Two first pages were under way at once, and there may be a gap between them.
    if (!known && loadedThrough) return loadNewer(thread)
    if (!known) state.hasMore = page.hasMore
    const newest = fetched[fetched.length - 1]?.seq || '0'
    if (compareSeq(newest, loadedThrough) >= 0) loadedThrough = newest
    take(thread, fetched)
  }

  const leave = () => session.set(NO_THREAD)

  return {
    leave,
    take,
    newestSeq: () => loadedThrough && (state.messages[state.messages.length - 1]?.seq ?? loadedThrough),

    async select(wanted) {
      const thread = { ...wanted, name: wanted.kind === 'dm' ? friendName(wanted) : wanted.name }
      loadedThrough = undefined
      session.set({ ...NO_THREAD, thread, loading: true })
      try {
        await loadGroup(thread)
        if (state.group?.characters.some(({ userId }) => userId === state.me?.userId)) listeners.onOwnRoleInGroup()
        await loadNewer(thread)
        return isOpen(thread)
      } catch (error) {
        return isOpen(thread) && session.showSocialError(error)
      } finally {
        if (isOpen(thread)) session.set({ loading: false })
      }
    },

    async refresh() {
      const { thread } = state
      if (!thread) return
      if (thread.kind === 'dm') thread.name = friendName(thread)
      try {
        await loadGroup(thread)
        await loadNewer(thread)
      } catch (error) {
        if (!isOpen(thread)) return
        if ([403, 404].includes(statusOf(error))) leave()
        throw error
      }
    },

    async loadOlder() {
      const { thread } = state
      if (!thread || !state.hasMore || state.paging) return false
      session.set({ paging: true })
      try {
        const { messages, hasMore } = await fetchPage(thread, state.messages[0]?.seq)
        if (isOpen(thread)) state.hasMore = hasMore
        take(thread, messages)
        return isOpen(thread)
      } catch (error) {
        return isOpen(thread) && session.showSocialError(error)
      } finally {
        if (isOpen(thread)) session.set({ paging: false })
      }
    },
  }
}
