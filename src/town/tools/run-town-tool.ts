import { displaySpan, displayTime, type ToolInput } from '#src/agent/tools/local-tool-rules'
import type { ChatMessage, ToolContext } from '#src/agent/types'
import { shortText, textOf } from '#src/runtime/basics/value-rules'
import type { Runtime } from '#src/runtime/runtime'
import { addInvitation, isOpenInvitation, scheduleTravel } from '../invitation-rules'
import { keepsFromUser, lifeEntriesFor } from '../places/life-entry-rules'
import { applyLifePlan } from '../places/life-placement-rules'
import { addCustomPlace, findCityPlace, homeIdOf, residenceOf, USER_HOME } from '../places/place-rules'
import { addCityMemory, recordVisit } from '../places/visit-rules'
import { characterCityView, datesOf } from '../state-rules'
import type { TownChanges } from '../town-changes'
import type { CityCard, CityPlace, CityState, LifePlan, TravelPlan } from '../types'

const MOST_LIFE_PLANS = 200

/** Models misread milliseconds, and would promise to come at once. */
const withTime = <Row extends object>(rows: readonly Row[], timeOf: (row: Row) => string) =>
  rows.map((row) => ({ time: timeOf(row), ...row }))

const travelText = ({ departAt, arriveAt }: Partial<TravelPlan>): string =>
  departAt && arriveAt ? `${displayTime(departAt)} 动身，${displayTime(arriveAt)} 到` : ''

/** The place as the role names it to the user. */
const spokenName = (state: CityState, roleId: string, { id, name }: CityPlace): string =>
  id === USER_HOME && homeIdOf(state, roleId) !== USER_HOME ? `${residenceOf(state, 'user').name} · 你的家` : name

interface Call {
  rt: Runtime
  changes: TownChanges
  input: ToolInput
  roleId: string
  conversationId: string
  now: number
  /** The chat as it will be with the reply. */
  chat(): ChatMessage[]
  /** The user's last message of it: what a role does in answer to it, it does once. */
  turn: string
  /** A message of the role with that card, unless one like it is there. */
  card(content: string, cityCard: CityCard, isSame: (card: CityCard) => boolean): ChatMessage[]
}

type Tool = (call: Call) => Promise<unknown>

const requestTracking: Tool = async ({ rt, changes, input, roleId, now, card }) => {
  const isPartner = () => rt.town.isPartner(roleId)
  if (isPartner() && rt.town.state().partner.tracking) {
    return { ok: true, message: '用户已经授权；只能查看本次授权之后的虚拟打卡' }
  }
  const isOwn = ({ actorId, status }: { actorId: string; status: string }) => actorId === roleId && status === 'pending'
  const request = { id: rt.newId(), actorId: roleId, note: shortText(input.note, 400), createdAt: now }
  await changes.mutate(
    (state) => {
      if (!isPartner()) throw new Error('只有用户明确设置的正宫可以申请')
      if (state.trackingRequests.some(isOwn)) return state
      return { ...state, trackingRequests: [...state.trackingRequests, { ...request, status: 'pending' }] }
    },
    {
      beside({ trackingRequests }) {
        const { id, note } = trackingRequests.find(isOwn)!
        return { messages: card(note, { trackingRequestId: id }, ({ trackingRequestId }) => trackingRequestId === id) }
      },
    },
  )
  return { ok: true, message: '已发出授权申请，用户尚未同意。你仍不能查看私密轨迹。' }
}

