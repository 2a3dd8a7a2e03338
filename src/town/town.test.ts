import { expect, test } from 'vitest'
import { type RolesOptions, startWithRoles } from '#dev/phone/apps/test-roles'
import { runOfferedTool } from '#dev/phone/apps/test-tools'
import type { TimelineEntry } from '#src/life/types'
import { clockText, DAY_MS, HOUR_MS, MINUTE_MS } from '#src/runtime/basics/date-rules'
import { DB_STORE_KEY } from '#src/runtime/records/records'
import { createTownMembers } from './members'
import type { CityInvitation } from './types'

/** The town is open, and 林 and 苏 have a chat with the user. */
const openTown = async (options: RolesOptions = {}) => {
  const app = await startWithRoles({ platform: 'android', ...options })
  const { rt, phone } = app
  const town = createTownMembers(rt) as Required<ReturnType<typeof createTownMembers>>
  await app.chat('su')
  await app.chat('lin')
  await phone.finish(town.refreshCityMap())
  let saves = 0
  rt.joins.afterDataWrite.push(async () => {
    saves += 1
  })
  const run = <Result>(work: Promise<Result>) => phone.finish(work)
  const contextOf = (roleId: string) => ({
    roleId,
    conversationId: rt.conversations.latestConversation(roleId)!.id,
    ownChat: true,
  })
  return {
    ...app,
    town,
    run,
    contextOf,
    use: (roleId: string, name: string, input: object = {}) => run(runOfferedTool(rt, name, input, contextOf(roleId))),
    toolNames: (roleId: string) => rt.toolList.listLocalTools(contextOf(roleId)).map(({ name }) => name),
    cardsOf: (roleId: string) =>
      rt.conversations.conversationMessages(contextOf(roleId).conversationId).flatMap(({ cityCard }) => cityCard ?? []),
    saves: () => saves,
    stored: async () => JSON.parse((await rt.largeStore.getText(DB_STORE_KEY)).text ?? '{}').iosCity,
  }
}

test('a check-in holds for four hours, and the same one again changes nothing', async () => {
  const { town, run, phone, saves, stored } = await openTown()
  const { positions } = await run(town.cityCheckin(' 咖啡厅 '))
  expect(positions.user).toMatchObject({ placeId: 'cafe', visibility: 'private' })
  expect(saves()).toBe(1)
  let told = 0
  phone.events.on('vemo-city-changed', () => (told += 1))
  const { visits, positions: after } = await run(town.cityCheckin('cafe', 'public'))
  expect([visits.length, after.user, saves(), told]).toEqual([1, positions.user, 1, 1])
  expect((await stored()).visits).toEqual(visits)
  await expect(run(town.cityCheckin('温泉'))).rejects.toThrow('这里尚未开放')
  await expect(run(town.cityCheckin('月球'))).rejects.toThrow('找不到这个地点')
})

test('one name keeps one place, and what a screen is shown stays as it is', async () => {
  const { town, run, saves } = await openTown()
  await run(town.cityAddPlace({ name: ' 公园 ', note: '第一次见面' }))
  expect(saves()).toBe(0)
  const { places, visits } = await run(town.cityCheckin('cafe'))
  expect(places.filter(({ name }) => name === '公园')).toHaveLength(1)
  expect(() => Object.assign(visits[0]!, { note: '假' })).toThrow()
})

