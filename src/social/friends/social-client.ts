import { randomUuid } from '#src/runtime/basics/uuid-rules'
import { recordOf, shortText, textOf } from '#src/runtime/basics/value-rules'
import { heedOwnWords } from '#src/runtime/role/own-words'
import type { Runtime } from '#src/runtime/runtime'
import {
  isServerAvatar,
  MAX_MESSAGE_CHARS,
  readFriend,
  readFriendRequest,
  readGroupName,
  readMessage,
} from '../server/reply-rules'
import { fitServerAvatar, sendServerCharacter } from '../server/server-character'
import {
  createRequestIds,
  type SocialMethod,
  type SocialReply,
  type SocialServerConfig,
  sameConnection,
  socialPath,
} from '../server/social-wire'
import type { FriendRequest, ServerFriend, ServerMessage, SocialState, SocialThread } from '../types'
import { keepFresh } from './keep-fresh'
import { createModelSync, type ModelSyncOptions } from './model-sync'
import { closedState, type Session, startSession } from './session'
import { createThreads, type Threads, threadPath } from './threads'

export interface SocialClientOptions extends ModelSyncOptions {
  onChange(state: SocialState): void
  /** Every page of a group that was fetched, and every message sent to one. */
  onGroupMessages(groupId: string, messages: ServerMessage[]): void
}

interface Opening {
  session: Session
  state: SocialState
  threads: Threads
  fresh: ReturnType<typeof keepFresh>
  syncModel(): Promise<boolean>
}

interface Change {
  path: string
  method?: SocialMethod
  body?: object
  before?(): unknown
  onOk?(reply: SocialReply): void
  notices?: Record<number, string>
}

const HANDLE_FORMAT = '公开 ID 需要 3-24 位，只能用字母、数字或下划线'

/** One change at a time: the screen is busy meanwhile. */
const alone = async ({ session, state }: Opening, work: () => Promise<unknown>, notices?: Change['notices']) => {
  if (state.busy) return false
  session.set({ busy: true, notice: '' })
  try {
    await work()
    return true
  } catch (error) {
    return session.showSocialError(error, notices)
  } finally {
    session.set({ busy: false })
  }
}

