import { expect, test } from 'vitest'
import type { EmbodiedState } from '../types'
import { affectionateActionEvent } from './affectionate-action-rules'
import { liveThrough, readEmbodiedCues } from './body-rules'
import { embodiedPrompt, embodiedSnapshot } from './body-view-rules'
import { newEmbodiedState } from './embodied-rules'

const NOON = new Date(2026, 2, 2, 12).getTime()
const MINUTE = 60_000
const adult = { soloEnabled: false, minor: false }

/** A body of noon in which everything unnamed rests. */
const bodyWith = ({ drives, arousal }: { drives?: object; arousal?: object } = {}): EmbodiedState => {
  const body = newEmbodiedState(NOON)
  Object.assign(body.drives, drives)
  Object.assign(body.arousal, arousal)
  return body
}

let ids = 0
const says = (text: string, actor: 'user' | 'assistant' = 'user', now = NOON) => ({
  eventId: `message:${ids++}`,
  text,
  actor,
  now,
})

test.each([
  ['抱抱你', true],
  ['别抱我', false],
  ['特别想抱你', false],
  ['能不能抱一下', false],
  ['抱抱？', false],
  ['看 https://example.org 抱', false],
  ['```抱```', false],
  ['抱'.repeat(2401), false],
])('the body listens to %s: %s', (text, listens) => {
  expect(readEmbodiedCues(text, 'user')?.touch ?? false).toBe(listens)
})

test('a message is felt once, the role’s own less, and fades', () => {
  const hug = says('抱住你的肩', 'assistant')
  const once = liveThrough(bodyWith(), [hug], adult)
  expect(once.drives.attachment).toBeCloseTo(0.08 + 0.03 * 0.65)
  expect(once.senses.touch).toEqual({ value: 0.34 * 0.65, label: '肩', at: NOON })
  expect(liveThrough(once, [hug], adult)).toEqual(once)

  const later = embodiedSnapshot(once, NOON + 60 * MINUTE, false)
  expect(later.senses).toEqual([])
  expect(once.drives.attachment).toBeCloseTo(0.0995)
})

test('after a release the body rests a while: it wants, but does not burn', () => {
  const near = { value: 0.95 }
  const released = liveThrough(bodyWith({ arousal: near }), [says('终于释放了', 'assistant')], adult)
  expect(released.arousal).toMatchObject({ value: 0.12, reserve: 0.65, refractoryUntil: NOON + MINUTE })
  const tired = bodyWith({ arousal: { ...near, reserve: 0.3 } })
  expect(liveThrough(tired, [says('终于释放了', 'assistant')], adult).arousal.refractoryUntil).toBe(NOON + 2 * MINUTE)

  const soon = liveThrough(released, [says('好暧昧', 'user', NOON + 30_000)], adult)
  expect(soon.arousal.value).toBeLessThan(0.12)
  expect(soon.drives.libido).toBeGreaterThan(released.drives.libido)
  expect(embodiedPrompt(released, NOON, adult)).toContain('正在短暂恢复')
})

test('alone with its desire a body only warms up where the user allows it', () => {
  const burning = bodyWith({ drives: { libido: 0.8 }, arousal: { value: 0.5 } })
  const phases = [true, false].map((soloEnabled) => {
    const options = { ...adult, soloEnabled }
    const body = liveThrough(burning, [says('今天好累')], options)
    return [body.solo.phase, embodiedPrompt(body, NOON, options).includes('solo')]
  })
  expect(phases).toEqual([
    ['warming', true],
    ['idle', false],
  ])
})

test('in the evening ordinary words light nobody up, closeness does', () => {
  const evening = NOON + 10 * 60 * MINUTE
  const felt = (texts: string[]) => {
    const events = texts.map((text) => says(text, 'user', evening))
    return embodiedPrompt(liveThrough(newEmbodiedState(NOON), events, adult), evening, adult)
  }
  expect(felt(['母亲按时吃了药', '抱歉，刚在忙', '父亲睡了', '他靠谱'])).not.toContain('被点燃')
  expect(felt(Array(6).fill('抱紧你，吻你'))).toMatch(/只把 TA 当亲人、哥们或同事.*就当没有这一段.*被点燃/)
})

test('the hours of the day lift and lower the drives', () => {
  const at = (hour: number) => {
    const time = new Date(2026, 2, 2, hour).getTime()
    const body = newEmbodiedState(time)
    const { drives } = embodiedSnapshot(body, time, false)
    return [drives.libido - body.drives.libido, drives.fatigue - body.drives.fatigue].map((by) => Number(by.toFixed(2)))
  }
  expect(at(23)).toEqual([0.07, 0.04])
  expect(at(3)[1]).toBe(0.08)
})

test('with a minor a body knows closeness, and nothing more', () => {
  const minor = { soloEnabled: true, minor: true }
  const before = bodyWith({ drives: { libido: 0.9 }, arousal: { value: 0.9, refractoryUntil: NOON + MINUTE } })
  before.senses.touch = { value: 0.9, label: '胸口', at: NOON }
  before.solo.phase = 'warming'
  const messages = ['抱抱你，摸摸你的腿', '好暧昧', '身体发烫，欲望', '终于释放了'].map((text) =>
    says(text, 'assistant'),
  )
  const body = liveThrough(before, messages, minor)
  expect([body.drives.libido, body.arousal.value, body.solo.phase]).toEqual([0, 0, 'idle'])
  expect(body.drives.attachment).toBeGreaterThan(0.08)

  const night = new Date(2026, 2, 2, 23).getTime()
  for (const one of [before, body]) {
    expect(embodiedSnapshot(one, night, true)).toMatchObject({ drives: { libido: 0 }, arousal: 0, refractory: false })
    expect(embodiedPrompt(one, NOON, minor)).not.toMatch(/点燃|热度|恢复|solo|胸口|腿/)
  }
})

test.each([
  ['小满', 'user', '小满轻轻拍了拍林', '小满轻轻拍了拍林。'],
  ['你', 'user', '你轻轻拍了拍林', 'TA轻轻拍了拍林。'],
  ['你', 'assistant', '林轻轻拍了拍你', '林轻轻拍了拍你。'],
] as const)(
  'with a user called %s, a touch by the %s reads %s, and to the role %s',
  (user, actor, eventLabel, content) => {
    expect(affectionateActionEvent('pat', actor, { user, role: '林' }, false)).toMatchObject({ eventLabel, content })
  },
)
