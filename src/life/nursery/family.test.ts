import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { type RolesOptions, startWithRoles } from '#dev/phone/apps/test-roles'
import { buildProactiveProfiles } from '#src/presence/android/proactive-profiles'
import { momentSystemText } from '#src/social/moments/role-voice'

const startWithBaby = async (options: RolesOptions, name = '糯糯') => {
  const app = await startWithRoles(options)
  await app.phone.finish(app.rt.nursery.createBabyProfile({ coParentCharacterId: 'lin', name }))
  return app
}

test('nobody has a child with a minor, but one may come to live with them', async () => {
  const { rt, phone } = await startWithRoles({ lin: { prompt: '十六岁的高中生' } })
  const welcome = (origin: string) =>
    phone.finish(rt.nursery.createBabyProfile({ coParentCharacterId: 'lin', name: '糯糯', origin }))
  await expect(welcome('incubation')).rejects.toThrow('和 TA 不能选「一起孕育」')
  expect(await welcome('adoption')).toMatchObject({ origin: 'adoption' })
})

test('a parent knows of the child wherever it speaks, but not beside desire or for other people', async () => {
  const { rt } = await startWithBaby({})
  const told = (roleId: string) => [
    rt.memories.lastLinesOf(roleId, 6),
    rt.memories.fittingLinesOf(roleId),
    rt.memories.lastLinesOf(roleId, 6, { namesChild: false }),
  ]
  const line = '- 你和小满一起养着一个宝宝，叫「糯糯」。'
  expect([told('lin'), told('su')]).toEqual([
    [[line], [line], []],
    [[], [], []],
  ])
  const inPost = (userName: string) =>
    momentSystemText(rt, rt.roles.requireRole('lin'), { userName, memoryLines: 6, task: [] }).includes('糯糯')
  expect([inPost(''), inPost('海边的人')]).toEqual([true, false])

  const whileClosed = async (level: number) => {
    const app = await startWithBaby({
      platform: 'android',
      settings: { desireAdultConfirmed: true, serverPush: { showPreview: true } },
    })
    Object.assign(app.rt.roles.requireRole('lin').character, { desireState: { level, updatedAt: 1 } })
    const { system = '' } = buildProactiveProfiles(app.rt).find(({ id }) => id === 'lin') ?? {}
    return [system.includes('【你此刻的惦念】'), system.includes('糯糯')]
  }
  expect([await whileClosed(65), await whileClosed(0)]).toEqual([
    [true, false],
    [false, true],
  ])
})

test('a parent has the tools for the child, whatever the family calls it', async () => {
  const { rt } = await startWithBaby({ platform: 'ios' })
  const offered = async (roleId: string) => {
    const talk = [{ role: 'user' as const, content: '小祖宗今天闹不闹' }]
    const names = await rt.toolList.toolNamesForTurn(talk, { roleId, conversationId: '' })
    return names.filter((name) => name.includes('baby'))
  }
  expect(await offered('lin')).toEqual(['get_baby_status', 'care_for_baby', 'record_baby_moment', 'read_baby_memories'])
  expect(await offered('su')).toEqual([])
})

/** The role remembers these of the user and of itself; answers those that tell of a minor. */
const tellingOfMinors = async (memories: string[], { babyName = '糯糯', now = Date.UTC(2026, 11, 26) } = {}) => {
  const { rt, phone } = await startWithBaby({ now }, babyName)
  const telling: string[] = []
  for (const memory of memories) {
    rt.records.db().memoryEntries = []
    await phone.finish(rt.memories.remember('lin', 'import', [memory]))
    if (rt.roles.isWithMinor('lin')) telling.push(memory)
  }
  return telling
}

// Whoever was born in 2010 grows up.
beforeAll(() => void vi.setSystemTime('2026-06-01'))
afterAll(() => void vi.useRealTimers())

