import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createTestRuntime } from '#dev/phone/apps/test-runtime'
import { eventually as soon } from '#dev/phone/eventually'
import { passUntil } from '#dev/phone/test-clock'
import {
  COMPANION_ADDRESS,
  COMPANION_TOKEN,
  type PracticeCompanionServer,
  startCompanionServer,
} from '#dev/services/companion/server'
import { createRuntime } from '#src/app/create-runtime'
import type { HttpFetch } from '#src/platform/phone'
import { SETTINGS_STORE_KEY } from '#src/runtime/records/records'
import { createRelationsMembers } from '../members'
import { validateStarCard } from './star-card-rules'

let server: PracticeCompanionServer
beforeEach(async () => {
  server = await startCompanionServer()
})
afterEach(() => server.close())

const moment = { title: '第一场雪', body: '在车站等了四十分钟。', cardDate: '2026-01-20', tags: ['冬天'] }

const openMap = async (serverPush: object = { baseUrl: `${COMPANION_ADDRESS}/`, token: COMPANION_TOKEN }) => {
  const profiles = ['lin', 'su'].map((id) => ({ id, character: { name: id } }))
  const { rt, phone } = createTestRuntime({
    platform: 'android',
    answers: { http: server.http },
    stored: { [SETTINGS_STORE_KEY]: { profiles, serverPush } },
  })
  const after = <T>(work: Promise<T>) => passUntil(phone, work)
  const eventually = (check: () => unknown) => after(soon(check))
  await after(rt.startUp.ready())
  return {
    rt,
    phone,
    map: createRelationsMembers(rt),
    after,
    /** Until the server has been told everything. */
    rest: () =>
      eventually(() => {
        const { starMapCards, starMapDeletions } = rt.records.db()
        expect([...starMapCards.filter(({ unsent }) => unsent), ...starMapDeletions]).toEqual([])
      }),
    eventually,
    light: (args: object) =>
      after(
        rt.joins.tools
          .find(({ name }) => name === 'create_star_card')!
          .run(args as Record<string, unknown>, { roleId: 'lin', conversationId: 'c' }),
      ),
    onServer: async () => {
      const { cards } = await after(rt.companionServer.request('/v1/star-map?characterId=lin'))
      return (cards as { title: string }[]).map(({ title }) => title)
    },
  }
}

/** The server answers, but its answers come when the test says so. */
const holdBack = (http: HttpFetch) => {
  const waiting: (() => void)[] = []
  return {
    http: async (url: string, init?: RequestInit) => {
      const response = await http(url, init)
      await new Promise<void>((resolve) => waiting.push(resolve))
      return response
    },
    waiting,
    letThrough: () => {
      for (const go of waiting.splice(0)) go()
    },
  }
}

test('a card has a title, a text, a day that exists, and a few short tags', () => {
  const errorsOf = (fields: object) => validateStarCard({ ...moment, ...fields }).errors
  const tag = '十六个字的标签可以再多一个字就不行'
  const cases: [object, RegExp | null][] = [
    [{ cardDate: '2024-02-29', tags: undefined }, null],
    [{ cardDate: '2025-02-29' }, /YYYY-MM-DD/],
    [{ cardDate: '2025-13-01' }, /YYYY-MM-DD/],
    [{ cardDate: '2025-1-1' }, /YYYY-MM-DD/],
    [{ title: ' ' }, /^标题不能为空$/],
    [{ title: '字'.repeat(61) }, /标题最长 60 字/],
    [{ body: '字'.repeat(1001) }, /正文最长 1000 字/],
    [{ tags: '冬天' }, /标签最多 8 个/],
    [{ tags: Array(9).fill('冬') }, /标签最多 8 个/],
    [{ tags: [tag.slice(0, 16)] }, null],
    [{ tags: [tag.padEnd(17, '字')] }, /标签最多 8 个/],
  ]
  for (const [fields, message] of cases) {
    if (message) expect(errorsOf(fields).join()).toMatch(message)
    else expect(errorsOf(fields)).toEqual([])
  }
})

