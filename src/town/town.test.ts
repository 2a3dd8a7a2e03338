import { expect, test } from 'vitest'
import { type RolesOptions, startWithRoles } from '../../dev/phone/apps/test-roles'
import { runOfferedTool } from '../../dev/phone/apps/test-tools'
import { MINUTE_MS } from '../runtime/basics/date-rules'
import { DB_STORE_KEY } from '../runtime/records'
import { createTownMembers } from './members'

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