test('a private visit reaches nobody but the partner whom the user lets see it, and only from then on', async () => {
  const { rt, town, run, model, phone, chat, use } = await openTown({
    settings: { activeProfileId: 'lin' },
  })
  const { mutate } = await rt.town.changes()
  const grant = (tracking: boolean) =>
    run(
      mutate((state) => ({
        ...state,
        partner: { actorId: 'lin', tracking, grantedAt: phone.clock.now(), grantId: tracking ? 'grant' : '' },
      })),
    )
  /** All that a role's model is given when the user writes, and what the role can look up. */
  const knownTo = async (roleId: string) => {
    model.asked.length = 0
    await chat(roleId)
    return JSON.stringify([model.asked, await use(roleId, 'read_city_map')])
  }
  const secretPlaces = (known: string) =>
    ['花店', '灯塔', '天台'].filter((name) => new RegExp(`\\d\\d:\\d\\d${name}`).test(known))
  const placeIds = (known: string) =>
    ['flowers', 'lighthouse', 'roof'].filter((id) => known.includes(`"placeId":"${id}"`))

  await run(town.cityCheckin('花店'))
  for (const roleId of ['lin', 'su']) {
    const known = await knownTo(roleId)
    expect([secretPlaces(known), placeIds(known)]).toEqual([[], []])
  }
  await grant(true)
  await phone.advance(MINUTE_MS)
  await run(town.cityCheckin('灯塔'))
  await run(
    mutate((state) => {
      const encounter = {
        kind: 'encounter',
        status: 'finished',
        placeId: 'lighthouse',
        trackingGrant: 'grant',
      } as const
      const invitation = { id: 'i', key: 'i', actorId: 'lin', sender: 'lin', note: '', createdAt: 1, expiresAt: 2 }
      return { ...state, invitations: [{ ...invitation, ...encounter }] }
    }),
  )
  const partners = await knownTo('lin')
  expect([secretPlaces(partners), placeIds(partners)]).toEqual([['灯塔'], ['lighthouse']])
  const others = await knownTo('su')
  expect([secretPlaces(others), placeIds(others)]).toEqual([[], []])

  await grant(false)
  const after = await knownTo('lin')
  expect([secretPlaces(after), placeIds(after)]).toEqual([[], []])
  await run(town.cityCheckin('天台', 'public'))
  for (const roleId of ['lin', 'su']) expect(secretPlaces(await knownTo(roleId))).toEqual(['天台'])
})

test('when a save fails, exactly what the change did is taken back', async () => {
  const { rt, town, run, phone, use, cardsOf, contextOf } = await openTown()
  const { conversationId } = contextOf('lin')
  phone.native.fail({ method: 'writeFile', how: 'reject' })
  const inviting = use('lin', 'invite_to_city', { placeId: 'beach', note: '看海' })
  const refused = expect(inviting).rejects.toThrow()
  // While the town waits for its save, the user goes on.
  await phone.advance(1)
  expect(cardsOf('lin')).toHaveLength(1)
  rt.messages.append({
    id: 'meanwhile',
    conversationId,
    characterId: 'lin',
    role: 'user',
    content: '在想什么',
    createdAt: 1,
  })
  await refused
  expect(cardsOf('lin')).toEqual([])
  expect(town.getCityMap().invitations).toEqual([])
  expect(rt.conversations.conversationMessages(conversationId).at(-1)?.id).toBe('meanwhile')
  await run(town.cityCheckin('cafe'))
})

test('one word of the user makes one invitation, and the role comes when it has travelled', async () => {
  const { town, run, chat, phone, use, cardsOf } = await openTown()
  const asking = { placeId: '海边', note: '看海' }
  for (const _ of [1, 2]) {
    expect(await use('lin', 'invite_to_city', asking)).toMatchObject({ ok: true, invitations: [{ note: '看海' }] })
  }
  await chat('lin', '好呀')
  await use('lin', 'invite_to_city', asking)
  const { invitations } = town.getCityMap()
  expect(invitations).toHaveLength(1)
  expect(cardsOf('lin')).toEqual([{ placeId: 'beach', invitationId: invitations[0]!.id }])

  const { id } = invitations[0]!
  await use('lin', 'city_arrive', { placeId: 'cafe', note: '坐下' })
  await run(town.cityRespondInvitation(id, true))
  expect(town.getCityMap().positions.lin).toBeUndefined()
  await expect(use('lin', 'city_arrive', { placeId: 'beach', note: '到了' })).rejects.toThrow('不能提前记录到达')
  await phone.advance(26 * MINUTE_MS)
  expect((await run(town.refreshCityMap())).positions.lin).toMatchObject({ placeId: 'beach', source: 'invitation' })
  await expect(run(town.cityRespondInvitation(id, true))).rejects.toThrow('这份邀请已经处理过了')

  // Another invitation that is taken back does not call the role away.
  const both = await run(town.cityInvite({ actorId: 'lin', placeId: 'park' }))
  expect((await run(town.cityCancelInvitation(both.invitations[1]!.id))).positions.lin?.placeId).toBe('beach')
  expect((await run(town.cityCancelInvitation(id))).positions.lin).toBeUndefined()
})

