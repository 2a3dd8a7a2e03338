import { expect, test } from 'vitest'
import { type RolesOptions, startWithRoles } from '#dev/phone/apps/test-roles'
import { passUntil } from '#dev/phone/test-clock'
import type { WorldTimeline } from '../types'
import { isTimeToLookBack } from './reflection-rules'

const TODAY = '2026-03-03'
const text = (length: number, sign = '静') => ({ text: sign.repeat(length) })

const startDay = async (options: RolesOptions = {}) => {
  const app = await startWithRoles({
    settings: { worldSystem: { enabled: true, modelReflectionEnabled: true, startedAt: 1 } },
    ...options,
  })
  const { rt, phone } = app
  // A whole day, without the automatic reflection.
  await phone.finish(rt.worldDays.runWorldSchedule({ forceToday: true, notify: false }))
  return {
    ...app,
    today: () => rt.worldDays.timelineOf({ localDate: TODAY })!,
    write: () => phone.finish(rt.worldReflections.generateWorldTimelineReflection({ localDate: TODAY })),
    /** Something happens that belongs into the day. */
    patchDay: () => rt.worldDays.replaceTimeline({ ...rt.worldDays.timelineOf()!, version: 2 }),
    lines: () => rt.memories.linesOf('lin').map(({ content }) => content),
  }
}

test('a role writes about its day once for each version, from the bare facts', async () => {
  const { model, phone, rt, today, write, patchDay, lines } = await startDay()
  model.answers.push(text(500), { text: `“今日想说”：${'静'.repeat(100)}` })
  expect(await write()).toMatchObject({ enabled: true, reflection: { status: 'ready', text: '静'.repeat(100) } })
  const asked = model.asked.filter(({ system }) => system.includes('今日想说'))
  expect(asked).toHaveLength(2)
  expect(asked[1]!.system).toContain('请重新写一篇')
  expect(asked[0]!.tools).toEqual([])
  expect(JSON.parse(asked[0]!.message)).toMatchObject({ localDate: TODAY, moments: { length: 5 } })
  expect(asked[0]!.message).not.toMatch(/startAt|description|\d\d:\d\d/)
  expect(lines()).toEqual([`${TODAY} 的归档自述：${'静'.repeat(100)}`])

  expect(await write()).toMatchObject({ reused: true })
  patchDay()
  model.answers.push(text(300, '暖'))
  await write()
  expect(today().reflection).toMatchObject({ text: '暖'.repeat(300), timelineVersion: 2 })
  expect(lines()).toEqual([`${TODAY} 的归档自述：${'暖'.repeat(160)}`])

  // What was written at first is not lost with the second attempt.
  rt.worldDays.replaceTimeline({ ...today(), version: 3 })
  model.answers.push(text(5000, '长'), { error: { status: 500, message: '忙' } })
  await write()
  expect(today().reflection).toMatchObject({ status: 'ready', text: '长'.repeat(1200) })

  await phone.finish(rt.worldDays.saveWorldSettings({ modelReflectionEnabled: false }))
  expect(await write()).toEqual({ enabled: false, reason: 'disabled', reflection: null })
})

test('unasked, a role looks back once: in the evening, or the next day when nobody was there then', async () => {
  const { rt, phone, model, chat } = await startDay()
  model.usual = () => text(300)
  const comeBackAt = async (time: string) => {
    await phone.advance(new Date(`2026-03-${time}`).getTime() - phone.clock.now())
    await chat('lin', '我回来啦')
    await phone.finish(rt.worldDays.runWorldSchedule())
    await phone.advance(1000)
    const written = model.asked.filter(({ system }) => system.startsWith('你是 林，正在以第一人称写下'))
    return written.map(({ message }) => JSON.parse(message).localDate)
  }
  expect(await comeBackAt('03T19:00')).toEqual([])
  expect(await comeBackAt('03T23:31')).toEqual([TODAY])
  expect(await comeBackAt('03T23:50')).toEqual([TODAY])
  expect(await comeBackAt('04T09:00')).toEqual([TODAY])
  expect(await comeBackAt('05T09:00')).toEqual([TODAY, '2026-03-04'])
})

test('what a role writes at noon knows of no evening', async () => {
  const { model, today, write } = await startDay()
  const told = () => {
    const { system, message } = model.asked.at(-1)!
    const titles: string[] = JSON.parse(message).moments.map(({ title }: { title: string }) => title)
    const at = titles.map((title) => today().entries.find((entry) => entry.title === title)!.startAt)
    return { last: new Date(Math.max(...at)).getHours(), isOver: !system.includes('还没过完') }
  }
  await write()
  expect(told()).toEqual({ last: 11, isOver: false })
})

