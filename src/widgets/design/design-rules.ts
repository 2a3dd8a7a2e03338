import { parseModelJson, withoutFence } from '#src/runtime/basics/loose-json-rules'
import { cutText, oneLine } from '#src/runtime/basics/text-rules'
import { isRecord, textOf } from '#src/runtime/basics/value-rules'
import { checkLayout, isOfScope, newWidgetId } from '../layout-rules'
import type { DesignImage, EarWidget, EarWidgetLayout, WidgetBind, WidgetMedia, WidgetScope } from '../types'
import { checkWidgetStyle, isWidgetKind, MAX_WIDGETS, nearestSize, WIDGET_KINDS } from '../widget-rules'
import { colorName } from './color-name-rules'
import { DEFAULT_BG } from './home-marker-rules'

const DESIGN_LIST_MAX = 40
const MOST_READ = 48

interface Named {
  id: string
  name: string
}

/** What a design may refer to. */
export interface DesignResources {
  conversations: Named[]
  anniversaries: Named[]
  /** Pictures: of the widgets by their ids, of the role by their codes. */
  assets: Named[]
}

/** The first of each list, their texts in one short line each. */
export const normalizeDesignResources = (given: DesignResources): DesignResources => {
  const short = (list: Named[], most: number) =>
    list
      .filter(({ id }) => id)
      .slice(0, DESIGN_LIST_MAX)
      .map(({ id, name }) => ({ id: cutText(id, 96), name: cutText(oneLine(name), most) }))
  return {
    conversations: short(given.conversations, 40),
    anniversaries: short(given.anniversaries, 40),
    assets: short(given.assets, 60),
  }
}

interface PictureOffer {
  current: Pick<EarWidgetLayout, 'items'>
  images: readonly DesignImage[]
  /** Those that the model is shown. */
  onSheet: readonly DesignImage[]
  /** Colours by code. */
  colors: ReadonlyMap<string, string>
  instruction: string
}

/** Only the first of them will be offered, so what was asked for by name and what can be seen comes before the rest. */
export const offeredPictures = ({ current, images, onSheet, colors, instruction }: PictureOffer): Named[] => {
  const ofWidgets = current.items.flatMap(({ type, media }) =>
    media ? [{ id: media.assetId, name: `首页${WIDGET_KINDS[type].label}现在用的图` }] : [],
  )
  const codes = (instruction.match(/[a-z]\s*\d+/gi) ?? []).map((code) => code.replace(/\s/g, '').toUpperCase())
  const named = images.filter(({ code }) => codes.includes(code))
  const ofRole = [...new Set([...named, ...onSheet, ...images])].map(({ code, note, source }) => {
    const color = colorName(colors.get(code) ?? '')
    const name = note || (source === 'gallery' ? '你图库里的图' : 'TA 在聊天里发给你的图')
    return { id: code, name: color ? `${name}，色调：${color}` : name }
  })
  const first = ofRole.slice(0, new Set([...named, ...onSheet]).size)
  return [...first, ...ofWidgets, ...ofRole.slice(first.length)]
}

export type DesignAnswer = Record<string, unknown> & { items: unknown[] }

/** The JSON object in a model's answer. A failure here or in the check has words for the role that asked. */
export const parseDesignAnswer = (answer: string): DesignAnswer => {
  const text = withoutFence(answer)
  const [start, end] = [text.indexOf('{'), text.lastIndexOf('}')]
  if (start < 0 || end < start) throw new Error('AI 这次没有给出可用的布局，换个说法再试一次吧')
  const parsed = parseModelJson(text.slice(start, end + 1))
  if (parsed === undefined) throw new Error('AI 给出的布局格式不完整，再试一次吧')
  if (!isRecord(parsed) || !Array.isArray(parsed.items)) {
    throw new Error('AI 给出的布局缺少组件列表，再试一次吧')
  }
  return parsed as DesignAnswer
}

export interface CheckedDesign {
  config: EarWidgetLayout
  /** What was wrong with the answer and has been put right. */
  problems: string[]
  /** "DEFAULT", the id of a picture, or null to leave it. */
  background: string | null
}

