import { expect, test } from 'vitest'
import { checkLayout, defaultLayout } from '../layout-rules'
import type { EarWidget } from '../types'
import { WIDGET_KINDS } from '../widget-rules'
import { backgroundFromText, backgroundMention, backgroundWish } from './background-wish-rules'
import { colorName } from './color-name-rules'
import { checkDesignAnswer, type DesignResources, layoutSignature, parseDesignAnswer } from './design-rules'
import { describeHome } from './home-description-rules'

const scope = { userId: 'u', themeId: 'minimal' }
const crop = { x: 0.2, y: 0.5, zoom: 2 }
const photo: EarWidget = { id: 'p', type: 'photo', size: 'm', bind: {}, media: { assetId: 'img_1', crop }, style: {} }
const base = defaultLayout(scope, 0)
const current = { ...base, items: [...base.items, photo] }
const [chat, mood, diary] = base.items as [EarWidget, EarWidget, EarWidget]

const named = (...ids: string[]) => ids.map((id) => ({ id, name: id }))
const resources: DesignResources = {
  conversations: named('c1'),
  anniversaries: named('a1'),
  assets: named('img_1', 'G2'),
}
const check = (answer: object) =>
  checkDesignAnswer(current, parseDesignAnswer(JSON.stringify({ items: [{ type: 'mood', size: 's' }], ...answer })), {
    resources,
    scope,
    now: 1,
  })

test('an answer is found between other words, and refused with a reason', () => {
  expect(parseDesignAnswer('好的：\n```json\n{"items":[{}]}\n```').items).toEqual([{}])
  expect(() => parseDesignAnswer('办不到')).toThrow('AI 这次没有给出可用的布局')
  // Some models fall into an endless blank.
  const begun = performance.now()
  expect(() => parseDesignAnswer(`{"items":[${' '.repeat(100_000)}`)).toThrow('AI 这次没有给出可用的布局')
  expect(performance.now() - begun).toBeLessThan(1000)
  expect(() => parseDesignAnswer('{"items":[}')).toThrow('格式不完整')
  expect(() => parseDesignAnswer('{"items":"无"}')).toThrow('缺少组件列表')
  expect(() => check({ items: [{ type: 'constructor' }, null, 3] })).toThrow('没有可用的组件')
  expect(() =>
    checkDesignAnswer(current, { items: [] }, { resources, scope: { ...scope, themeId: 'sky' }, now: 1 }),
  ).toThrow('主题已切换')
})

test('widgets that stay keep their ids and pictures; a new order alone counts as a change, new ids do not', () => {
  const { config, problems } = check({
    items: [photo, mood, diary, chat].map(({ id, type, size }) => ({ id, type, size })),
  })
  expect(config.items).toEqual([photo, mood, diary, chat])
  expect([config.source, problems]).toEqual(['ai', []])
  expect(layoutSignature(config)).not.toBe(layoutSignature(current))
  const same = check({ items: base.items.map(({ type, size }) => ({ id: null, type, size })) }).config
  expect(layoutSignature(same)).toBe(layoutSignature(base))
  expect(new Set([...same.items, ...base.items].map(({ id }) => id)).size).toBe(6)
})

test('whatever else a model answers is put right', () => {
  const items = [
    { id: chat.id, type: 'recent-chat', size: 'm', bind: { conversationId: 'c1' }, assetId: 'G2' },
    { id: chat.id, type: 'recent-chat', size: 'm', bind: { conversationId: 'other' } },
    { id: mood.id, type: 'diary', size: 's', bind: { anniversaryId: 'a1' } },
    { id: photo.id, type: 'photo', size: 'hs', assetId: 'G9' },
    { type: 'photo', size: 'l', assetId: 'G2', style: { tone: 'red' } },
    { type: 'mood', size: 'l', assetId: null, style: { tone: 'solid' } },
  ]
  const { config, problems } = check({ items })
  expect(config.items).toMatchObject([
    { id: chat.id, bind: { conversationId: 'c1' }, media: null },
    { type: 'recent-chat', bind: {} },
    { type: 'diary', bind: {}, media: null },
    { id: 'p', size: 'xs', media: photo.media },
    { type: 'photo', media: { assetId: 'G2', crop: { x: 0.5, y: 0.5, zoom: 1 } }, style: {} },
    { type: 'mood', size: 'm', style: { tone: 'solid' } },
  ])
  expect(problems).toEqual([
    'media-unsupported',
    'id-replaced',
    'bind-unknown',
    'id-replaced',
    'size-adjusted:photo',
    'asset-unknown',
    'style-rejected',
    'size-adjusted:mood',
  ])
  const many = check({ items: Array.from({ length: 30 }, () => ({ type: 'mood', size: 's' })) })
  expect([many.config.items.length, many.problems]).toEqual([24, ['too-many']])
})

