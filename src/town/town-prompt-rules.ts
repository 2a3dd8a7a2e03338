import { clockText, localToday } from '#src/runtime/basics/date-rules'
import { cutText } from '#src/runtime/basics/text-rules'
import type { ToldPlan } from './places/life-entry-rules'
import { homeIdOf, placeNameIn, residenceOf, USER_HOME } from './places/place-rules'
import { characterCityView } from './state-rules'
import type { CityInvitation, CityPlace, CityState } from './types'

const STATUS_WORDS: Partial<Record<CityInvitation['status'], string>> = {
  pending: '待回应',
  accepted: '已答应',
  arrived: '已到达',
}

export interface PromptFacts {
  places: readonly CityPlace[]
  plans: readonly ToldPlan[]
  plannedPlace: string
  outing: string
  isPartner: boolean
  now: number
}

const listText = (label: string, items: string[], separator = '；'): string =>
  items.length ? `${label}：${items.join(separator)}。` : ''

/** The town as one role knows it. */
export const cityPromptText = (
  state: CityState,
  roleId: string,
  { places, plans, plannedPlace, outing, isPartner, now }: PromptFacts,
): string => {
  const view = characterCityView(state, roleId, now)
  const nameOf = (placeId: string) => placeNameIn(places, placeId)
  const position = view.positions[roleId]
  const here = outing || (position ? nameOf(position.placeId) : plannedPlace) || '待日程更新'
  const livesWithUser = homeIdOf(state, roleId) === USER_HOME
  const home = residenceOf(state, livesWithUser ? 'user' : roleId)
  const right = state.partner.tracking ? '已授权（仅授权后新打卡）' : '未授权，可申请，不能自授权'

  const checkins = view.visits
    .filter(
      ({ actor, at }) => actor === 'user' && (localToday(at) === localToday(now) || at === view.positions.user?.at),
    )
    .slice(-3)
    .map(({ at, placeId }) => `${clockText(at)}${nameOf(placeId)}`)
  const invitations = view.invitations
    .filter(({ status }) => status in STATUS_WORDS)
    .slice(-4)
    .map(({ id, sender, kind, placeId, status }) => {
      if (kind === 'encounter') return `你自己决定去${nameOf(placeId)}偶遇用户，没有约过`
      const who = sender === 'user' ? '用户邀你' : '你邀用户'
      return `${who}去${nameOf(placeId)}·${STATUS_WORDS[status]}(id:${id})`
    })
  // A date, which has no title, is told however far ahead it is: the user may ask when they meet.
  const next = plans.filter(({ title }, at) => at < 4 || !title)
  const ahead = next.map(({ startAt, endAt, title, location, running }) => {
    const from = running ? '现在到' : `${clockText(startAt)}-`
    return `${from}${clockText(endAt)}${title}${location && `@${location}`}`
  })
  const memories = view.memories
    .slice(-5)
    .map(({ placeId, title, content }) => `${nameOf(placeId)}「${title}」${cutText(content, 60)}`)

  return [
    `【共享虚拟小城】虚构城市，不是GPS；故事发生在别处时，在哪、住哪照故事说。你在：${here}；住处：${home.name}（${home.type}${livesWithUser ? '，和用户同住' : ''}）。`,
    '只能移动你自己，不能替用户打卡或宣称用户已到场；共同回忆须用户确认，不编造。',
    isPartner ? `你是用户设置的正宫；轨迹${right}。` : '',
    listText('用户今天可见打卡', checkins, '、'),
    listText('进行中的邀约', invitations),
    listText('你接下来的安排', ahead),
    listText('你的地点回忆', memories),
  ].join('')
}