interface DesignFacts {
  resources: DesignResources
  scope: WidgetScope
  now: number
}

/** Makes a layout of whatever a model has answered, or fails; nothing in it is taken on trust. */
export const checkDesignAnswer = (
  current: EarWidgetLayout,
  answer: DesignAnswer,
  { resources, scope, now }: DesignFacts,
): CheckedDesign => {
  if (!isOfScope(current, scope)) throw new Error('主题已切换，这次的设计没有应用')
  const { conversations, anniversaries, assets } = normalizeDesignResources(resources)
  const knows = (list: Named[], id: string) => list.some((one) => one.id === id)
  const problems: string[] = []
  const items: EarWidget[] = []
  const isTaken = (id: string) => items.some((item) => item.id === id)

  const newId = () => {
    let id = newWidgetId(now)
    for (let count = 1; isTaken(id) || current.items.some((item) => item.id === id); count++) {
      id = newWidgetId(now) + count
    }
    return id
  }

  const bindOf = (type: EarWidget['type'], given: unknown): WidgetBind => {
    const key = WIDGET_KINDS[type].bind
    const wanted = key && isRecord(given) ? given[key] : undefined
    if (!key || wanted === undefined || wanted === null) return {}
    const id = textOf(wanted)
    if (knows(key === 'conversationId' ? conversations : anniversaries, id)) return { [key]: id }
    problems.push('bind-unknown')
    return {}
  }

  const mediaOf = (item: Record<string, unknown>, type: EarWidget['type'], known: WidgetMedia | null) => {
    if (!('assetId' in item)) return known
    if (item.assetId === null || item.assetId === '') return null
    const assetId = textOf(item.assetId)
    if (!WIDGET_KINDS[type].media) problems.push('media-unsupported')
    else if (!knows(assets, assetId)) problems.push('asset-unknown')
    else if (assetId !== known?.assetId) return { assetId, crop: { x: 0.5, y: 0.5, zoom: 1 } }
    return known
  }

  for (const item of answer.items.slice(0, MOST_READ)) {
    if (items.length === MAX_WIDGETS) {
      problems.push('too-many')
      break
    }
    if (!isRecord(item)) {
      problems.push('not-object')
      continue
    }
    const { type } = item
    if (!isWidgetKind(type)) {
      problems.push(`unknown-type:${cutText(textOf(type), 32)}`)
      continue
    }
    const kept = current.items.find((one) => one.id === item.id && one.type === type && !isTaken(one.id))
    if (!kept && item.id) problems.push('id-replaced')
    const size = nearestSize(WIDGET_KINDS[type].sizes, item.size)
    if (size !== item.size) problems.push(`size-adjusted:${type}`)
    const style = checkWidgetStyle(item.style)
    if (!style.tone && isRecord(item.style) && Object.keys(item.style).length) problems.push('style-rejected')
    items.push({
      id: kept?.id ?? newId(),
      type,
      size,
      bind: bindOf(type, item.bind),
      media: mediaOf(item, type, kept?.media ?? null),
      style,
    })
  }

  if (!items.length) throw new Error('AI 给出的布局里没有可用的组件，原来的首页没有变')
  const { config } = checkLayout({ ...current, items, source: 'ai' }, scope)
  if (!config?.items.length) throw new Error('AI 给出的布局没有通过检查，原来的首页没有变')

  const wanted = answer.background
  let background: string | null = null
  // Null is what models write for what they leave out.
  if (/^(?:默认|none|default)$/i.test(textOf(wanted))) background = DEFAULT_BG
  else if (knows(assets, textOf(wanted))) background = textOf(wanted)
  else if (wanted) problems.push('background-unknown')
  return { config, problems, background }
}

/** The same for two layouts that look the same. */
export const layoutSignature = ({ items }: Pick<EarWidgetLayout, 'items'>): string =>
  JSON.stringify(
    items.map(({ type, size, bind, media, style }) => [
      type,
      size,
      bind.conversationId ?? bind.anniversaryId ?? '',
      media?.assetId ?? '',
      style.tone ?? '',
    ]),
  )