test('no answer gets anything into the home that does not belong there', () => {
  let seed = 1
  const upTo = (count: number) => {
    seed = (seed * 48_271) % 2_147_483_647
    return seed % count
  }
  const fields = ['id', 'type', 'size', 'bind', 'assetId', 'style', 'tone', 'conversationId', 'media', '__proto__']
  const ids = [...current.items.map(({ id }) => id), 'c1', 'a1', 'img_1', 'G2', 'G9', 'constructor', '__proto__']
  const texts = ['<img src=x onerror=alert(1)>', 'data:image/png;base64,AA', 'https://x.test/a.png', 'solid', 'l', 'xs']
  const values: unknown[] = [
    ...ids,
    ...texts,
    ...Object.keys(WIDGET_KINDS),
    1e308,
    -1,
    true,
    null,
    [],
    {},
    { toString: 1 },
  ]
  const any = (depth = 0): unknown =>
    depth === 3 || upTo(2)
      ? values[upTo(values.length)]
      : Object.fromEntries(fields.filter(() => upTo(2)).map((field) => [field, any(depth + 1)]))

  let accepted = 0
  for (let run = 0; run < 1000; run++) {
    const items = Array.from({ length: upTo(60) }, () => any())
    try {
      const { config, background } = check({ items, background: any(2) })
      accepted += 1
      expect(checkLayout(config, scope)).toEqual({ config, problems: [] })
      const named = config.items.flatMap(({ media, bind }) => [media?.assetId, ...Object.values(bind)])
      expect([undefined, 'img_1', 'G2', 'c1', 'a1']).toEqual(expect.arrayContaining(named))
      expect([null, 'DEFAULT', 'img_1', 'G2']).toContain(background)
    } catch (error) {
      expect(String(error)).toBe('Error: AI 给出的布局里没有可用的组件，原来的首页没有变')
    }
  }
  expect(accepted).toBeGreaterThan(300)
})

test.each([
  [{}, null, []],
  [{ background: null }, null, []],
  [{ background: '默认' }, 'DEFAULT', []],
  [{ background: 'G2' }, 'G2', []],
  [{ background: 'G7' }, null, ['background-unknown']],
])('an answer with %o', (answer, background, problems) => {
  expect(check(answer)).toMatchObject({ background, problems })
})

test.each([
  ['放一张大照片', 'none', null],
  ['去掉背景，照片放大', 'wanted', 'DEFAULT'],
  ['不要背景了', 'wanted', 'DEFAULT'],
  ['背景恢复成默认的', 'wanted', 'DEFAULT'],
  ['背景换成温柔的 g 3', 'wanted', 'G3'],
  ['用G3当背景', 'wanted', 'G3'],
  ['背景换成 G9', 'wanted', null],
  ['放一张和背景搭的照片', 'wanted', null],
  ['不要动背景', 'forbidden', null],
  ['照片换成G3，不要换背景', 'forbidden', null],
  ['别去掉背景', 'forbidden', null],
  ['不要把背景去掉', 'forbidden', null],
  ['背景别动照片换成G3', 'forbidden', null],
  ['背景保持不变', 'forbidden', null],
  ['背景不好看换成G3', 'wanted', 'G3'],
  ['别动布局，去掉背景', 'wanted', 'DEFAULT'],
  ['别动布局把背景换成G3', 'wanted', 'G3'],
  ['去掉照片把背景换成G3', 'wanted', 'G3'],
])('%s', (instruction, mention, wish) => {
  expect(backgroundMention(instruction)).toBe(mention)
  expect(backgroundFromText(instruction, ['G3'])).toBe(wish)
})

test.each([
  ['日历放大一点', 'DEFAULT', null],
  ['照片换大一点，背景别动', 'DEFAULT', null],
  ['背景太花了，清爽一点', 'DEFAULT', 'DEFAULT'],
  ['背景太花了，清爽一点', 'G3', 'G3'],
  ['照着现在的背景挑照片', null, null],
  ['背景换成 G3', null, 'G3'],
])('%s, and a design with the background %s: %s', (instruction, designed, wish) => {
  expect(backgroundWish(instruction, ['G3'], designed)).toBe(wish)
})

test.each([
  ['#ffffff', '白色'],
  ['#000000', '黑色'],
  ['#555555', '深灰色'],
  ['#f5eedc', '暖米白'],
  ['ff0000', '红色'],
  ['#00005c', '深蓝色'],
  ['#fff', ''],
])('%s is %s', (hex, name) => {
  expect(colorName(hex)).toBe(name)
})

test('the home is told in one line', () => {
  const items: EarWidget[] = [
    { ...chat, bind: { conversationId: 'c1' } },
    { ...photo, media: null, style: { tone: 'clear' } },
  ]
  const names = { conversations: new Map([['c1', '沈砚']]), anniversaries: new Map() }
  const backgrounds = { ear: '深蓝色', touch: true, mine: false }
  expect(describeHome({ config: { items }, themeName: '苹果白', backgrounds, names })).toBe(
    '主题「苹果白」；耳边背景：自定义图片（深蓝色）；触点背景：自定义图片；我的背景：主题默认；' +
      '小组件从上到下：最近对话（中，固定显示「沈砚」）、照片（中，还没选照片，更通透、更轻的玻璃感）',
  )
})
