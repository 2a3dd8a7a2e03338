/*
 * Serves a person's own profile, their friends and friend requests, direct messages, the stream of
 * events and the model settings. The handlers check who is asking and whether the step is allowed,
 * then change the person directly or call the world, whose tell adds to each concerned person's
 * event list. The events route reads that list by position and, when nothing is new, waits for the
 * world's told signal.
 */
import { refusal } from '../routes'
import { avatarField, invalid, messageBody, messagePage, numberIn, type SocialRoutes, textField } from './conventions'
import { type FriendRequest, forbidden, messageView, notFound, type Person, personView, type World } from './world'

const requestView = ({ id, status, from, to }: FriendRequest) => ({
  id,
  status,
  from: personView(from),
  to: personView(to),
})

export const createPeopleRoutes = (world: World): SocialRoutes => {
  const find = (test: (person: Person) => boolean) => [...world.people.values()].find(test)
  // Handles are compared without regard to case, both for lookup and for whether one is taken.
  const byHandle = (handle: string) => find((person) => person.handle.toLowerCase() === handle.toLowerCase())
  // friendOf runs first, so a talk is neither opened nor read unless the two are friends now.
  const talkWith = (me: Person, userId: unknown) => world.talk({ person: me }, { person: world.friendOf(me, userId) })

  // Builds the accept, reject and cancel routes; side names the party who may take that step. An
  // outsider gets 404 as if the request did not exist, the wrong party gets 403, and a request
  // already settled gets 409.
  const decision =
    (side: 'from' | 'to', status: FriendRequest['status']): SocialRoutes[string] =>
    ({ me, ids }) => {
      const request = world.requests.find(({ id, from, to }) => id === ids[0] && (from === me || to === me))
      if (!request) throw notFound('申请')
      if (request[side] !== me) throw forbidden('这要由对方决定')
      if (request.status !== 'pending') throw refusal(409, 'DECIDED', '申请已经处理过了')
      world.decide(request, status)
      return { request: requestView(request) }
    }

  // Resolves on whichever comes first: an event for this person, the timeout, or the caller going
  // away. It carries no value, so the route reads the event list again afterwards.
  const nextEvent = (me: Person, seconds: number, gone: AbortSignal) =>
    new Promise<void>((resolve) => {
      // Removes the listener as well as the timer, else each finished wait would leave one behind
      // on the shared emitter. Running twice does no harm, as a promise settles once.
      const end = () => {
        clearTimeout(timer)
        world.happenings.off('told', heard)
        resolve()
      }
      const heard = (person: Person) => person === me && end()
      const timer = setTimeout(end, seconds * 1000)
      world.happenings.on('told', heard)
      gone.addEventListener('abort', end)
    })

  return {
    'GET /v1/social/me': ({ me }) => ({ ...personView(me), inviteCode: me.inviteCode }),

    'PUT /v1/social/profile': ({ me, body }) => {
      // Both values are computed before the assignment, so if either check throws, the profile
      // stays as it was.
      Object.assign(me, { displayName: textField(body.displayName, 40, 0), avatar: avatarField(body.avatar) })
      world.tell(me.friends, 'profile.changed')
      return { profile: personView(me) }
    },

    'POST /v1/social/handle': ({ me, body }) => {
      if (!/^\w{3,24}$/.test(textField(body.handle, 24))) throw invalid('ID 格式不对')
      // A free handle falls back to me and passes, and so does the caller's own: changing Anna to
      // anna is allowed.
      if ((byHandle(body.handle) ?? me) !== me) throw refusal(409, 'HANDLE_TAKEN', 'ID 已被占用')
      me.handle = body.handle
      world.tell(me.friends, 'profile.changed')
      return { handle: me.handle }
    },

    'GET /v1/social/lookup': ({ query }) => {
      const person = byHandle(query.get('handle') ?? '')
      if (!person) throw notFound('用户')
      return { user: personView(person) }
    },

    'GET /v1/social/friends': ({ me }) => ({ friends: [...me.friends].map(personView) }),

    'GET /v1/social/friends/requests': ({ me, query }) => {
      const box = query.get('box')
      if (box !== 'incoming' && box !== 'outgoing') throw invalid('box 不对')
      const side = box === 'incoming' ? 'to' : 'from'
      return { requests: world.requests.filter((request) => request[side] === me).map(requestView) }
    },

    'POST /v1/social/friends/requests': ({ me, body }) => {
      // Either the user id or the invite code is enough to find the person.
      const other = find(({ userId, inviteCode }) => userId === body.to || inviteCode === body.inviteCode)
      if (!other) throw notFound('用户')
      if (other === me) throw invalid('不能加自己')
      const pending = (from: Person, to: Person) =>
        world.requests.find((one) => one.status === 'pending' && one.from === from && one.to === to)
      if (me.friends.has(other) || pending(me, other)) throw refusal(409, 'ASKED', '已经是好友，或已经申请过了')
      // Two who ask each other agree.
      const theirs = pending(other, me)
      if (theirs) world.decide(theirs, 'accepted')
      // When the other side had already asked, decide has changed that same object, so the answer
      // shows their request as accepted and no second one is made.
      return { request: requestView(theirs ?? world.ask(me, other)) }
    },
    'POST /v1/social/friends/requests/:id/accept': decision('to', 'accepted'),
    'POST /v1/social/friends/requests/:id/reject': decision('to', 'rejected'),
    'POST /v1/social/friends/requests/:id/cancel': decision('from', 'cancelled'),

    'GET /v1/social/dm/:id': ({ me, ids, query }) => messagePage(talkWith(me, ids[0]).messages, query),
    'POST /v1/social/dm/:id': ({ me, ids, body }) => ({
      message: messageView(world.sayInTalk(talkWith(me, ids[0]), { person: me }, messageBody(body.body))),
    }),

    'GET /v1/events': async ({ me, query, gone }) => {
      // A position past the end, such as one kept from before a restart, is pulled back to the
      // end: 50 with 3 events becomes 3.
      const cursor = Math.min(numberIn(query, 'cursor') ?? 0, me.events.length)
      // Waits only when there is nothing to hand over, for at most 20 seconds and by default not
      // at all.
      if (cursor === me.events.length) await nextEvent(me, Math.min(numberIn(query, 'timeout') ?? 0, 20), gone)
      const events = me.events.slice(cursor, cursor + (numberIn(query, 'limit') ?? 100))
      // From cursor 1 with 3 events, two are returned and the next cursor is "3". After a wait
      // without news the list is empty and the cursor is unchanged.
      return { events, nextCursor: String(cursor + events.length) }
    },

    'PUT /v1/model-config': ({ me, body }) => {
      const { provider, baseUrl, model, apiKey } = body.config ?? {}
      if (provider !== 'openai_compatible') throw invalid('只支持 OpenAI 兼容接口')
      for (const field of [baseUrl, model, apiKey]) textField(field, 1000)
      // No settings yet counts as revision 0, so the first save must expect 0 and yields 1. A
      // second device still expecting 0 is then refused and told the current revision, instead of
      // overwriting the first.
      const currentRevision = me.model?.revision ?? 0
      if (body.expectedRevision !== currentRevision) throw refusal(409, 'CONFLICT', '配置已更新', { currentRevision })
      me.model = { revision: currentRevision + 1, config: body.config }
      return { revision: me.model.revision }
    },
  }
}