test('in the evening one role after another looks back, whatever becomes of each', async () => {
  const { rt, phone, model, holdAnswer } = await startDay()
  await phone.advance(new Date('2026-03-03T23:31').getTime() - phone.clock.now())
  model.usual = () => text(300)
  const stateOf = (characterId: string) =>
    rt.worldDays.timelineOf({ characterId, localDate: TODAY })!.reflection?.status
  const answer = holdAnswer()
  await phone.finish(rt.worldDays.runWorldSchedule())
  await phone.advance(1000)
  expect([stateOf('lin'), stateOf('su')]).toEqual(['generating', undefined])
  answer({ error: { status: 400, message: '余额不足' } })
  await phone.advance(1000)
  expect([stateOf('lin'), stateOf('su')]).toEqual(['failed', 'ready'])
})

test('an archive time in the morning lets nobody look back before the evening', () => {
  const day = { localDate: TODAY, version: 1 } as WorldTimeline
  const isTime = (time: string, generationTime = '06:00') =>
    isTimeToLookBack(day, { generationTime, timezone: 'UTC' }, Date.parse(`${TODAY}T${time}Z`))
  expect([isTime('06:05'), isTime('17:59'), isTime('18:00'), isTime('18:00', '23:30')]).toEqual([
    false,
    false,
    true,
    false,
  ])
})

test('a day that changes meanwhile drops the text; a failure is not tried again', async () => {
  const { rt, phone, model, today, write, patchDay, holdAnswer, lines } = await startDay()
  const answer = holdAnswer()
  const writing = rt.worldReflections.generateWorldTimelineReflection()
  await phone.advance(1000)
  expect(await write()).toMatchObject({ reused: true, reflection: { status: 'generating' } })
  patchDay()
  answer(text(300))
  expect(await phone.finish(writing)).toMatchObject({ discarded: true, reflection: null })
  expect(lines()).toEqual([])

  model.answers.push({ error: { status: 400, message: '余额不足' } })
  await expect(write()).rejects.toThrow('余额不足')
  expect(today().reflection).toMatchObject({ status: 'failed', error: '这段心里话暂时没有写成。' })
  expect(await write()).toMatchObject({ reused: true, reflection: { status: 'failed' } })
})

test('a written text outlives a failed save; what closing the app broke off counts as failed', async () => {
  const { rt, phone, model, today, write, patchDay, holdAnswer } = await startDay()
  const { persistDb } = rt.records
  const answer = holdAnswer()
  const writing = rt.worldReflections.generateWorldTimelineReflection()
  await phone.advance(1000)
  rt.records.persistDb = async () => {
    throw new Error('存储空间不足')
  }
  answer(text(300))
  await expect(phone.finish(writing)).rejects.toThrow('存储空间不足')
  expect(today().reflection).toMatchObject({ status: 'ready', text: '静'.repeat(300) })
  rt.records.persistDb = persistDb

  patchDay()
  model.answers.push(new Promise(() => {}))
  void rt.worldReflections.generateWorldTimelineReflection()
  await phone.advance(1000)
  expect(today().reflection?.status).toBe('generating')
  rt.worldDays.endBrokenReflections()
  expect(await write()).toMatchObject({ reused: true, reflection: { status: 'failed', timelineVersion: 2 } })
})

test('no reflection makes anybody count as a minor; a minor writes under the rule for minors', async () => {
  const { rt, phone, model, write, lines } = await startDay({ lin: { prompt: '温柔的老师' } })
  model.answers.push({ text: `我还是个高中生，今年十六岁。${'静'.repeat(230)}` })
  await write()
  expect(lines()[0]).toContain('今年十六岁')
  expect(rt.roles.isWithMinor('lin')).toBe(false)
  expect(model.asked.at(-1)!.system).not.toContain('【未成年】')
  // What the user writes there counts.
  const [line] = rt.memories.linesOf('lin')
  await passUntil(phone, rt.memories.updateMemoryEntry(line!.id, '我今年十六岁'))
  expect(rt.roles.isWithMinor('lin')).toBe(true)

  const young = await startDay({ lin: { prompt: '十六岁的高中生' } })
  young.model.answers.push(text(300))
  await young.write()
  expect(young.model.asked.at(-1)!.system).toContain('【未成年】')
})