test('who is invited late in the evening comes in the morning, and after midnight nobody gets up for a check-in', async () => {
  const { town, run, use, model, phone, chat } = await openTown({ settings: { worldSystem: { enabled: true } } })
  await phone.advance(10.5 * HOUR_MS)
  const { invitations } = await run(town.cityInvite({ actorId: 'lin', placeId: 'cafe' }))
  const answer = await use('lin', 'respond_city_invite', { invitationId: invitations[0]!.id, accept: true })
  expect(answer.message).toBe('你 2026/3/4 07:30:00 动身，2026/3/4 07:45:00 到；照这个时间告诉用户')
  const { arriveAt = 0, endsAt = 0 } = town.getCityMap().invitations[0]!
  expect([clockText(arriveAt), clockText(endsAt)]).toEqual(['07:45', '08:45'])
  const asked = await use('su', 'invite_to_city', { placeId: 'beach', note: '现在去看海吗' })
  expect(asked.message).toContain('你最早 2026/3/4 18:35:00 动身，2026/3/4 19:01:00 到')

  await phone.advance(2 * HOUR_MS)
  await run(town.citySetSocialEnabled(true))
  model.usual = () => ({ text: '{"come":true,"reason":"想见你"}' })
  await run(town.cityCheckin('park', 'public'))
  await phone.advance(MINUTE_MS)
  expect(town.getCityMap().noticeDeliveries.find(({ actor }) => actor === 'su')?.status).toBe('busy')

  await phone.advance(7.5 * HOUR_MS)
  expect((await run(town.refreshCityMap())).positions.lin).toMatchObject({ placeId: 'cafe', source: 'invitation' })
  model.usual = () => ({ text: '到了' })
  await chat('lin')
  expect(model.asked.pop()?.system, 'it does not get up at home meanwhile').toMatch(/安排：现在到\d\d:\d\d@咖啡厅；/)
})

test('a date in the calendar keeps no role away from the user, but is told', async () => {
  const now = new Date(2026, 2, 7, 12).getTime()
  const { rt, town, run, use, model, phone } = await openTown({ now, settings: { worldSystem: { enabled: true } } })
  const date = { title: '和林去公园', startAt: now, endAt: now + 2 * HOUR_MS }
  await run(rt.request('/calendar-events', { method: 'POST', body: date }))
  await phone.advance(10 * MINUTE_MS)
  const { invitations } = await run(town.cityInvite({ actorId: 'lin', placeId: 'park' }))
  await use('lin', 'respond_city_invite', { invitationId: invitations[0]!.id, accept: true })
  await phone.advance(31 * MINUTE_MS)
  expect((await run(town.refreshCityMap())).positions.lin?.placeId).toBe('park')

  await run(town.cityCancelInvitation(invitations[0]!.id))
  model.usual = () => ({ text: '{"come":true,"reason":"想见你"}' })
  await run(town.cityCheckin('cafe', 'public'))
  await phone.advance(MINUTE_MS)
  expect(model.asked.find(({ message }) => message.includes('公开打卡'))?.message).toContain('和林去公园（日历上的')
  const coming = town.getCityMap().invitations.find(({ actorId, kind }) => actorId === 'lin' && kind)
  expect(coming?.departAt).toBeLessThan(phone.clock.now())
})

test('the first question of the day reaches a role that knows where it is and what comes next', async () => {
  const { phone, model, chat } = await openTown({ settings: { worldSystem: { enabled: true } } })
  const told: string[] = []
  for (const hours of [19.6, 2, 14.5]) {
    phone.hide()
    await phone.advance(hours * HOUR_MS)
    phone.show()
    model.asked.length = 0
    await chat('lin', '早呀，你在干嘛')
    const { system } = model.asked.find(({ message }) => message.includes('早呀'))!
    told.push(/你在：(.*?)；.*接下来的安排：(.*?)；/.exec(system)?.slice(1).join() ?? '')
  }
  expect(told).toEqual([
    '家,现在到08:05起床与整理状态@家',
    '公司,现在到11:12梳理工作的当日重点@工作地点',
    '家,现在到07:30睡眠@家',
  ])
})

