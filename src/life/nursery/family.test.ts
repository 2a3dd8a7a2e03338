import { expect, test } from 'vitest'
import { type RolesOptions, startWithRoles } from '../../../dev/phone/apps/test-roles'

const startWithBaby = async (options?: RolesOptions) => {
  const app = await startWithRoles(options)
  await app.phone.finish(app.rt.nursery.createBabyProfile({ coParentCharacterId: 'lin', name: '糯糯' }))
  return app
}

test('nobody has a child with a minor, but one may come to live with them', async () => {
  const { rt, phone } = await startWithRoles({ lin: { prompt: '十六岁的高中生' } })
  const welcome = (origin: string) =>
    phone.finish(rt.nursery.createBabyProfile({ coParentCharacterId: 'lin', name: '糯糯', origin }))
  await expect(welcome('incubation')).rejects.toThrow('和 TA 不能选「一起孕育」')
  expect(await welcome('adoption')).toMatchObject({ origin: 'adoption' })
})

test('what roles remember of a baby makes nobody a minor, and hides no one who is', async () => {
  const { rt, phone } = await startWithBaby()
  const makesMinor = async (memory: string) => {
    rt.records.db().memoryEntries = []
    await phone.finish(rt.memories.remember('lin', 'import', [memory]))
    return rt.roles.isWithMinor('lin')
  }
  for (const memory of [
    '用户和我一起养了一个宝宝，叫糯糯',
    '我和用户的宝宝叫糯糯，今年两岁',
    '我和小满一起照顾糯糯，她现在两岁半',
    '我是糯糯的爸爸，她今年三岁',
    '用户要给1岁的宝宝买奶粉',
    '用户给糯糯喂了奶，糯糯才四个月',
    '今天用户陪糯糯过了两岁生日，糯糯上幼儿园了',
    '糯糯还未成年，要好好保护',
    '宝宝叫糯糯，2026年12月27日出生',
    'Our baby 糯糯 is 2 years old now',
  ]) {
    expect(await makesMinor(memory), memory).toBe(false)
  }
  for (const memory of [
    '用户今年8岁，喜欢和糯糯玩',
    '用户15岁，和我养了糯糯',
    '糯糯睡着了，用户说她今年十六岁',
    '我今年3岁，是糯糯的哥哥',
  ]) {
    expect(await makesMinor(memory), memory).toBe(true)
  }
})

test('while the talk is of the baby, nothing tells the role of desire', async () => {
  const { rt, model, chat } = await startWithBaby({
    platform: 'android',
    settings: { desireAdultConfirmed: true },
    lin: { embodiedEnabled: true },
  })
  rt.controllers.registerDeviceController({ isConnected: () => true } as never)
  rt.records.settings().bleDevice.aiControlEnabled = true
  const libido = () => rt.roles.requireRole('lin').character.embodiedState.drives.libido
  const before = libido()
  const told = async (message: string) => {
    model.usual = () => ({ text: '好。<desire delta="+9" event="none" note=""/>' })
    await chat('lin', message)
    const { system, tools } = model.asked.at(-1)!
    return [/欲望|贴近/.test(system), tools.some(({ name }) => name === 'control_device')]
  }
  expect(await told('抱抱糯糯，摸摸她的小手')).toEqual([false, false])
  expect([libido() <= before, rt.roles.requireRole('lin').character.desireState]).toEqual([true, undefined])
  for (const message of ['我回来了', '今天下雨', '抱抱你']) await chat('lin', message)
  expect(await told('在吗')).toEqual([true, true])
})
