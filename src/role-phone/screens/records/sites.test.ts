/*
 * Checks how visits are matched to known sites, how the latest sites are picked and how days are
 * named.
 */
import { expect, test } from 'vitest'
import { phoneDayLabel, siteIconFor, sitesLastVisited } from './sites'

// The site is asked before the title, so 网易云 wins over a recipe title; an empty site leaves the
// choice to the title.
test.each([
  ['网易云', '红烧肉菜谱', '🎵'],
  ['', '红烧肉菜谱', '🍜'],
  ['B 站', '', '🎬'],
  ['某处', '雨', '🌐'],
])('a visit to "%s" titled "%s" wears %s', (site, title, emoji) => {
  expect(siteIconFor({ site, title }).emoji).toBe(emoji)
})

test('the six sites that were visited last get an app', () => {
  // 某处 matches nothing, zhihu repeats 知乎, and 小红书 comes seventh.
  const visits = '知乎 某处 豆瓣 zhihu 微博 咖啡 Keep 地图 小红书'.split(' ').map((site) => ({ site, title: '' }))
  expect(sitesLastVisited(visits).map(({ name }) => name)).toEqual(['知乎', '豆瓣', '微博', '咖啡', 'Keep', '地图'])
})

test('days are counted from midnight', () => {
  const at = (day: number, hour: number, minute: number) => new Date(2026, 2, day, hour, minute).getTime()
  const labels = [at(9, 0, 1), at(8, 23, 59), at(3, 12, 0), at(2, 23, 0)].map((one) => phoneDayLabel(one, at(9, 0, 2)))
  expect(labels).toEqual(['今天', '昨天', '6 天前', '3月2日'])
  expect(phoneDayLabel(at(2, 23, 0), new Date(2027, 2, 2).getTime())).toBe('2026年3月2日')
})