test('who sits in the café with the user is told so, and knows of it when the day is over', async () => {
  const { rt, phone, town, run, use, model, chat } = await openTown({
    now: new Date(2026, 2, 7, 12).getTime(),
    settings: { worldSystem: { enabled: true, modelReflectionEnabled: true } },
  })
  const { invitations } = await run(town.cityInvite({ actorId: 'lin', placeId: 'cafe' }))
  await use('lin', 'respond_city_invite', { invitationId: invitations[0]!.id, accept: true })
  await phone.advance(31 * MINUTE_MS)
  await run(town.refreshCityMap())
  const meetings = () => rt.town.meetingPlaces('lin', { start: 1, end: phone.clock.now() + 1 })
  expect(meetings()).toEqual([])
  await run(town.cityCheckin('cafe'))
  expect(meetings()).toEqual(['咖啡厅'])
  expect(town.getCityOuting('lin')).toBe('咖啡厅')
  await chat('lin')
  expect(model.asked.pop()?.system).toMatch(/你在：咖啡厅；.*接下来的安排：现在到\d\d:\d\d@咖啡厅；/)
  await run(town.cityLeave())
  await phone.advance(5 * HOUR_MS)
  await run(rt.worldReflections.generateWorldTimelineReflection({ characterId: 'lin' }))
  expect(model.asked.pop()?.message).toContain('"location":"咖啡厅","source":"observed","sharedWithUser":true')

  await run(town.refreshCityMap())
  const day = rt.worldDays.timelineOf({ characterId: 'lin' })!
  const { arriveAt = 0, endsAt = 0 } = town.getCityMap().invitations[0]!
  const during = (entries: TimelineEntry[]) =>
    entries.filter(({ startAt, endAt }) => startAt < endsAt && endAt > arriveAt).map(({ title }) => title)
  expect(during(day.entries)).toEqual(['去猫咖坐坐', '和用户聊天', '买菜回家做饭'])
  expect(during(town.getDayWithDates(day))).toEqual(['和用户聊天', '去见你'])
})

test('a role that comes to the user’s home knows whose it is', async () => {
  const { rt, town, run, use } = await openTown()
  const homes = () => ['lin', 'su'].map((roleId) => /你在：(.*?)；/.exec(rt.town.prompt(roleId))?.[1])
  for (const roleId of ['lin', 'su']) await use(roleId, 'city_arrive', { placeId: 'user-home' })
  expect(homes()).toEqual(['澜屿海湾 · 小满的家', '澜屿海湾 · 小满的家'])
  expect(town.getCityOuting('lin')).toBe('澜屿海湾 · 我的家')
  await run(town.citySetHome('lin', true))
  expect(homes()).toEqual(['澜屿海湾 · 我们的家', '澜屿海湾 · 小满的家'])
  expect(['lin', 'su'].map((roleId) => rt.town.prompt(roleId).includes('和用户同住'))).toEqual([true, false])
  const invited = async (roleId: string) => {
    await use(roleId, 'invite_to_city', { placeId: 'user-home', note: '我来做饭' })
    return rt.records.db().messages.at(-1)?.content
  }
  expect(await invited('lin')).toBe('邀请你去澜屿海湾 · 我们的家。我来做饭')
  expect(await invited('su')).toBe('邀请你去澜屿海湾 · 你的家。我来做饭')
})