test("a role lights five stars a day at most, by China's clock, also when some are deleted", async () => {
  const { rt, map, phone, after, light } = await openMap({})
  await phone.advance(new Date('2026-03-02T23:30:00+08:00').getTime() - phone.clock.now())
  for (const title of ['一', '二', '三', '四', '五']) await light({ title, text: '记下', tags: ['约定'] })
  expect(map.starMapList()[0]).toMatchObject({ cardDate: '2026-03-02', source: 'tool', characterId: 'lin' })
  await after(map.starMapDelete(map.starMapList()[0]!.id))
  await expect(light({ title: '六', text: '记下' })).rejects.toThrow('今天的星图已经记下 5 张卡片了')
  await phone.advance(3_600_000)
  await light({ title: '六', text: '记下', date: '' })
  const prompt = rt.prompts.buildChatPrompt('lin', '2026-03-03', { toolNames: ['create_star_card'] })
  expect(prompt).toMatch(/现在上面有 5 颗星星.*\n- 2026-03-03 六：记下\n- 2026-03-02 /)
  await expect(light({ title: '', text: '记下' })).rejects.toThrow('星图卡片没有记下来：标题不能为空。')
})

test('the same call of a role makes one card', async () => {
  const { rt, after } = await openMap({})
  const star = { characterId: 'lin', toolCallId: 'call', args: { title: '约定', text: '去看海' } }
  const { card } = await after(rt.starMapStore.applyTool(star))
  expect(await rt.starMapStore.applyTool(star)).toEqual({ card, created: false })
  const other = { ...star, args: { ...star.args, text: '去看山' } }
  await expect(rt.starMapStore.applyTool(other)).rejects.toMatchObject({ code: 'CONFLICT' })
})

test('the map is the active role’s, newest day first', async () => {
  const { rt, map, after } = await openMap({})
  for (const [title, cardDate] of [
    ['旧', '2025-05-01'],
    ['新', '2026-01-01'],
    ['同日', '2025-05-01'],
  ] as const) {
    await after(map.starMapCreate({ ...moment, title, cardDate }))
  }
  expect(map.starMapList().map(({ title }) => title)).toEqual(['新', '同日', '旧'])
  const prompt = rt.prompts.buildChatPrompt('lin', '2026-03-03', { toolNames: ['create_star_card'] })
  expect(prompt, 'its "I" is not the role').toContain('- 2026-01-01 新（用户写的）：')
  const { id } = map.starMapList()[0]!
  await after(rt.roles.switchProfile('su'))
  expect(map.starMapList()).toEqual([])
  await expect(map.starMapUpdate(id, { title: '她的' })).rejects.toThrow('这张星图卡片不存在')
  await expect(map.starMapDelete(id)).rejects.toThrow('这张星图卡片不存在')
  expect(await map.starMapPull()).toEqual({ ok: false, skipped: true })
})

test('the server has what the map has, whatever happens while an answer is on its way', async () => {
  const { rt, map, phone, after, rest, eventually, light, onServer } = await openMap()
  const slow = holdBack(server.http)
  phone.answers.http = slow.http
  const kept = await after(map.starMapCreate(moment))
  const dropped = await after(map.starMapCreate({ ...moment, title: '吵架' }))
  await eventually(() => expect(slow.waiting).toHaveLength(2))
  await after(map.starMapUpdate(kept.id, { title: '第一场雪，他没带伞' }))
  await after(map.starMapDelete(dropped.id))
  phone.answers.http = server.http
  await after(map.starMapPull())
  slow.letThrough()
  await rest()
  expect(map.starMapList().map(({ title }) => title)).toEqual(['第一场雪，他没带伞'])
  await light({ title: '约定', text: '去看海' })
  await rest()
  expect(await onServer()).toEqual(['第一场雪，他没带伞', '约定'])
  expect(rt.records.db().starMapDeletions).toEqual([])
})

test('without a network nothing is lost: not an edit, and not a farewell', async () => {
  const { map, phone, after, rest, onServer } = await openMap()
  const kept = await after(map.starMapCreate(moment))
  const dropped = await after(map.starMapCreate({ ...moment, title: '吵架' }))
  await rest()
  phone.setOnline(false)
  vi.spyOn(console, 'warn').mockReturnValue()
  // The phone's clock is late: to the server its old text looks newer than the edit.
  await after(map.starMapUpdate(kept.id, { title: '雪停了' }))
  await after(map.starMapDelete(dropped.id))
  await after(map.starMapCreate({ ...moment, title: '和好' }))
  expect(await after(map.starMapPull())).toMatchObject({ ok: false })
  phone.setOnline(true)
  expect(await after(map.starMapPull())).toEqual({ ok: true })
  expect(map.starMapList().map(({ title }) => title)).toEqual(['和好', '雪停了'])
  await rest()
  expect(await onServer()).toEqual(['雪停了', '和好'])
})

