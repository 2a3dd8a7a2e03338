import type { TimelineEntry, WorldState, WorldTimeline } from '#src/life/types'
import { validTimeZone, zonedDateParts } from '#src/life/zone-rules'
import { textHash } from '#src/runtime/basics/text-rules'
import { shortText } from '#src/runtime/basics/value-rules'
import type { RoleProfile } from '#src/runtime/types'
import { withoutPosition } from '../state-rules'
import type { CityPlace, CityPosition, CityState } from '../types'
import { isFreeLifeEntry } from './life-entry-rules'
import { cityPlacesFor, findCityPlace, homeIdOf, isPlaceUnlocked } from './place-rules'

type Activity = [placeId: string, title: string, description: string, interests?: RegExp]

/** What roles do with free time. The last has no friends of its own: anybody fetches a parcel. */
const CITY_ACTIVITIES: Activity[] = [
  ['books', '挑一本想读的书', '在书架间慢慢翻阅，留一点不被打扰的时间。', /阅读|读书|看书|书店|文学|写作|小说|诗/],
  ['gym', '完成今天的训练', '按自己的节奏训练，结束后拉伸、补水。', /运动|健身|跑步|训练|撸铁|瑜伽|锻炼/],
  ['basketball', '去球场练投篮', '从热身开始，认真练一会儿投篮。', /篮球|打球/],
  ['cafe', '带着笔记去喝咖啡', '坐在窗边，整理最近的想法。', /咖啡|写作|手冲/],
  ['flowers', '挑一束放在家里的花', '看看当季的花材，给家里换一点颜色。', /花艺|插花|园艺|鲜花|养花|植物|艺术/],
  ['park', '到公园走一圈', '放下工作，沿着树荫慢慢散步。', /散步|自然|徒步|户外|爬山/],
  ['catcafe', '去猫咖坐坐', '安静陪小猫待一会儿，让心情缓下来。', /猫|宠物|小动物|动物/],
  ['arcade', '去游戏厅玩一会儿', '挑一台喜欢的机器，给自己一点娱乐时间。', /游戏|电竞|街机|电玩/],
  ['market', '补齐家里的食材', '照着清单买菜，顺便想好明天做什么。', /做饭|料理|烹饪|美食|下厨|厨艺/],
  ['beach', '去海边吹风', '沿着海岸散步，把白天的杂念慢慢放下。', /大海|海边|旅行|旅游|摄影|冲浪|潜水/],
  ['cinema', '看一场电影', '把手机收起来，认真看完一个故事。', /电影|影视|看片|追剧/],
  ['parcel', '取回自己的包裹', '绕去快递站，取走等了几天的包裹。'],
]

const BREAKFAST: Activity = ['breakfast', '去早餐铺吃早餐', '吃一份热乎的早餐，再开始今天。']
const CITY_MEAL_ACTIVITIES: Activity[] = [
  ['ramen', '吃一碗热拉面', '认真吃饭，给自己补充一点能量。'],
  ['diner', '在小食堂吃饭', '点一道熟悉的菜，慢慢吃完。'],
  ['market', '买菜回家做饭', '挑选新鲜食材，准备一顿家常饭。'],
]

const LIFE_PLACE_KEYWORDS: [word: string, placeId: string][] = [
  ['咖啡', 'cafe'],
  ['酒吧', 'bar'],
  ['公司', 'office'],
  ['办公室', 'office'],
  ['公园', 'park'],
  ['海边', 'beach'],
  ['书店', 'books'],
  ['花店', 'flowers'],
  ['便利店', 'convenience'],
  ['超市', 'market'],
  ['健身', 'gym'],
  ['电影院', 'cinema'],
  ['篮球', 'basketball'],
  ['地铁', 'metro'],
  ['公交', 'bus'],
  ['拉面', 'ramen'],
  ['火锅', 'hotpot'],
  ['奶茶', 'tea'],
]

