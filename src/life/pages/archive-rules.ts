import type { TimelineEntry, WorldTimeline } from '../types'

/** The words and signs of the page that keeps a role's days. */

const SOURCES: Partial<Record<TimelineEntry['source'], string>> = {
  observed: '真实互动',
  existing_calendar: '共同约定',
  patched: '已修补',
}

export const worldSourceLabel = (source: TimelineEntry['source']): string => SOURCES[source] ?? '角色生活'

/** Each for those who hear the page, with the drawing for those who see it. */
const SIGNS = {
  chat: '💬',
  calendar: '📅',
  moon: '😴',
  spark: '☀️',
  bowl: '🍽️',
  bag: '💼',
  steps: '🚗',
  leaf: '🌿',
  star: '✦',
} as const

const TYPE_SIGNS: Record<string, keyof typeof SIGNS> = {
  sleep: 'moon',
  morning: 'spark',
  meal: 'bowl',
  work: 'bag',
  commute: 'steps',
  personal: 'leaf',
  appointment: 'calendar',
  user_interaction: 'chat',
}

export const timelineIcon = ({
  isUserPresent,
  source,
  activityType,
}: Pick<TimelineEntry, 'isUserPresent' | 'source' | 'activityType'>) => {
  const own = source === 'existing_calendar' ? 'calendar' : (TYPE_SIGNS[activityType] ?? 'star')
  const drawing = isUserPresent ? 'chat' : own
  return { drawing, sign: SIGNS[drawing] }
}

export const durationLabel = ({ startAt, endAt }: Pick<TimelineEntry, 'startAt' | 'endAt'>): string => {
  const minutes = Math.max(1, Math.round((endAt - startAt) / 60_000))
  if (minutes < 60) return `${minutes} 分钟`
  return `${Math.floor(minutes / 60)} 小时${minutes % 60 ? ` ${minutes % 60} 分` : ''}`
}

/** "已归档 · 已随真实互动更新 2 次" */
export const timelineStatus = ({ status }: Pick<WorldTimeline, 'status'>, updates: number): string =>
  `${status === 'final' ? '已定稿' : '已归档'}${updates ? ` · 已随真实互动更新 ${updates} 次` : ''}`

/** What the role says of its day, or why it says nothing yet; and the button below it. */
export interface ReflectionWords {
  body: string
  note: string
  button: string
  /** The button rests. */
  done?: boolean
  /** These are the role's own words. */
  isVoice?: boolean
}

/** `writing`: this page waits for the role's words right now. */
export const reflectionWords = (
  timeline: Pick<WorldTimeline, 'version' | 'reflection' | 'status'> | null,
  { on, writing }: { on: boolean; writing: boolean },
): ReflectionWords => {
  if (!on)
    return {
      body: timeline
        ? '这一段可以由 TA 的模型自己写下，不会把聊天正文或日历描述送出去。'
        : '这一段由 TA 亲自写下；想开启可以在生活设置里打开「角色自述」。',
      note: timeline ? '在生活设置中手动开启；每个日程版本至多调用一次。' : '默认关闭，不会消耗模型额度。',
      button: '去开启角色自述',
    }
  if (!timeline)
    return {
      body: '先整理这一天，TA 才能根据自己的片段写下心里话。',
      note: '不会读取或发送聊天正文。',
      button: '先整理这一天',
    }
  const { status, text, error, timelineVersion } = { ...timeline.reflection }
  const isCurrent = timelineVersion === timeline.version
  if (writing || (isCurrent && status === 'generating'))
    return {
      body: 'TA 正在慢慢把今天写下来……',
      note: '只使用脱敏后的结构化日程片段。',
      button: '正在写下今天',
      done: true,
    }
  if (isCurrent && status === 'failed') {
    const body = text || '这段心里话暂时没有写成。'
    // A day that has passed does not change any more.
    const [chance, button] =
      timeline.status === 'final' ? ['。', '这一天没有写下'] : ['；等日程更新后会再有一次机会。', '等待这一天更新']
    return {
      body,
      isVoice: Boolean(text),
      note: error && error !== body ? error : `这一个日程版本不会重复扣费${chance}`,
      button,
      done: true,
    }
  }
  // Words about an older version of the day stay to be read, and may be written anew.
  if (text)
    return {
      body: text,
      note: '由 TA 根据当天已归档的片段写下。',
      ...(isCurrent ? { button: '这一天已经写下了', done: true } : { button: '让 TA 写下今天' }),
      isVoice: true,
    }
  return {
    body: '这一段会由 TA 根据今天已整理的片段，写下自己的感受。',
    note: '不发送聊天正文或原始日历描述；会消耗一次角色模型调用。',
    button: '让 TA 写下今天',
  }
}

/** "930", "9:30" and "9" are times too; anything else becomes the usual time. */
export const normalizeClockText = (text: string, usual: string): string => {
  const [, hours = '', minutes = '00'] = text.trim().match(/^(\d{1,2})(?:[:：]?(\d{2}))?$/) ?? []
  return hours && Number(hours) < 24 && Number(minutes) < 60 ? `${hours.padStart(2, '0')}:${minutes}` : usual
}