const invite: Tool = async ({ rt, changes, input, roleId, conversationId, now, turn, card }) => {
  const key = `invite:${conversationId}:${roleId}:${turn}:${textOf(input.placeId)}`
  const placeOf = (state = rt.town.state()) => changes.openPlace(state, input.placeId, roleId)
  let travel = ''
  await changes.mutate(
    (state) =>
      addInvitation(state, {
        id: rt.newId(),
        key,
        actorId: roleId,
        sender: roleId,
        placeId: placeOf(state).id,
        note: input.note,
        now,
      }),
    {
      beside(state) {
        const place = placeOf(state)
        const placeId = place.id
        const open = state.invitations.find((one) =>
          isOpenInvitation(one, { actorId: roleId, sender: roleId, placeId, now }),
        )
        // The user has answered the one that came with the reply that is written anew.
        if (!open) throw new Error('这份邀请已经处理过了')
        // The role would say that it comes at once. Where it finds no hour at all, nobody could accept.
        const busy = changes.busyBlocks(roleId).filter(keepsFromUser)
        travel = travelText(scheduleTravel(state, open, rt.town.placesFor('user', state), busy, now))
        const { id, note } = open
        const words = `邀请你去${spokenName(state, roleId, place)}。${note}`
        return {
          messages: card(words, { placeId, invitationId: id }, ({ invitationId }) => invitationId === id),
        }
      },
    },
  )
  return {
    ok: true,
    invitations: rt.town.state().invitations.filter((one) => one.actorId === roleId && one.status === 'pending'),
    message: `邀请已发出，等待用户确认；用户并未打卡，你也尚未出发。用户现在接受的话，你最早 ${travel}；照这个时间告诉用户`,
  }
}

const answerInvitation: Tool = async ({ rt, changes, input, roleId }) => {
  const id = textOf(input.invitationId)
  await changes.respond({ id, responder: roleId, accept: input.accept === true })
  const invitation = rt.town.state().invitations.find((one) => one.id === id)!
  const travel = travelText(invitation)
  return { ok: true, invitation, ...(travel && { message: `你 ${travel}；照这个时间告诉用户` }) }
}

const sharePlace: Tool = async ({ rt, changes, input, roleId, conversationId, turn, card }) => {
  const town = rt.town.state()
  const place = changes.openPlace(town, input.placeId, roleId)
  const placeId = place.id
  const key = `share:${conversationId}:${turn}:${placeId}`
  const words = shortText(input.note, 400) || `想和你分享${spokenName(town, roleId, place)}`
  await changes.mutate((state) => state, {
    beside: () => ({ messages: card(words, { placeId, key }, (one) => one.key === key) }),
  })
  return { ok: true, message: '地图地点卡片已发送；没有改变任何人的位置' }
}

const planLife: Tool = async ({ rt, changes, input, roleId, now }) => {
  if (!rt.records.settings().worldSystem.enabled) throw new Error('请先开启角色生活')
  const entryId = textOf(input.entryId)
  let placeId = ''
  await changes.mutate(
    (state) => {
      const entry = lifeEntriesFor(rt.records.db(), roleId, now).find(({ id, editable }) => editable && id === entryId)
      if (!entry) throw new Error('请先查看未来可调整的自由时间')
      placeId = changes.openPlace(state, input.placeId, roleId).id
      const { startAt, endAt } = entry
      const isOld = (one: LifePlan) => one.actorId === roleId && one.startAt === startAt && one.endAt === endAt
      const plan: LifePlan = {
        actorId: roleId,
        startAt,
        endAt,
        placeId,
        title: shortText(input.title, 80),
        description: shortText(input.description, 400),
      }
      const lifePlans = [...state.lifePlans.filter((one) => !isOld(one)), plan].slice(-MOST_LIFE_PLANS)
      return { ...state, lifePlans }
    },
    {
      beside(state) {
        const places = rt.town.placesFor(roleId, state)
        const plan = { entryId, placeId, title: input.title, description: input.description }
        return { worldSystem: applyLifePlan(rt.records.db().worldSystem, roleId, plan, places, now) }
      },
    },
  )
  return { ok: true, life: withTime(lifeEntriesFor(rt.records.db(), roleId, now), displaySpan) }
}

const readMap: Tool = async ({ rt, changes, roleId, now }) => {
  await changes.refresh()
  const town = rt.town.state()
  const view = characterCityView(town, roleId, now)
  const positions = Object.entries(view.positions).map(([person, position]) => [
    person,
    { time: `${displayTime(position.at)} 起`, ...position },
  ])
  return {
    ...view,
    positions: Object.fromEntries(positions),
    invitations: withTime(view.invitations, (one) => travelText(one) || `${displayTime(one.createdAt)} 发出`),
    visits: withTime(view.visits, ({ at }) => displayTime(at)),
    memories: withTime(view.memories, ({ createdAt }) => displayTime(createdAt)),
    life: withTime(lifeEntriesFor(rt.records.db(), roleId, now, datesOf(town, roleId, now)), displaySpan),
    places: rt.town.placesFor(roleId, town).map(({ id, name, locked = false }) => ({ id, name, locked })),
  }
}

