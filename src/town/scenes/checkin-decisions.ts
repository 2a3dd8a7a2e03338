import { displaySpan } from '#src/agent/tools/local-tool-rules'
import { HOUR_MS } from '#src/runtime/basics/date-rules'
import { extractJsonObject } from '#src/runtime/basics/loose-json-rules'
import { shortText } from '#src/runtime/basics/value-rules'
import type { Runtime } from '#src/runtime/runtime'
import { scheduleTravel } from '../invitation-rules'
import { keepsFromUser, toldTitle } from '../places/life-entry-rules'
import { canNoticeCheckin, livePosition, livePositions } from '../state-rules'
import type { CityInvitation, CityNoticeDelivery, CityState, CityVisit } from '../types'
import type { Asking, SceneTown } from './asking'

/** So long the user stays where they have checked in. */
const STAY_MS = 4 * HOUR_MS
const MOST_ROLES = 3
const KEPT_DELIVERIES = 500

export const lastUserVisit = ({ visits }: CityState): CityVisit | undefined => {
  for (let at = visits.length - 1; at >= 0; at -= 1) if (visits[at]!.actor === 'user') return visits[at]
  return undefined
}

/** The partner first, then whoever has not been asked for longest. */
const nextToAsk = (state: CityState, visit: CityVisit, roleIds: string[], isFree: (roleId: string) => boolean) => {
  const asked = state.noticeDeliveries.filter(({ visitKey }) => visitKey === visit.key).map(({ actor }) => actor)
  if (asked.length >= MOST_ROLES) return undefined
  const lastAsked = new Map<string, number>()
  for (const { actor, at } of state.noticeDeliveries) lastAsked.set(actor, Math.max(at, lastAsked.get(actor) ?? 0))
  const rank = (id: string) => (id === state.partner.actorId ? -1 : (lastAsked.get(id) ?? 0))
  return roleIds.filter((id) => !asked.includes(id) && isFree(id)).sort((a, b) => rank(a) - rank(b))[0]
}

/** Roles that may know where the user has just checked in decide whether to come by. */
export const createCheckinDecisions = (rt: Runtime, town: SceneTown, asking: Asking) => {
  const now = () => rt.phone.clock.now()

  const peopleAt = (placeId: string) => {
    const positions = livePositions(rt.town.state(), now())
    return Object.keys(positions).filter((person) => positions[person]!.placeId === placeId)
  }

  const questionText = (visit: CityVisit, roleId: string): string => {
    const plans = town.busyBlocks(roleId).filter(({ endAt }) => endAt > now())
    const told = plans.slice(0, 6).map((plan) => ({
      title: toldTitle(plan),
      startAt: plan.startAt,
      endAt: plan.endAt,
      time: displaySpan(plan),
    }))
    return [
      `你刚收到${asking.nameOf('user')}在${asking.placeName(visit.placeId, roleId)}的`,
      visit.visibility === 'public' ? '公开打卡' : '已授权轨迹更新',
      `。这里目前有：${peopleAt(visit.placeId).map(asking.nameOf).join('、')}`,
      `。你的安排：${JSON.stringify(told)}`,
      '。你可以自主决定过去偶遇，或继续自己的事。不要因为正宫身份必然选择过去。只输出 JSON：',
      '{"come":true或false,"reason":"一句自己的想法"}。',
    ].join('')
  }

  const decide = async (visit: CityVisit, roleId: string): Promise<void> => {
    const key = `notice:${visit.key}:${roleId}`
    const permission = visit.visibility === 'public' ? 'public' : rt.town.state().partner.grantId
    const settle = (state: CityState, changes: Partial<CityNoticeDelivery>): CityState => ({
      ...state,
      noticeDeliveries: state.noticeDeliveries.map((one) => (one.key === key ? { ...one, ...changes } : one)),
    })
    const isValid = (state: CityState) =>
      (rt.phone.platform !== 'android' || asking.isAble(roleId)) &&
      canNoticeCheckin(state, roleId, visit, now()) &&
      (permission === 'public' || permission === state.partner.grantId)

    /** Whoever comes sets out at once, as soon as there is time. */
    const setOut = (state: CityState, reason: string): CityState => {
      const invitation: CityInvitation = {
        id: rt.newId(),
        key,
        actorId: roleId,
        sender: roleId,
        placeId: visit.placeId,
        note: reason,
        status: 'accepted',
        kind: 'encounter',
        visitKey: visit.key,
        trackingGrant: permission === 'public' ? '' : permission,
        createdAt: now(),
        expiresAt: visit.at + STAY_MS,
      }
      try {
        const busy = town.busyBlocks(roleId).filter(keepsFromUser)
        const plan = scheduleTravel(state, invitation, rt.town.placesFor('user', state), busy, now())
        return { ...state, invitations: [...state.invitations, { ...invitation, ...plan }] }
      } catch {
        return settle(state, { status: 'busy', reason: '想过去，但这次停留结束前没有空闲。' })
      }
    }

    const delivery: CityNoticeDelivery = {
      key,
      visitKey: visit.key,
      actor: roleId,
      status: 'deciding',
      permission,
      at: now(),
    }
    await town.change((state) => ({
      ...state,
      noticeDeliveries: [...state.noticeDeliveries, delivery].slice(-KEPT_DELIVERIES),
    }))
    try {
      if (!isValid(rt.town.state())) throw new Error('打卡或授权已变化')
      const answer = extractJsonObject(
        await asking.ask({
          roleId,
          label: '打卡回应',
          text: questionText(visit, roleId),
          sessionKey: key,
          company: peopleAt(visit.placeId),
          isWanted: () => isValid(rt.town.state()),
        }),
      )
      if (typeof answer?.come !== 'boolean') throw new Error('角色尚未给出有效决定')
      const reason = shortText(answer.reason, 200)
      const comes = answer.come
      await town.change((state) => {
        if (!isValid(state)) throw new Error('打卡或授权已变化，本次决定已取消')
        const decided = settle(state, { status: comes ? 'coming' : 'staying', reason })
        const isOut = state.invitations.some(
          ({ actorId, status }) => actorId === roleId && (status === 'accepted' || status === 'arrived'),
        )
        return comes && !isOut ? setOut(decided, reason) : decided
      })
    } catch (error) {
      console.warn('[city-social]', error)
      await town.change((state) =>
        settle(
          state,
          isValid(state)
            ? { status: 'failed', reason: '暂未收到回复，可在下次打卡再遇见。' }
            : { status: 'cancelled', reason: '位置或授权已变化' },
        ),
      )
    }
  }

  /** Asks the next role, if there is one. */
  return async (): Promise<boolean> => {
    const state = rt.town.state()
    const visit = lastUserVisit(state)
    if (!visit || !asking.isActive()) return false
    const isFree = (roleId: string) =>
      asking.isAble(roleId) &&
      !rt.roles.requireRole(roleId).character.userBlocked &&
      canNoticeCheckin(state, roleId, visit, now()) &&
      livePosition(state, roleId, now())?.placeId !== visit.placeId
    const roleIds = rt.records.settings().profiles.map(({ id }) => id)
    const roleId = nextToAsk(state, visit, roleIds, isFree)
    if (roleId) await decide(visit, roleId)
    return roleId !== undefined
  }
}