test('a deletion that the server refuses holds back no other', async () => {
  const { http } = server
  let refused: string | undefined
  server.http = async (url, init) => {
    if (init?.method === 'DELETE') refused ??= url
    return url === refused ? new Response('{}', { status: 500 }) : http(url, init)
  }
  const { map, after, rest, eventually, onServer } = await openMap()
  vi.spyOn(console, 'warn').mockReturnValue()
  const cards = [await after(map.starMapCreate(moment)), await after(map.starMapCreate({ ...moment, title: '吵架' }))]
  await rest()
  for (const { id } of cards) await after(map.starMapDelete(id))
  await eventually(async () => expect(await onServer()).toEqual(['第一场雪']))
})

test('a pull brings what another phone has written, and nothing that cannot be shown', async () => {
  const first = await openMap()
  const { id } = await first.after(first.map.starMapCreate(moment))
  await first.rest()
  const { serverId } = first.map.starMapList()[0]!
  const odd = { requestId: 'odd', characterId: 'lin', title: 5, body: null, cardDate: '2026-01-01' }
  await first.after(first.rt.companionServer.request('/v1/star-map', { method: 'POST', body: odd }))

  const second = await openMap()
  const third = await openMap({})
  const twin = await third.after(third.map.starMapCreate(moment))
  await third.after(third.rt.saveSettings({ serverPush: first.rt.records.getSettings().serverPush }))
  for (const { map, after } of [second, third]) await after(map.starMapPull())
  expect(second.map.starMapList()).toMatchObject([{ ...moment, source: 'synced', serverId }])
  expect(third.map.starMapList()).toMatchObject([{ id: twin.id, source: 'user', serverId }])

  await second.after(second.map.starMapUpdate(second.map.starMapList()[0]!.id, { title: '雪' }))
  await second.rest()
  await first.after(first.map.starMapPull())
  expect(first.map.starMapList()).toMatchObject([{ id, title: '雪' }])
})

test('a server that gives the same ids anew changes no star of another one, and hears nothing of it', async () => {
  const hostClock = vi.spyOn(Date, 'now').mockReturnValue(0)
  const { rt, map, after, rest, eventually, onServer } = await openMap()
  const connect = (token: string) =>
    after(rt.saveSettings({ serverPush: { ...rt.records.settings().serverPush, token } }))
  const titles = () => map.starMapList().map(({ title }) => title)
  const edited = await after(map.starMapCreate(moment))
  const dropped = await after(map.starMapCreate({ ...moment, title: '吵架' }))
  await rest()

  await connect(server.account('anew').token)
  const body = { ...moment, requestId: 'other', characterId: 'lin', title: '看海' }
  await after(rt.companionServer.request('/v1/star-map', { method: 'POST', body }))
  hostClock.mockRestore()
  await after(map.starMapPull())
  expect(new Set(map.starMapList().map(({ serverId }) => serverId)).size).toBe(2)
  await after(map.starMapUpdate(edited.id, { title: '雪停了' }))
  await after(map.starMapDelete(dropped.id))
  await after(map.starMapPull())
  expect([titles(), await onServer()]).toEqual([['看海', '雪停了'], ['看海']])

  await connect(COMPANION_TOKEN)
  await after(map.starMapPull())
  await eventually(async () => expect(await onServer()).toEqual(['雪停了']))
  expect(titles()).toEqual(['看海', '雪停了'])
})

test('stars of an older version belong to the server that is connected at the next start', async () => {
  const { rt, map, phone, after, rest } = await openMap()
  const { id } = await after(map.starMapCreate(moment))
  await rest()
  for (const card of rt.records.db().starMapCards) delete card.serverPlace
  await after(rt.records.persistDb())

  const later = phone.restart()
  const next = createRuntime(later)
  await passUntil(later, next.startUp.ready())
  await passUntil(later, next.starMap.starMapUpdate(id, { title: '雪停了' }))
  await soon(() => expect(server.requests.at(-1)).toMatchObject({ body: { title: '雪停了' } }))
})

test('the token goes out over https only', async () => {
  const { map, after, rest } = await openMap({ baseUrl: 'http://companion.test', token: COMPANION_TOKEN })
  await after(map.starMapCreate(moment))
  expect(await map.starMapPull()).toEqual({ ok: false, skipped: true })
  await rest()
  expect(server.requests).toEqual([])
})
