import { cutText, oneLine } from '#src/runtime/basics/text-rules'
import type { EarWidget, EarWidgetLayout } from '../types'
import { WIDGET_KINDS, WIDGET_SIZES, WIDGET_TONES } from '../widget-rules'
import { HOME_PAGE_NAMES, type HomeBgPage } from './home-marker-rules'

/** The name of a picture's colour, true for a picture whose colour is unknown, false for none. */
export type PageBackgrounds = Record<HomeBgPage, string | boolean>

export interface WidgetNames {
  conversations: ReadonlyMap<string, string>
  anniversaries: ReadonlyMap<string, string>
}

const shortName = (name: string | undefined, otherwise: string): string => cutText(oneLine(name ?? ''), 20) || otherwise

const notesOf = ({ type, bind, media, style }: EarWidget, { conversations, anniversaries }: WidgetNames): string[] => {
  const notes: string[] = []
  const { conversationId, anniversaryId } = bind
  if (conversationId) notes.push(`固定显示「${shortName(conversations.get(conversationId), '某段对话')}」`)
  if (anniversaryId) notes.push(`固定显示「${shortName(anniversaries.get(anniversaryId), '某个纪念日')}」`)
  if (media) notes.push(type === 'photo' ? '放了照片' : '带背景图')
  else if (type === 'photo') notes.push('还没选照片')
  if (style.tone) notes.push(WIDGET_TONES[style.tone])
  return notes
}

const backgroundText = (background: string | boolean): string => {
  if (!background) return '主题默认'
  return typeof background === 'string' ? `自定义图片（${cutText(background, 10)}）` : '自定义图片'
}

export const describeWidgets = ({ items }: Pick<EarWidgetLayout, 'items'>, names: WidgetNames): string =>
  items
    .map((widget) => {
      const { label } = WIDGET_KINDS[widget.type]
      return `${label}（${[WIDGET_SIZES[widget.size].label, ...notesOf(widget, names)].join('，')}）`
    })
    .join('、') || '空'

/** The home in one line, for roles that cannot see it. */
export const describeHome = ({
  config,
  themeName,
  backgrounds,
  names,
}: {
  config: Pick<EarWidgetLayout, 'items'>
  themeName: string
  backgrounds: PageBackgrounds
  names: WidgetNames
}): string => {
  const pages = Object.entries(HOME_PAGE_NAMES) as [HomeBgPage, string][]
  return [
    themeName && `主题「${cutText(themeName, 12)}」`,
    ...pages.map(([page, name]) => `${name}背景：${backgroundText(backgrounds[page])}`),
    `小组件从上到下：${describeWidgets(config, names)}`,
  ]
    .filter(Boolean)
    .join('；')
}