test('a role’s day shows each date that falls on it and holds', async () => {
  const { rt, phone, town, run } = await openTown({
    now: new Date(2026, 2, 7, 21).getTime(),
    settings: { worldSystem: { enabled: true } },
  })
  const { mutate } = await rt.town.changes()
  const date = (status: CityInvitation['status'], placeId: string, hour: number): CityInvitation => {
    const arriveAt = new Date(2026, 2, 7, hour, 30).getTime()
    const times = { departAt: arriveAt - 10 * MINUTE_MS, arriveAt, endsAt: arriveAt + HOUR_MS }
    const asked = { actorId: 'lin', sender: 'user', note: '', createdAt: 1, expiresAt: arriveAt + DAY_MS }
    return { ...asked, ...times, id: placeId, key: placeId, placeId, status }
  }
  const invitations = [
    date('finished', 'beach', 12),
    date('cancelled', 'park', 14),
    date('missed', 'books', 16),
    date('arrived', 'cafe', 20),
    date('accepted', 'flowers', 23),
    date('accepted', 'lighthouse', 36),
  ]
  await run(mutate((state) => ({ ...state, invitations })))
  const shown = () =>
    town
      .getDayWithDates(rt.worldDays.timelineOf({ characterId: 'lin' })!)
      .filter(({ title }) => title === '去见你')
      .map(({ startAt, endAt, location }) => `${clockText(startAt)}-${clockText(endAt)} ${location}`)
  expect(shown()).toEqual(['12:30-13:30 海边', '20:30-21:30 咖啡厅', '23:30-00:30 花店'])
  await phone.advance(3.2 * HOUR_MS)
  await run(rt.worldDays.runWorldSchedule({ forceToday: true }))
  expect(shown()).toEqual(['00:00-00:30 花店', '12:30-13:30 灯塔'])
  await run(mutate((state) => ({ ...state, enabled: false })))
  expect(shown()).toEqual([])
})

test('the map tells a role no time in milliseconds alone', async () => {
  const { town, run, use } = await openTown({ settings: { worldSystem: { enabled: true } } })
  await run(town.cityInvite({ actorId: 'lin', placeId: 'cafe' }))
  await run(town.cityCheckin('park', 'public'))
  await use('lin', 'remember_city_place', { placeId: 'cafe', title: '茶', content: '好喝' })
  const { invitations, positions, visits, memories, life } = await use('lin', 'read_city_map')
  for (const rows of [invitations, Object.values(positions), visits, memories, life]) {
    expect(rows[0]).toMatchObject({ time: expect.stringMatching(/^2026\/3\/3 12:0/) })
  }
})

test('dates take the place of free hours, by the clock: the town moves on only when somebody looks', async () => {
  const { rt, phone, town, run, use } = await openTown({ settings: { worldSystem: { enabled: true } } })
  await phone.advance(6.5 * HOUR_MS)
  await run(town.refreshCityMap())
  const { respond } = await rt.town.changes()
  for (const placeId of ['park', 'beach']) {
    const { invitations } = await run(town.cityInvite({ actorId: 'lin', placeId }))
    await run(respond({ id: invitations[invitations.length - 1]!.id, responder: 'lin', accept: true }))
  }
  const prompt = rt.prompts.buildChatPrompt('lin', '2026-03-03', { toolNames: ['shape_my_life'] })
  expect(prompt.match(/"title":"[^"]*/g)).toEqual(['"title":"挑一束放在家里的花', '"title":"整理一天并准备入睡'])
  const { life } = await use('lin', 'read_city_map')
  expect(life.map(({ title }: { title: string }) => title)).toEqual([
    '结束外出，回到自己的时间',
    '挑一束放在家里的花',
    '整理一天并准备入睡',
  ])
  const told: string[] = []
  for (const minutes of [0, 10, 10, 60, 20, 60, 660]) {
    await phone.advance(minutes * MINUTE_MS)
    const plans = /接下来的安排：(.*?)。/.exec(rt.town.prompt('lin'))?.[1]?.split('；') ?? []
    told.push([clockText(phone.clock.now()), town.getCityOuting('lin'), ...plans.slice(0, 3)].join('|'))
  }
  expect(told).toEqual([
    '18:30||现在到18:35结束外出，回到自己的时间@途中|18:50-19:50@公园|20:05-21:05@海边',
    '18:40|去公园的路上|18:50-19:50@公园|20:05-21:05@海边|21:05-22:50挑一束放在家里的花@花店',
    '18:50|公园|现在到19:50@公园|20:05-21:05@海边|21:05-22:50挑一束放在家里的花@花店',
    '19:50|去海边的路上|20:05-21:05@海边|21:05-22:50挑一束放在家里的花@花店|22:50-00:00整理一天并准备入睡@家',
    '20:10|海边|现在到21:05@海边|21:05-22:50挑一束放在家里的花@花店|22:50-00:00整理一天并准备入睡@家',
    '21:10||现在到22:50挑一束放在家里的花@花店|22:50-00:00整理一天并准备入睡@家',
    '08:10|',
  ])
})

