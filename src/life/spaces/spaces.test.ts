/*
 * Runs rooms and nurseries on a test runtime for Android, with the test phone's clock and a file
 * write that can be made to fail. The cases go through the public calls and then compare what is
 * read back, and two of them also look at the stored data. Each case builds its own runtime, so no
 * state passes from one to the next, but the steps inside a case build on each other.
 */
import { expect, test } from 'vitest'
import { createTestRuntime } from '#dev/phone/apps/test-runtime'
import { DAY_MS } from '#src/runtime/basics/date-rules'
import { normalizeBabySystem } from '../baby-rules'

const start = async () => {
  const { rt, phone } = createTestRuntime({ platform: 'android' })
  await phone.finish(rt.startUp.ready())
  return { rt, phone, roleId: rt.roles.activeRoleId(), spaces: rt.spaces }
}

/**
 * Puts one newborn and one event straight into the stored baby data. The birth time is counted
 * back from the test clock, so `ageInDays` is the real age while the confirmed stage stays
 * newborn.
 */
const startWithBaby = async (ageInDays: number) => {
  const app = await start()
  const { rt, phone } = app
  const now = phone.clock.now()
  const event = { id: 'smile', babyId: 'bo', type: 'MILESTONE_REACHED', occurredAt: now, payload: { title: '笑了' } }
  rt.records.db().babySystem = normalizeBabySystem(
    { babies: [{ id: 'bo', stage: 'newborn', bornAt: now - ageInDays * DAY_MS }], events: [event] },
    { now, timeZone: 'UTC' },
  )
  // The baby is looked up at each call, so a birth time changed later in a test counts. Rounding
  // takes away fractions of a day.
  const growthAge = () => Math.round(rt.spaces.growthPolicy(rt.records.db().babySystem.babies[0]!)!.growthAgeDays)
  return { ...app, growthAge }
}

test('neighbours in the roster live in different rooms, and each keeps only what is its own', async () => {
  const { rt, phone, roleId, spaces } = await start()
  const others = []
  for (let at = 0; at < 3; at += 1) others.push((await phone.finish(rt.roles.createProfile())).activeProfileId)
  // There are three styles, so the fourth role, at place 3, gets 3 % 3 = 0 and is back at the
  // first.
  expect([roleId, ...others].map((id) => spaces.getLifeRoom(id).style)).toEqual(['quiet', 'vivid', 'wood', 'quiet'])

  await phone.finish(
    spaces.saveLifeRoom(roleId, { title: '字'.repeat(50), reading: ' 海边 ', photo: 'data:image/png;base64,AA==' }),
  )
  const room = await phone.finish(spaces.saveLifeRoom(roleId, { music: '雨声', photo: '' }))
  expect(room).toMatchObject({ title: '字'.repeat(40), reading: '海边', music: '雨声', photo: '' })
  expect(spaces.getLifeRoom(others[0]!).reading).toBe('')

  await phone.finish(rt.roles.deleteProfile(roleId))
  // Only the deleted role ever had a room saved. Reading the rooms of the others has stored
  // nothing, so no entry is left.
  expect(rt.records.db().iosSpaces?.rooms).toEqual({})
})

test('a photo that is too large or no picture changes nothing, nor does a save that fails', async () => {
  const { phone, roleId, spaces } = await start()
  // The prefix `data:image/jpeg;base64,` has 23 characters, so the whole text is 900,001 long, one
  // over the limit, and otherwise well formed.
  const tooLarge = `data:image/jpeg;base64,${'A'.repeat(900_001 - 23)}`
  for (const photo of [tooLarge, 'data:image/gif;base64,AA==', 'https://example.com/a.png']) {
    await expect(phone.finish(spaces.saveLifeRoom(roleId, { title: '不', photo }))).rejects.toThrow('请选择较小的照片')
  }
  await expect(phone.finish(spaces.saveLifeRoom('gone', {}))).rejects.toThrow('角色不存在')
  phone.native.fail({ method: 'writeFile', how: 'reject', error: { message: '空间不足' } })
  await expect(phone.finish(spaces.saveLifeRoom(roleId, { title: '不' }))).rejects.toThrow('空间不足')
  expect(spaces.getLifeRoom(roleId).title).toBe('')
})

test('a baby grows no further than the stage that was confirmed, and a hold stops it', async () => {
  const { rt, phone, spaces, growthAge } = await startWithBaby(200)
  expect(growthAge()).toBe(89)
  // Both calls expect newborn. They run in turn, so the second finds the baby already an infant
  // and is rejected instead of skipping a stage.
  const confirmed = await phone.finish(
    Promise.allSettled([spaces.advanceNurseryStage('bo', 'newborn'), spaces.advanceNurseryStage('bo', 'newborn')]),
  )
  expect(confirmed.map(({ status }) => status)).toEqual(['fulfilled', 'rejected'])
  expect(growthAge()).toBe(200)

  await phone.finish(spaces.saveNursery('bo', { hold: true, outfit: 'stars' }))
  // A month goes by.
  rt.records.db().babySystem.babies[0]!.bornAt -= 30 * DAY_MS
  expect(growthAge()).toBe(200)
  expect(await phone.finish(spaces.advanceNurseryStage('bo', 'infant'))).toMatchObject({ hold: false, outfit: 'stars' })
  // The move to toddler ended the hold, so the real age of 230 days counts again and is raised to
  // 365, where that stage begins.
  expect(growthAge()).toBe(365)
  await phone.finish(spaces.advanceNurseryStage('bo', 'toddler'))
  await expect(phone.finish(spaces.advanceNurseryStage('bo', 'child'))).rejects.toThrow('已经是最后一个成长阶段')
})

test('only what really happened can be kept, and each of it once', async () => {
  const { rt, phone, spaces } = await startWithBaby(10)
  await expect(phone.finish(spaces.saveBabyKeepsake('bo', 'dream', ''))).rejects.toThrow('只能收藏实际发生的宝宝记录')
  await phone.finish(spaces.saveBabyKeepsake('bo', 'smile', '第一次'))
  await phone.finish(spaces.saveBabyKeepsake('bo', 'smile', '第一次笑'))
  // The keepsake holds its own copy of the event, so it outlives the list it was taken from.
  rt.records.db().babySystem.events = []
  expect(spaces.getNursery('bo').keepsakes).toMatchObject([{ note: '第一次笑', payload: { title: '笑了' } }])
})