/** `had` are the titles that the day has already: they give way, or somebody goes to the cinema four times. */
const pickActivity = (
  entry: TimelineEntry,
  timeline: WorldTimeline,
  role: RoleProfile,
  had: ReadonlySet<string>,
): Activity => {
  const seed = textHash(`${role.id}:${timeline.localDate}:${entry.startAt}`)
  if (entry.activityType === 'meal') {
    return zonedDateParts(entry.startAt, validTimeZone(timeline.timezone, 'Asia/Shanghai')).hour < 11
      ? BREAKFAST
      : CITY_MEAL_ACTIVITIES[seed % CITY_MEAL_ACTIVITIES.length]!
  }
  const interests = role.character.worldProfile.interests.join(',')
  const preferred = CITY_ACTIVITIES.filter(([, , , words]) => words?.test(interests))
  const choice = preferred.length && seed % 3 ? preferred : CITY_ACTIVITIES
  const isNew = ([, title]: Activity) => !had.has(title)
  const picked = choice[seed % choice.length]!
  if (isNew(picked)) return picked
  const rest = (choice.some(isNew) ? choice : CITY_ACTIVITIES).filter(isNew)
  return rest[seed % rest.length] ?? picked
}

/** Gives the free hours ahead a place in the town: as the role planned them, else by its interests. */
export const planCityLife = (
  timeline: WorldTimeline,
  role: RoleProfile,
  state: CityState,
  roles: readonly RoleProfile[],
  now: number,
): WorldTimeline => {
  if (timeline.status === 'final') return timeline
  const places = cityPlacesFor(state, roles, role.id)
  const openPlace = (placeId: string) => places.find(({ id, locked }) => id === placeId && !locked)

  const had = new Set(timeline.entries.filter(({ cityLifeVersion }) => cityLifeVersion).map(({ title }) => title))
  const placed = (entry: TimelineEntry): TimelineEntry => {
    if (!isFreeLifeEntry(entry)) return entry
    const isAhead = entry.startAt >= now
    const plan =
      isAhead &&
      state.lifePlans.find(
        ({ actorId, startAt, endAt, placeId }) =>
          actorId === role.id && startAt <= entry.startAt && endAt >= entry.endAt && openPlace(placeId),
      )
    if (plan) {
      const planned = {
        title: plan.title,
        description: plan.description,
        location: openPlace(plan.placeId)!.name,
        source: 'ios_city_planned' as const,
      }
      const isDone = Object.entries(planned).every(([field, value]) => entry[field as keyof TimelineEntry] === value)
      return isDone ? entry : { ...entry, ...planned, cityLifeVersion: 1 }
    }
    if (entry.cityLifeVersion) return entry
    const [placeId, title, description] = pickActivity(entry, timeline, role, had)
    // Hours that have passed count, though they stay: the rest of the day must not depend on when it is planned.
    had.add(title)
    if (!isAhead) return entry
    return { ...entry, title, description, location: openPlace(placeId)!.name, cityLifeVersion: 1 }
  }

  const entries = timeline.entries.map(placed)
  const isSame = entries.every((entry, at) => entry === timeline.entries[at])
  return isSame ? timeline : { ...timeline, entries, updatedAt: now, version: timeline.version + 1 }
}

export interface LifePlanInput {
  entryId: string
  placeId: string
  title: unknown
  description: unknown
}

/** Rewrites one free stretch of the role's day. `places` are those that the role sees. */
export const applyLifePlan = (
  world: WorldState,
  roleId: string,
  plan: LifePlanInput,
  places: readonly CityPlace[],
  now: number,
): WorldState => {
  const place = places.find(({ id }) => id === plan.placeId)
  if (!place || place.locked) throw new Error('请选择已开放的地点')
  const title = shortText(plan.title, 80)
  const description = shortText(plan.description, 400)
  if (!title || !description) throw new Error('请写明计划和原因')

  let found = false
  const rewrite = (entry: TimelineEntry): TimelineEntry => {
    if (entry.id !== plan.entryId) return entry
    if (entry.startAt <= now || !isFreeLifeEntry(entry)) {
      throw new Error('只能调整未来的自由活动或用餐，不能改写过去、工作、睡眠和约定')
    }
    found = true
    return { ...entry, title, description, location: place.name, source: 'ios_city_planned', cityLifeVersion: 1 }
  }
  const timelines = world.timelines.map((timeline) => {
    const isConcerned =
      timeline.characterId === roleId &&
      timeline.status !== 'final' &&
      timeline.entries.some(({ id }) => id === plan.entryId)
    if (!isConcerned) return timeline
    return { ...timeline, entries: timeline.entries.map(rewrite), version: timeline.version + 1, updatedAt: now }
  })
  if (!found) throw new Error('这段未来日程不存在，请重新查看生活计划')
  return { ...world, timelines }
}