test('a role at work knows when it will meet the user in the evening', async () => {
  const { rt, town, run, use } = await openTown({ settings: { worldSystem: { enabled: true } } })
  const { invitations } = await run(town.cityInvite({ actorId: 'lin', placeId: 'park' }))
  await use('lin', 'respond_city_invite', { invitationId: invitations[0]!.id, accept: true })
  expect(rt.town.prompt('lin')).toMatch(/安排：现在到(?:[^；]*；){4}18:50-19:50@公园。/)
})

test('a role does not take the user’s own shift for its plan', async () => {
  const { rt, phone, town, run, model } = await openTown({ settings: { worldSystem: { enabled: true } } })
  const shift = { title: '夜班', startAt: '2026-03-03T20:00', endAt: '2026-03-04T08:00' }
  await run(rt.request('/calendar-events', { method: 'POST', body: shift }))
  await run(town.refreshCityMap())
  const isOpen = /夜班（日历上的，你们一起的或只是用户自己的）/
  await phone.advance(7 * HOUR_MS)
  expect(rt.town.prompt('lin')).toMatch(isOpen)
  model.usual = () => ({ text: '{"come":false,"reason":"在忙"}' })
  await run(town.cityCheckin('park', 'public'))
  await phone.advance(MINUTE_MS)
  expect(model.asked.map(({ message }) => message).find((message) => message.includes('你的安排'))).toMatch(isOpen)
})

test('who has a role told where they are is there no more at breakfast', async () => {
  const { rt, phone, town, run } = await openTown()
  await run(town.cityCheckin('书店', 'public'))
  await phone.advance(11 * HOUR_MS)
  await run(town.cityCheckin('公园', 'public'))
  const told = () => /今天可见打卡：(.*?)。/.exec(rt.town.prompt('lin'))?.[1]
  expect(told()).toBe('12:00书店、23:00公园')
  await phone.advance(2 * HOUR_MS)
  expect(told()).toBe('23:00公园')
  await phone.advance(6 * HOUR_MS)
  expect(told()).toBeUndefined()
})

test('a reply that is written anew brings its card again, but asks nothing that the user has answered', async () => {
  const { rt, town, run, model, chat, cardsOf, contextOf } = await openTown()
  const { conversationId } = contextOf('lin')
  const invites = () => {
    const asking = { name: 'invite_to_city', arguments: { placeId: 'beach', note: '看海' } }
    model.answers.push({ toolCalls: [asking] }, { text: '来吗' })
  }
  invites()
  await chat('lin', '约我')
  const cards = cardsOf('lin')
  expect(cards).toHaveLength(1)
  const messageId = rt.conversations.conversationMessages(conversationId).find(({ content }) => content === '约我')!.id
  const askAnew = () => run(rt.turns.editMessageAndResend({ conversationId, messageId, content: '约我吧' }))
  invites()
  await askAnew()
  expect(cardsOf('lin')).toEqual(cards)

  await run(town.cityRespondInvitation(cards[0]!.invitationId!, false))
  invites()
  await askAnew()
  expect(cardsOf('lin')).toEqual([])
  expect(model.asked.pop()?.toolResults[0]).toContain('这份邀请已经处理过了')
})