const arrive: Tool = async ({ changes, input, roleId, conversationId, now, turn }) => {
  const named = input.placeId || input.place
  const key = `conversation:${conversationId}:${roleId}:${turn}:${textOf(named)}`
  await changes.mutate((state) => {
    const { id: placeId } = changes.openPlace(state, named, roleId)
    const appointment = state.invitations.find(({ actorId, status }) => actorId === roleId && status === 'accepted')
    if ((appointment?.arriveAt ?? 0) > now) {
      throw new Error('你还有已接受的邀约，请按行程赴约，不能提前记录到达')
    }
    return recordVisit(state, { actor: roleId, placeId, at: now, key, source: 'conversation', note: input.note })
  })
  return { ok: true, message: '已记录你自己的到访，用户尚未因此打卡' }
}

const remember: Tool = async ({ rt, changes, input, roleId, chat, now }) => {
  const source = chat().pop()
  if (!source) throw new Error('这段对话尚无可关联的经历')
  const shared = input.shared === true
  await changes.mutate((state) =>
    addCityMemory(state, {
      id: rt.newId(),
      placeId: changes.openPlace(state, input.placeId, roleId).id,
      actor: roleId,
      title: input.title,
      content: input.content,
      shared,
      sourceMessageId: source.id,
      at: now,
    }),
  )
  return { ok: true, message: shared ? '已提出共同回忆，等待用户在地图回忆页确认' : '已保存你的个人地点回忆' }
}

const addPlace: Tool = async ({ rt, changes, input, roleId }) => {
  const { note } = input
  const name = shortText(input.name, 80)
  await changes.mutate((state) =>
    addCustomPlace(state, { name, note }, { id: rt.newId(), places: rt.town.placesFor('user', state), owner: roleId }),
  )
  return { ok: true, place: findCityPlace(rt.town.placesFor(), name) }
}

const markVisit: Tool = async (call) => {
  if (call.input.who === 'user') throw new Error('用户的位置只能由用户主动打卡改变')
  return arrive(call)
}

const TOOLS: Record<string, Tool> = {
  request_city_tracking: requestTracking,
  invite_to_city: invite,
  respond_city_invite: answerInvitation,
  share_city_place: sharePlace,
  plan_city_life: planLife,
  read_city_map: readMap,
  city_arrive: arrive,
  remember_city_place: remember,
  add_map_place: addPlace,
  mark_place_visit: markVisit,
}

/** Runs one of the town's tools for a role, in the user's own chat with it. */
export const runTownTool = async (
  rt: Runtime,
  name: string,
  input: ToolInput,
  { roleId, conversationId, replacedIds }: ToolContext,
): Promise<unknown> => {
  if (!rt.town.state().enabled) throw new Error('请先从世界地图或小手机开启小城')
  if (rt.conversations.findConversation(conversationId)?.characterId !== roleId) {
    throw new Error('请在这个角色的私聊中使用地图工具')
  }
  const chat = () => rt.conversations.conversationMessages(conversationId).filter(({ id }) => !replacedIds?.has(id))
  const now = rt.phone.clock.now()
  return TOOLS[name]!({
    rt,
    changes: await rt.town.changes(),
    input,
    roleId,
    conversationId,
    now,
    chat,
    turn:
      chat()
        .filter(({ role }) => role === 'user')
        .pop()?.id ?? 'turn',
    card(content, cityCard, isSame) {
      const isThere = chat().some((message) => message.cityCard && isSame(message.cityCard))
      const message = { id: rt.newId(), conversationId, characterId: roleId, createdAt: now }
      return isThere ? [] : [{ ...message, role: 'assistant', content, cityCard }]
    },
  })
}