test('what roles remember of a baby makes nobody a minor', async () => {
  const ofBaby = [
    '用户和我一起养了一个宝宝，叫糯糯',
    '我和用户的宝宝叫糯糯，今年两岁',
    '我和用户的宝宝叫糯糯，是个女孩，2026年12月26日出生',
    '我和小满一起照顾糯糯，她现在两岁半',
    '我是糯糯的爸爸，她今年三岁',
    '用户要给1岁的宝宝买奶粉',
    '用户给糯糯喂了奶，糯糯才四个月',
    '今天用户陪糯糯过了两岁生日，糯糯上幼儿园了',
    '糯糯还未成年，要好好保护',
    'Our baby 糯糯 is 2 years old now',
  ]
  expect(await tellingOfMinors(ofBaby)).toEqual([])
})

test('no minor hides behind the baby, whatever it is called', async () => {
  const ofMinors = [
    '用户今年8岁，喜欢和糯糯玩',
    '用户15岁，和我养了糯糯',
    '糯糯睡着了，用户说她今年十六岁',
    '用户是个14岁的宝宝',
    '用户是十四岁宝宝',
    '用户喜欢糯糯，今年十 四岁',
    '用户喜欢糯糯，她2012年出生',
    '用户喜欢糯糯，她今年三岁，我今年15岁',
    '用户喜欢糯糯，用户很乖，今年4岁',
    '我是糯糯的哥哥，今年4岁',
    '我和糯糯一样，今年4岁',
  ]
  expect(await tellingOfMinors(ofMinors)).toEqual(ofMinors)
  for (const babyName of ['1', '十', '用户', '我', '.*']) {
    const told = ['用户今年14岁', '用户今年十四岁', '我今年4岁']
    expect(await tellingOfMinors(told, { babyName }), babyName).toEqual(told)
  }
  const born = ['用户喜欢糯糯，2012年出生']
  expect(await tellingOfMinors(born, { now: Date.UTC(2012, 5) })).toEqual(born)
})

const ADULTS_ONLY = /欲望|情欲|贴近|身体的渴望/

test('beside the child nothing is said of desire, and an endearment ends nothing', async () => {
  const { rt, phone, model, chat } = await startWithBaby({
    platform: 'android',
    settings: { desireAdultConfirmed: true, aiPhoneEnabled: true },
    lin: { embodiedEnabled: true },
  })
  rt.controllers.registerDeviceController({ isConnected: () => true } as never)
  rt.records.settings().bleDevice.aiControlEnabled = true
  const role = () => rt.roles.requireRole('lin').character
  const asked = () => {
    const { system, tools } = model.asked.at(-1)!
    return [ADULTS_ONLY.test(system + JSON.stringify(tools)), tools.some(({ name }) => name === 'control_device')]
  }
  const told = async (message: string, text = '好。') => {
    model.usual = () => ({ text: `${text}<desire delta="+9" event="none" note=""/>` })
    await chat('lin', message)
    return asked()
  }
  const talkOfRain = async () => {
    model.usual = () => ({ text: '好。' })
    for (const message of ['我回来了', '今天下雨', '还在下']) await chat('lin', message)
  }
  const before = role().embodiedState.drives.libido
  expect(await told('糯糯醒了')).toEqual([false, false])
  expect(await told('摸摸她的小手')).toEqual([false, false])
  await chat('lin', '糯糯又睡了')
  await phone.finish(rt.proactive.proactiveReply({ instruction: '到家了' }))
  expect(asked()).toEqual([false, false])
  expect([role().embodiedState.drives.libido <= before, role().desireState]).toEqual([true, undefined])

  await talkOfRain()
  expect(await told('宝宝，想你了', '糯糯刚睡着。')).toEqual([true, true])
  expect(role().desireState).toBeUndefined()
  await talkOfRain()
  expect(await told('宝宝，想你了', '我也想你，宝宝。')).toEqual([true, true])
  expect(await told('宝宝今天好甜')).toEqual([true, true])
  expect(role().desireState!.level).toBeGreaterThan(0)
})