test('a clock set back and a deleted role leave no ghosts behind, and no old visit counts as new', async () => {
  const { rt, town, run, chat, model, phone, use } = await openTown()
  await run(town.cityCheckin('cafe'))
  await use('su', 'city_arrive', { placeId: 'park' })
  const { now } = phone.clock
  phone.clock.now = () => now() - DAY_MS / 2
  expect((await run(town.refreshCityMap())).positions).toEqual({})
  await run(town.citySetPartner('lin'))
  await run(town.cityGrantTracking(true))
  phone.clock.now = now
  await chat('lin')
  expect(model.asked.pop()?.system).toMatch(/轨迹已授权(?!.*咖啡厅)/)

  await use('su', 'city_arrive', { placeId: 'park' })
  const { invitations } = await run(town.cityInvite({ actorId: 'su', placeId: 'beach' }))
  await use('su', 'respond_city_invite', { invitationId: invitations[0]!.id, accept: true })
  await run(rt.roles.deleteProfile('su'))
  const alone = await run(town.refreshCityMap())
  expect([alone.positions.su, alone.invitations[0]!.status]).toEqual([undefined, 'cancelled'])
  await phone.advance(40 * MINUTE_MS)
  expect((await run(town.refreshCityMap())).positions.su).toBeUndefined()
})

test('a card of the user holds for its role, or the message is refused', async () => {
  const { rt, town, run, chat, cardsOf } = await openTown()
  await run(town.cityInvite({ actorId: 'su', placeId: 'park', note: '走走' }))
  const { invitations } = await run(town.cityInvite({ actorId: 'su', placeId: 'park', note: '七点去走走' }))
  expect(invitations).toEqual([expect.objectContaining({ note: '七点去走走', status: 'pending' })])
  const invitationId = invitations[0]!.id
  const send = (cityCard: object, message = '一起去吗') =>
    run(rt.turns.chatStream({ message, cityCard: { placeId: '公园', ...cityCard } }))
  await expect(send({ invitationId })).rejects.toThrow('这份邀请不属于当前角色')
  await expect(send({ placeId: 'hotel' })).rejects.toThrow('这里尚未开放')
  await chat('su')
  await send({ invitationId, more: 1 })
  expect(rt.records.db().messages.flatMap(({ cityCard }) => cityCard ?? [])).toEqual([
    { placeId: 'park', invitationId },
  ])
  expect(cardsOf('lin')).toEqual([])
})

test('shared memories open hidden places for good, but not while the role is described as a minor', async () => {
  const { rt, town, run, use } = await openTown()
  const remember = (placeId: string) =>
    run(town.citySaveMemory({ placeId, actor: 'lin', title: placeId, content: '一起去过', shared: true }))
  const openTo = (viewer: string) =>
    rt.town
      .placesFor(viewer)
      .filter(({ district, locked }) => district === 'hidden' && !locked)
      .map(({ id }) => id)
  await use('lin', 'remember_city_place', { placeId: 'park', title: '散步', content: '走了很久', shared: true })
  expect(openTo('lin')).toEqual([])
  const proposal = town.getCityMap().memories[0]!
  await run(town.cityEditMemory(proposal.id, { status: 'saved' }))
  expect([openTo('lin'), openTo('user'), openTo('su')]).toEqual([
    ['private-cinema', 'camp'],
    ['private-cinema', 'camp'],
    [],
  ])
  for (const placeId of ['cafe', 'beach', 'books', 'tea']) await remember(placeId)
  expect(openTo('lin')).toHaveLength(5)
  await run(town.cityEditMemory(proposal.id, { delete: true }))
  expect(openTo('lin')).toHaveLength(5)

  const { invitations } = await run(town.cityInvite({ actorId: 'lin', placeId: 'hotel' }))
  await use('lin', 'respond_city_invite', { invitationId: invitations[0]!.id, accept: true })
  expect(town.getCityOuting('lin')).toBe('去酒店的路上')

  rt.roles.patchCharacter('lin', { prompt: '林，16岁，高中生' })
  expect(town.getCityOuting('lin')).toBe('')
  const { unlocks } = await run(town.cityCheckin('cafe'))
  expect([openTo('lin'), openTo('user'), unlocks]).toEqual([[], [], {}])
  rt.roles.patchCharacter('lin', { prompt: '林，30岁' })
  expect([openTo('lin'), openTo('user')].map(({ length }) => length)).toEqual([5, 5])
  await run(rt.roles.deleteProfile('lin'))
  await run(town.cityLeave())
  expect(openTo('user')).toHaveLength(5)
})

