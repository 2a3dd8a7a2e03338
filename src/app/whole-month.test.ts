import { expect, test } from 'vitest'
import { startWithRoles } from '#dev/phone/apps/test-roles'
import { runOfferedTool } from '#dev/phone/apps/test-tools'
import type { ChatMessage } from '#src/agent/types'

const MINUTE = 60_000
const START = new Date(2026, 2, 1, 8).getTime()

test('for a month, a role that is written to seven times a day eats, sleeps, keeps its plans and looks back once', async () => {
  const { rt, phone, model } = await startWithRoles({
    platform: 'android',
    now: START,
    settings: { worldSystem: { enabled: true, startedAt: START, modelReflectionEnabled: true } },
  })
  // Everything else that looks at the clock would make a month long.
  let now = START
  phone.clock.now = () => now
  const lookBacks: string[] = []
  model.usual = ({ system, message }) => {
    if (system.startsWith('你是 林，正在以第一人称写下')) {
      lookBacks.push(`${JSON.parse(message).localDate} ${new Date(now).getHours()}`)
    }
    return { text: '静'.repeat(300) }
  }
  const today = () => rt.worldDays.timelineOf({ characterId: 'lin' })!
  const planEvening = async () => {
    // Whoever looks into the life room has the day made at once.
    await phone.finish(rt.worldDays.runWorldSchedule({ forceToday: true, notify: false }))
    const { id: entryId } = today().entries.findLast(({ activityType }) => activityType === 'personal')!
    const activities = [{ entryId, title: '去听现场', location: '海边' }]
    const context = { roleId: 'lin', conversationId: 'c', ownChat: true }
    await phone.finish(runOfferedTool(rt, 'shape_my_life', { activities }, context))
  }
  const write = () => {
    const fields = { id: `m${now}`, conversationId: 'c', characterId: 'lin', role: 'user', content: '吃饭了吗' }
    rt.messages.append({ ...fields, createdAt: now } as ChatMessage)
  }

  for (let day = 0; day < 30; day += 1) {
    for (const minute of [0, 80, 250, 420, 630, 740, 935]) {
      now = START + (day * 24 * 60 + minute) * MINUTE
      await phone.finish(rt.worldDays.runWorldSchedule())
      if (!minute) await planEvening()
      write()
    }
    await phone.advance(1000)
    const done = today().entries.map(({ title }) => title)
    expect(done.join()).toMatch(/睡眠.*早餐.*晚餐.*去听现场.*准备入睡/)
  }
  const { timelines } = rt.records.db().worldSystem
  const dates = timelines.flatMap(({ characterId, localDate }) => (characterId === 'lin' ? localDate : []))
  expect(dates.length).toBe(30)
  expect(lookBacks).toEqual(dates.map((date) => `${date} 23`))
})
