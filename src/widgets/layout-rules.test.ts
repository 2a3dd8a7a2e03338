import { describe, expect, it } from 'vitest'
import { packWidgets, widgetMetrics, widgetPixelSize } from './grid-rules'
import { checkLayout, defaultLayout, moveWidget, scopeTracker } from './layout-rules'
import type { WidgetKind, WidgetSize } from './types'
import { checkWidget, nearestSize, WIDGET_KINDS } from './widget-rules'

const scope = { userId: 'u_1', themeId: 'chatblue' }
const mood = { id: 'a', type: 'mood', size: 's' }
const stored = (items: unknown[], more = {}) => ({ ...defaultLayout(scope, 1), items, ...more })

describe('a stored layout', () => {
  it('keeps what makes sense', () => {
    const items = [
      mood,
      { ...mood },
      'mood',
      { ...mood, type: 'constructor' },
      { ...mood, type: { toString: 0 } },
      { ...mood, id: 'a b' },
      { id: 'b', type: 'gomoku', size: 'tall', bind: { conversationId: 'c1' }, style: { tone: 'loud' } },
      { id: 'c', type: 'recent-chat', size: 'm', bind: { conversationId: 'c1', anniversaryId: 'x' } },
      { id: 'd', type: 'photo', size: 'l', media: { assetId: 'img_1', crop: { x: -1, y: '0.3', zoom: 9 } } },
      { id: 'e', type: 'moments', size: 'm', media: { assetId: 'img_1' }, style: { tone: 'clear', colour: 'red' } },
    ]
    const { config, problems } = checkLayout(stored(items, { schema: 'other', version: 2 }), scope)
    expect(problems).toEqual([
      'schema-mismatch',
      'newer-version',
      'duplicate-id',
      'not-object',
      'unknown-type:constructor',
      'unknown-type:',
      'bad-id',
      'size-adjusted',
    ])
    const plain = { bind: {}, media: null, style: {} }
    expect(config).toMatchObject({ schema: 'vemo.ear-widgets', version: 1, source: 'default' })
    expect(config!.items).toEqual([
      { ...mood, ...plain },
      { ...plain, id: 'b', type: 'gomoku', size: 'm' },
      { ...plain, id: 'c', type: 'recent-chat', size: 'm', bind: { conversationId: 'c1' } },
      { ...plain, id: 'd', type: 'photo', size: 'l', media: { assetId: 'img_1', crop: { x: 0, y: 0.5, zoom: 5 } } },
      { ...plain, id: 'e', type: 'moments', size: 'm', style: { tone: 'clear' } },
    ])
  })

  it('is none when it is of another home, or no layout at all', () => {
    expect(checkLayout(stored([]), { ...scope, themeId: 'minimal' }).problems).toEqual(['scope-mismatch'])
    for (const value of [null, 'text', [], {}, { items: {} }]) {
      expect(checkLayout(value, scope)).toEqual({ config: null, problems: ['unreadable'] })
    }
  })

  it('ends after 24 widgets', () => {
    const items = Array.from({ length: 30 }, (_, at) => ({ ...mood, id: `w${at}` }))
    expect(checkLayout(stored(items), scope)).toMatchObject({ problems: [], config: { items: { length: 24 } } })
  })
})

it('gives a kind the size that is most like the wanted one', () => {
  const cases: [WidgetKind, string, WidgetSize][] = [
    ['mood', 'l', 'm'],
    ['mood', 'tall', 'm'],
    ['moments', 'hs', 'xs'],
    ['gomoku', 'bar', 's'],
    ['gomoku', 'tall', 'm'],
    ['photo', 'toString', 's'],
  ]
  for (const [kind, size, nearest] of cases) expect(nearestSize(WIDGET_KINDS[kind].sizes, size)).toBe(nearest)
  expect(checkWidget({ ...mood, size: 'l' })).toMatchObject({ item: { size: 'm' }, reason: 'size-adjusted' })
})

it('moves a widget among the others', () => {
  const layout = defaultLayout(scope, 1)
  const [chat, , diary] = layout.items.map(({ id }) => id)
  const order = (id: string, index: number) => moveWidget(layout, id, index).items.map(({ type }) => type)
  expect(order(chat!, 1)).toEqual(['mood', 'recent-chat', 'diary'])
  expect(order(chat!, 99)).toEqual(['mood', 'diary', 'recent-chat'])
  expect(order(diary!, -1)).toEqual(['diary', 'recent-chat', 'mood'])
  expect(moveWidget(layout, 'none', 0)).toEqual(layout)
})

it('takes no ticket from before the last change of the scope', () => {
  const tracker = scopeTracker()
  const first = tracker.enter(scope)
  expect(tracker.isCurrent(first)).toBe(true)
  tracker.enter({ ...scope, themeId: 'minimal' })
  tracker.enter(scope)
  expect(tracker.isCurrent(first)).toBe(false)
})

const packed = (text: string) => {
  const { placements, rowKinds } = packWidgets(
    text.split(' ').map((word, at) => {
      const [size, type = 'mood'] = word.split(':')
      return { id: String(at), type: type as WidgetKind, size: size as WidgetSize }
    }),
  )
  return { places: placements.map(({ row, col, rows }) => [row, col, rows]), rows: rowKinds.join(' ') }
}

it('packs widgets in their order', () => {
  expect(packed('m s s xs xs xs xs m:photo hs xs s')).toEqual({
    rows: 'm u u xs xs pm u xs u u',
    places: [
      [0, 0, 1],
      [1, 0, 2],
      [1, 3, 2],
      [3, 0, 1],
      [3, 2, 1],
      [3, 4, 1],
      [4, 0, 1],
      [5, 0, 1],
      [6, 0, 1],
      [7, 0, 1],
      [8, 0, 2],
    ],
  })
  expect(packed('hs tall s')).toEqual({
    rows: 'u u u',
    places: [
      [0, 0, 1],
      [0, 3, 3],
      [1, 0, 2],
    ],
  })
  expect(packWidgets([])).toEqual({ placements: [], rowKinds: [], rows: 0 })
})

it('measures the cards', () => {
  const metrics = widgetMetrics(358)
  expect(metrics).toMatchObject({ cell: 171, tiny: 108, short: 77, mid: 111, photoMid: 144, bar: 63, large: 358 })
  expect(metrics.sizes).toMatchObject({ s: [171, 170], tall: [171, 263] })
  expect(widgetPixelSize(metrics, { type: 'photo', size: 'm' })).toEqual([358, 144])
  expect(widgetPixelSize(metrics, { type: 'diary', size: 'm' })).toEqual([358, 111])
  expect(widgetMetrics(10)).toMatchObject({ cell: 0, tiny: 0, short: 0, bar: 52 })
})