/** Where in the town an entry takes place; nothing when that is open, on the way or online. */
const placeForEntry = (
  entry: TimelineEntry,
  { id: roleId, character }: RoleProfile,
  places: readonly CityPlace[],
  state: CityState,
): string | undefined => {
  const location = shortText(entry.location, 120)
  if (!location || /或|途中|Vemo|线上|聊天/.test(location)) return undefined
  const { homeLocation, workLocation } = character.worldProfile
  if ([homeLocation, '家', '家里', '公寓', '家中', '住所'].includes(location)) return homeIdOf(state, roleId)
  const known = findCityPlace(places, location)?.id
  if (location === workLocation) return known && isPlaceUnlocked(state, known, roleId) ? known : 'office'
  return known ?? LIFE_PLACE_KEYWORDS.find(([word]) => location.includes(word))?.[1]
}

export interface PlacementOptions {
  roles: readonly RoleProfile[]
  timelines: readonly WorldTimeline[]
  /** Those who take no part: they leave the town. */
  isAway(role: RoleProfile): boolean
  now: number
}

const placeRole = (state: CityState, role: RoleProfile, options: PlacementOptions): CityState => {
  const { roles, timelines, now } = options
  const position = state.positions[role.id]
  if (options.isAway(role)) {
    return position?.source === 'life' || position?.source === 'invitation' ? withoutPosition(state, role.id) : state
  }
  const isInvited = state.invitations.some(
    ({ actorId, status, departAt = 0, endsAt = 0 }) =>
      actorId === role.id && (status === 'accepted' || status === 'arrived') && departAt <= now && endsAt > now,
  )
  if (isInvited) return state

  const isNow = ({ startAt, endAt }: TimelineEntry) => startAt <= now && endAt > now
  const today = timelines
    .filter(({ characterId, entries }) => characterId === role.id && entries.some(isNow))
    .reduce<WorldTimeline | undefined>(
      (latest, one) => (latest && latest.localDate > one.localDate ? latest : one),
      undefined,
    )
  const entry = today?.entries.find(isNow)
  if (!entry || entry.isUserPresent || entry.activityType === 'user_interaction') return state

  const { id: entryId, startAt: at, endAt: until } = entry
  if (position?.source === 'life' && position.entryId === entryId && position.until === until) return state
  if ((position?.source === 'conversation' || position?.source === 'invitation') && position.until > now) return state
  const placeId = placeForEntry(entry, role, cityPlacesFor(state, roles, role.id), state)
  if (!placeId || !isPlaceUnlocked(state, placeId, role.id)) return state

  const key = `life:${role.id}:${entryId}`
  const stays = position?.placeId === placeId && position.until >= at
  const visit = {
    id: key,
    key,
    actor: role.id,
    placeId,
    at: now,
    source: 'life' as const,
    visibility: 'public' as const,
    note: shortText(entry.title, 300),
  }
  const next: CityPosition = { placeId, at, until, source: 'life', visibility: 'public', entryId }
  return {
    ...state,
    visits: stays || state.visits.some((one) => one.key === key) ? state.visits : [...state.visits, visit],
    positions: { ...state.positions, [role.id]: next },
  }
}

/** Puts every role where its day has it now. What it told or promised the user goes first. */
export const placeCharactersByLife = (state: CityState, options: PlacementOptions): CityState =>
  options.roles.reduce((running, role) => placeRole(running, role, options), state)