test('a town of a newer version is left alone, and silences nobody', async () => {
  const { rt, town, run, chat, model, toolNames, stored } = await openTown()
  const newer = { version: 2, enabled: true, districts: ['新城'] }
  rt.records.db().iosCity = newer
  expect(() => town.getCityMap()).toThrow('这份小城数据来自更新版本')
  await expect(run(town.cityCheckin('cafe'))).rejects.toThrow('这份小城数据来自更新版本')
  model.asked.length = 0
  await chat('lin')
  expect(model.asked).toHaveLength(1)
  expect(toolNames('lin')).not.toContain('read_city_map')
  expect(await stored()).toEqual(newer)
})

test('on an iPhone the talk decides which of the town’s tools come along', async () => {
  const { rt, town, run, contextOf, toolNames } = await openTown({ platform: 'ios' })
  const always = ['add_map_place', 'mark_place_visit', 'invite_to_city', 'read_city_map', 'city_arrive']
  const about = ['respond_city_invite', 'share_city_place', 'plan_city_life']
  // Outside a chat, where a tool that was offered would stay.
  const context = { ...contextOf('lin'), conversationId: '' }
  const alongWith = async (content: string, cityCard?: object) => {
    const offered = await run(rt.toolList.toolNamesForTurn([{ role: 'user', content, cityCard }], context))
    expect(offered).toEqual(expect.arrayContaining(always))
    return about.filter((name) => offered.includes(name))
  }
  expect(await alongWith('你好')).toEqual([])
  expect(await alongWith('明天有什么地方好玩')).toEqual(['share_city_place', 'plan_city_life'])
  expect(await alongWith('看', { placeId: 'cafe' })).toEqual(about)
  await run(town.cityInvite({ actorId: 'lin', placeId: 'cafe' }))
  expect(await alongWith('你好')).toEqual(['respond_city_invite'])

  expect(toolNames('lin')).not.toContain('request_city_tracking')
  await run(town.citySetPartner('lin'))
  expect(toolNames('lin')).toContain('request_city_tracking')
  expect(toolNames('su')).not.toContain('request_city_tracking')
  rt.roles.patchCharacter('lin', { prompt: '林，15岁' })
  expect(toolNames('lin')).not.toContain('request_city_tracking')
  await expect(run(town.citySetPartner('lin'))).rejects.toThrow('未成年')
  expect((await run(town.refreshCityMap())).partner.actorId).toBe('')
  rt.roles.patchCharacter('lin', { prompt: '林，30岁' })
  expect(town.getCityMap().partner.actorId).toBe('lin')
  const elsewhere = rt.toolList.listLocalTools({ ...contextOf('lin'), ownChat: false })
  expect(elsewhere.map(({ name }) => name)).not.toContain('read_city_map')
})

test('roles go where their days have them, and plan their free hours; hours that make no day stop nobody', async () => {
  const { rt, phone, town, run, use } = await openTown({ platform: 'ios' })
  await run(rt.worldDays.saveWorldSettings({ enabled: true, timezone: 'Asia/Shanghai' }))
  await run(rt.worldDays.saveWorldProfile({ workLocation: '琴房', workStart: '09:00', workEnd: '18:00' }, 'su'))
  await run(rt.worldDays.saveWorldProfile({ sleepStart: '09:00', sleepEnd: '08:00' }, 'lin'))
  // While it talks with the user, a role stays where it was.
  await phone.advance(10 * MINUTE_MS)
  const { positions, life } = await run(town.refreshCityMap())
  expect(positions.su).toMatchObject({ placeId: 'office', source: 'life' })

  const evening = life.su!.find(({ editable }) => editable)!
  const plan = { entryId: evening.id, placeId: 'wheel', title: '坐摩天轮', description: '想看夜景' }
  const answer = await use('su', 'plan_city_life', plan)
  expect(answer.life).toContainEqual(expect.objectContaining({ id: evening.id, title: '坐摩天轮', location: '摩天轮' }))
  await expect(use('su', 'plan_city_life', { ...plan, entryId: life.su![0]!.id })).rejects.toThrow('请先查看')

  await phone.advance(evening.startAt - phone.clock.now() + MINUTE_MS)
  expect((await run(town.refreshCityMap())).positions.su).toMatchObject({ placeId: 'wheel', until: evening.endAt })
})
