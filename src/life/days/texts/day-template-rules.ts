import { seededPick } from '../../seed-rules'
import type { WorldProfile } from '../../types'
import { isWeekend, minutesOfClock } from '../../zone-rules'
import { type Block, inOrder, lengthOf, minuteOfDay, ownBlock, piecesOf } from '../block-rules'
import { type DayText, occupationOf, PASTIMES, workTexts } from './day-text-rules'

export const SHORTEST_BLOCK = 10

const WHOLE_DAY = { startMinute: 0, endMinute: 1440 }

interface Habits {
  profile: WorldProfile
  date: string
  seed: string
}

/** So many equal parts of a range, each with its place. */
const inParts = <Item>(items: readonly Item[], start: number, end: number) =>
  items.map((item, at) => ({
    item,
    start: start + Math.round(((end - start) * at) / items.length),
    end: start + Math.round(((end - start) * (at + 1)) / items.length),
  }))

/** A day as the role's hours would have it. Unusual hours make its parts overlap. */
const usualDay = ({ profile, date, seed }: Habits): Block[] => {
  const blocks: Block[] = []
  const add = (
    activityType: Block['activityType'],
    [from, to]: readonly [number, number],
    [title, description]: DayText,
    location = profile.homeLocation,
  ) => {
    const block = { startMinute: minuteOfDay(from), endMinute: minuteOfDay(to) }
    if (lengthOf(block) >= SHORTEST_BLOCK) {
      blocks.push(ownBlock({ ...block, activityType, title, description, location }))
    }
  }
  const pastime = (key: string) => seededPick(seed, key, [...profile.interests, ...PASTIMES])

  const occupation = occupationOf(`${profile.identity} ${profile.secondaryIdentity}`)
  const identity = profile.identity || profile.secondaryIdentity
  const isExecutive = occupation === 'executive'
  const weekend = isWeekend(date)

  const wakeUp = minutesOfClock(profile.sleepEnd)
  const workStart = minutesOfClock(profile.workStart)
  const sleepStart = minutesOfClock(profile.sleepStart)
  // Who goes to bed after midnight has the whole evening; who does so after a night's work has none.
  const isLate = sleepStart < wakeUp && (weekend || sleepStart < minutesOfClock(profile.workEnd))
  const bedtime = isLate ? sleepStart + 1440 : sleepStart
  const workEnd = Math.max(minutesOfClock(profile.workEnd), workStart + 60)
  const hasToLeave = weekend ? 1440 : workStart
  const breakfast = Math.min(wakeUp + 35, hasToLeave - 70)
  const breakfastEnd = Math.min(Math.max(breakfast + 30, wakeUp + 65), hasToLeave - 30)

  add('sleep', [0, wakeUp], ['睡眠', '让身体真正结束上一天的消耗。'])
  add('morning', [wakeUp, breakfast], ['起床与整理状态', '洗漱、换衣并确认今天最重要的一件事。'])
  add('meal', [breakfast, breakfastEnd], ['早餐与当天信息确认', '在出门前确认日程、消息和需要随身带走的资料。'])

  const freeFrom = Math.max(breakfastEnd, 570)
  const freeUntil = Math.min(bedtime - 165, 1050)
  if (weekend) {
    const parts: [Block['activityType'], DayText, string?][] = [
      ['personal', ['整理个人计划', '回看这一周留下的事项，决定哪些值得继续投入。']],
      ['personal', [pastime('weekend-focus'), '把一段时间完整留给自己的兴趣或长期积累。'], '常去的地方或家里'],
      ['meal', ['午餐与短暂休息', '从上午的安排里抽身，给下午留出余量。']],
      [
        'personal',
        [
          isExecutive ? '行业资料与投资盘点' : `推进${identity || '自己的工作'}相关的个人积累`,
          '处理不需要占用工作日、但能让自己持续向前的内容。',
        ],
      ],
      ['personal', ['处理私人联络与生活事务', '完成确实需要回应的联络和安排，不虚构社交对象。']],
    ]
    for (const { item, start, end } of inParts(parts, freeFrom, freeUntil)) add(item[0], [start, end], item[1], item[2])
  } else {
    const way: DayText = isExecutive
      ? ['通勤并处理紧急来电', '在路上确认临时风险和会议优先级，到达前已经知道第一件要拍板的事。']
      : ['通勤与进入工作状态', '把注意力从私人时间切换到今天的工作现场。']
    add('commute', [Math.max(breakfastEnd, workStart - 40), workStart], way, '途中')
    for (const { item, start, end } of inParts(workTexts(occupation, identity || '工作'), workStart, workEnd)) {
      add('work', [start, end], item, profile.workLocation)
    }
  }

  const homeward = weekend ? freeUntil : workEnd
  const dinner = Math.min(homeward + 35, bedtime - 115)
  const dinnerEnd = Math.min(dinner + 75, bedtime - 40)
  const afterMeetings = isExecutive && !weekend
  add(
    'commute',
    [homeward, dinner],
    afterMeetings
      ? ['返程与会后跟进', '在返程中消化会后结论，给关键负责人留下清晰的下一步。']
      : ['结束外出，回到自己的时间', '从白天的安排里抽离，让生活重新回到自己的节奏。'],
    '途中',
  )
  if (afterMeetings) {
    const text: DayText = ['晚宴与关系维护', '在正式晚宴中维持必要的关系沟通，不把任何结果虚构成已达成。']
    add('meal', [dinner, dinnerEnd], text, '餐厅')
  } else {
    add('meal', [dinner, dinnerEnd], ['晚餐与恢复', '认真吃完一顿饭，让今天的节奏慢下来。'], '家里或附近餐馆')
  }
  add(
    'personal',
    [dinnerEnd, bedtime - 40],
    [pastime('night-focus'), '留一段不被工作挤占的私人时间，按自己的兴趣或计划完成。'],
  )
  add('sleep', [bedtime - 40, 1440], ['整理一天并准备入睡', '收起屏幕、整理明日所需，把今天真正结束。'])
  return inOrder(blocks)
}