/** What stands behind the friends screen. Its operations never throw: they answer whether they succeeded. */
export const createSocialClient = (rt: Runtime, options: SocialClientOptions) => {
  /** They outlive an opening: a message whose answer was lost may be sent again after the app was away. */
  const requestIds = createRequestIds(rt)
  let idsOf: SocialServerConfig | null = null
  let opening: Opening | undefined

  const open = async (): Promise<boolean> => {
    opening?.session.end()
    const session = startSession(rt, options.onChange)
    if (!sameConnection(session.connection, idsOf)) requestIds.clear()
    idsOf = session.connection
    const syncModel = createModelSync(rt, session, options)
    const threads = createThreads(session, {
      onMessages(thread, messages) {
        // One whose answer was lost has arrived all the same, and the same words later are a new message.
        for (const { id, from, characterId, body } of messages) {
          const isOwn = !characterId && from.userId === session.state.me?.userId
          const isNew = !session.state.messages.some((shown) => shown.id === id)
          if (isOwn && isNew) requestIds.forget([threadPath(thread), 'POST', { body }])
        }
        if (thread.kind === 'group') options.onGroupMessages(thread.id, messages)
      },
      onOwnRoleInGroup: syncModel,
    })
    const fresh = keepFresh(session, threads, open)
    opening = { session, state: session.state, threads, fresh, syncModel }
    options.onChange(session.state)
    return session.connection !== null && fresh.start()
  }

  /** After a change of server or token nothing is done; the client opens anew instead. */
  const withServer = async (work: (opening: Opening) => Promise<boolean> | false): Promise<boolean> => {
    if (!opening) return false
    if (opening.session.connection && opening.session.isCurrent()) return work(opening)
    await open()
    return false
  }

  const socialMutate = (now: Opening, { path, method = 'POST', body = {}, before, onOk, notices }: Change) =>
    alone(
      now,
      async () => {
        await before?.()
        const reply = await requestIds.send([path, method, body], (sent) => now.session.request(path, method, sent))
        onOk?.(reply)
        now.session.set({ connected: true })
        await now.fresh.refreshAnew()
      },
      notices,
    )

  const putCharacter = ({ session }: Opening, roleId: string) =>
    sendServerCharacter(rt, roleId, (card) =>
      session.request(socialPath`/v1/characters/${roleId}`, 'PUT', { ...card, requestId: randomUuid(rt.phone) }),
    )

  const selectThread = (thread: SocialThread) => withServer(({ threads }) => threads.select(thread))

  return {
    get state(): SocialState {
      return opening?.state ?? closedState()
    },
    open,
    close() {
      opening?.session.end()
      opening = undefined
      options.onChange(closedState())
    },
    refresh: async () => {
      if (!opening) return false
      return opening.session.connection && opening.session.isCurrent() ? opening.fresh.refresh() : open()
    },

    selectThread,
    back: () => opening?.threads.leave(),
    loadOlder: () => withServer(({ threads }) => threads.loadOlder()),
    /** Of the open thread; undefined until its first page has come. */
    newestSeq: () => opening?.threads.newestSeq(),

    /** `onSent` runs as soon as the server has answered. */
    send: (text: string, onSent?: () => void) =>
      withServer((now) => {
        const { thread } = now.state
        const body = text.trim()
        if (!body || body.length > MAX_MESSAGE_CHARS || !thread || thread.kind === 'character') return false
        return socialMutate(now, {
          path: threadPath(thread),
          body: { body },
          // Roles read it there.
          before: () => thread.kind === 'group' && heedOwnWords(rt, body),
          onOk: (reply) => {
            const message = readMessage(reply.message)
            onSent?.()
            if (message.id) now.threads.take(thread, [message])
          },
        })
      }),

    /** By public id or invite code. */
    addFriend: (value: string) =>
      withServer(async (now) => {
        const wanted = value.trim()
        const path = '/v1/social/friends/requests'
        if (!wanted) return false
        if (wanted.startsWith('vm_inv_')) return socialMutate(now, { path, body: { inviteCode: wanted } })
        let to = ''
        await alone(now, async () => {
          to = readFriend((await now.session.request(socialPath`/v1/social/lookup?handle=${wanted}`)).user).userId
        })
        return to !== '' && socialMutate(now, { path, body: { to } })
      }),

    decide: (requestId: string, action: 'accept' | 'reject' | 'cancel') =>
      withServer((now) =>
        socialMutate(now, {
          path: socialPath`/v1/social/friends/requests/${requestId}/${action}`,
          onOk: (reply) => {
            const decided = readFriendRequest(reply.request)
            const renew = (list: FriendRequest[]) => list.map((one) => (one.id === decided.id ? decided : one))
            now.session.set({ incoming: renew(now.state.incoming), outgoing: renew(now.state.outgoing) })
          },
        }),
      ),

    createGroup: (name: string) =>
      withServer((now) =>
        socialMutate(now, {
          path: '/v1/social/groups',
          body: { name: name.trim() },
          onOk: (reply) => {
            const group = readGroupName(reply.group)
            if (group.id) now.session.set({ groups: [group, ...now.state.groups.filter(({ id }) => id !== group.id)] })
          },
        }),
      ),

    inviteFriend: (groupId: string, to: string) =>
      withServer((now) => socialMutate(now, { path: socialPath`/v1/social/groups/${groupId}/invites`, body: { to } })),

    bringCharacter: (groupId: string, roleId: string) =>
      withServer((now) =>
        socialMutate(now, {
          path: socialPath`/v1/social/groups/${groupId}/characters/${roleId}`,
          method: 'PUT',
          before: async () => {
            await now.syncModel()
            await putCharacter(now, roleId)
          },
        }),
      ),

    syncModelConfig: () => withServer(({ syncModel }) => syncModel()),

    selectCharacter: (roleId: string) =>
      withServer((now) =>
        alone(now, async () => {
          now.threads.leave()
          now.session.set({ characterId: roleId, characterFriends: [] })
          await putCharacter(now, roleId)
          await now.fresh.loadCharacterFriends()
        }),
      ),

    addCharacterFriend: (peerUserId: string, peerCharacterId: string) =>
      withServer((now) => {
        const { characterId } = now.state
        if (!characterId) return false
        const path = socialPath`/v1/social/characters/${characterId}/friends/${peerUserId}/${peerCharacterId}`
        return socialMutate(now, { path, method: 'PUT' })
      }),

    watchCharacter: async (peerUserId: string, peerCharacterId: string, name: string) => {
      const characterId = opening?.state.characterId
      if (!characterId) return false
      const id = JSON.stringify([characterId, peerUserId, peerCharacterId])
      return selectThread({ kind: 'character', id, name, characterId, peerUserId, peerCharacterId })
    },

    setHandle: (value: string) =>
      withServer((now) => {
        const { session, state } = now
        const handle = value.trim()
        if (!/^\w{3,24}$/.test(handle)) {
          session.set({ notice: HANDLE_FORMAT })
          return false
        }
        return socialMutate(now, {
          path: '/v1/social/handle',
          body: { handle },
          notices: { 409: '这个 ID 已被占用，换一个试试', 422: HANDLE_FORMAT },
          onOk: (reply) => session.set({ me: state.me && { ...state.me, handle: textOf(reply.handle) || handle } }),
        })
      }),

    saveServerProfile: (profile: { avatar: string; displayName: string }) =>
      withServer((now) =>
        alone(
          now,
          async () => {
            const { session, state } = now
            const small = await fitServerAvatar(rt, profile.avatar)
            const sent = {
              avatar: isServerAvatar(small) ? small : null,
              displayName: shortText(profile.displayName, 40),
            }
            const reply = await session.request('/v1/social/profile', 'PUT', {
              ...sent,
              requestId: randomUuid(rt.phone),
            })
            await now.fresh.idle()
            const { displayName, avatar } = readFriend({ ...sent, ...recordOf(reply.profile) })
            const renew = <One extends ServerFriend>(one: One) =>
              one.userId === state.me?.userId ? { ...one, displayName, avatar } : one
            session.set({
              me: state.me && renew(state.me),
              messages: state.messages.map((message) => ({ ...message, from: renew(message.from) })),
              group: state.group && { ...state.group, members: state.group.members.map(renew) },
            })
          },
          { 404: '头像将在服务器更新后同步给好友' },
        ),
      ),
  }
}
