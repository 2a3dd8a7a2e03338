/*
 * Matches a visit in the phone's browser history to a table of known sites, and puts a moment into
 * words as a day. Icons and the list of recent sites both go through siteOf, so a visit cannot
 * wear one site's icon and count as another.
 */
import { daysBetween, localToday, monthDayOf } from '#src/runtime/basics/date-rules'
import { otherYear } from '#src/ui/text/dates'
import type { BrowserHistoryEntry } from '../../types'

export interface SiteIcon {
  emoji: string
  colors: string
}

export interface Site extends SiteIcon {
  name: string
  pattern: RegExp
}

/** The first that matches holds. */
const BROWSER_SITE_ICONS: Site[] = [
  { name: 'B站', pattern: /哔哩哔哩|b\s*站|bilibili/i, emoji: '🎬', colors: '#FF6B6B, #EE5A24' },
  { name: '网易云音乐', pattern: /网易云|music\.163\.com|音乐|听歌|歌单/i, emoji: '🎵', colors: '#1ED760, #1DB954' },
  { name: '小红书', pattern: /小红书|xiaohongshu/i, emoji: '📕', colors: '#FF2442, #FF6680' },
  { name: '地图', pattern: /地图|高德|amap|导航/i, emoji: '🗺️', colors: '#00D2FF, #3A7BD5' },
  {
    name: '购物',
    pattern: /淘宝|taobao|京东|jd\.com|购物|外卖|美团|meituan/i,
    emoji: '🛒',
    colors: '#a18cd1, #fbc2eb',
  },
  { name: '知乎', pattern: /知乎|zhihu/i, emoji: '💭', colors: '#667eea, #764ba2' },
  { name: '下厨房', pattern: /下厨房|菜谱|食谱|xiachufang/i, emoji: '🍜', colors: '#FF9500, #FF6B00' },
  { name: '微博', pattern: /微博|weibo/i, emoji: '🔶', colors: '#FF8140, #E6162D' },
  { name: '什么值得买', pattern: /什么值得买|smzdm|数码|相机/i, emoji: '📷', colors: '#f093fb, #f5576c' },
  { name: '咖啡', pattern: /咖啡|瑞幸|luckin|manner/i, emoji: '☕', colors: '#FFD700, #FF8C00' },
  { name: 'Keep', pattern: /keep|健身|运动|跑步/i, emoji: '🏃', colors: '#FF6900, #FC4C02' },
  { name: '豆瓣', pattern: /豆瓣|douban|影评|书评/i, emoji: '📗', colors: '#3AAA35, #5BC236' },
]

const ANY_SITE: SiteIcon = { emoji: '🌐', colors: '#8E8E93, #636366' }

const MOST_SITE_APPS = 6

type Visit = Pick<BrowserHistoryEntry, 'site' | 'title'>

/**
 * The patterns carry no g flag: with one, test would remember its last position and the same text
 * could match on one call and fail on the next.
 */
const siteNamedIn = (text: string) => BROWSER_SITE_ICONS.find(({ pattern }) => pattern.test(text))

/**
 * The whole table is tried on the site before the title is looked at. The answer is the table's
 * own object, so a Set can drop repeats: 知乎 and zhihu give one and the same entry.
 */
const siteOf = ({ site, title }: Visit): Site | undefined => siteNamedIn(site) ?? siteNamedIn(title)

export const siteIconFor = (visit: Visit): SiteIcon => siteOf(visit) ?? ANY_SITE

export const siteBacking = ({ colors }: SiteIcon): string => `linear-gradient(135deg, ${colors})`

/** The sites that get an app of their own, from a history that is newest first. */
export const sitesLastVisited = (history: Visit[]): Site[] =>
  [...new Set(history.map(siteOf))].filter((site) => site !== undefined).slice(0, MOST_SITE_APPS)

export const phoneDayLabel = (at: number, now: number): string => {
  const days = daysBetween(localToday(at), localToday(now))
  // A moment later than now also counts as today.
  if (days <= 0) return '今天'
  if (days === 1) return '昨天'
  // On 9 March, 3 March is "6 天前" and 2 March, seven days back, is "3月2日"; seen from the next year
  // it gains "2026年".
  return days < 7 ? `${days} 天前` : otherYear(at, '年', now) + monthDayOf(new Date(at))
}