/** A range that may run past midnight, as pieces of one day. */
const withinDay = (start: number, end: number) =>
  [
    { startMinute: start, endMinute: Math.min(end, 1440) },
    { startMinute: Math.max(start, 1440) - 1440, endMinute: end - 1440 },
  ].filter((piece) => lengthOf(piece) > 0)

/** Sleep and work keep their hours, however unusual; the rest goes where there is room. */
const fittedDay = (usual: Block[], { profile, date }: Habits): Block[] => {
  const placed: Block[] = []
  const place = (block: Block) => placed.push(...piecesOf(block, placed))

  const [bedtime, wakeUp, workStart, workEnd] = [
    profile.sleepStart,
    profile.sleepEnd,
    profile.workStart,
    profile.workEnd,
  ].map(minutesOfClock) as [number, number, number, number]
  const hoursBetween = (start: number, end: number) => (end - start + 1440) % 1440

  const sleep = usual.find(({ activityType }) => activityType === 'sleep')
  if (sleep) {
    for (const piece of withinDay(bedtime, bedtime + hoursBetween(bedtime, wakeUp))) {
      place({ ...sleep, ...piece, title: '睡眠' })
    }
  }
  if (!isWeekend(date)) {
    const work = usual.filter(({ activityType }) => activityType === 'work')
    const anyWork = ownBlock({
      ...WHOLE_DAY,
      activityType: 'work',
      title: '工作安排',
      description: '按作息安排工作时间。',
      location: profile.workLocation,
    })
    const workTime = hoursBetween(workStart, workEnd)
    for (const { item, start, end } of inParts(work.length ? work : [anyWork], workStart, workStart + workTime)) {
      for (const piece of withinDay(start, end)) place({ ...item, ...piece })
    }
  }
  for (const block of usual) if (!['sleep', 'work'].includes(block.activityType)) place(block)
  const free = ownBlock({
    ...WHOLE_DAY,
    activityType: 'personal',
    title: '自由安排',
    description: '这一段留作自由安排。',
    location: profile.homeLocation,
  })
  return inOrder([...placed, ...piecesOf(free, placed)])
}

/** The day without anything that really happened. Any hours make one. */
export const templateDay = (habits: Habits): Block[] => {
  const usual = usualDay(habits)
  const bedtime = minutesOfClock(habits.profile.sleepStart)
  const isUpAtMidnight = bedtime > 0 && bedtime < minutesOfClock(habits.profile.sleepEnd)
  const overlaps = usual.some(({ startMinute }, at) => at > 0 && startMinute < usual[at - 1]!.endMinute)
  return isUpAtMidnight || overlaps ? fittedDay(usual, habits) : usual
}
