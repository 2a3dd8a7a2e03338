import { DAY_MS } from '#src/runtime/basics/date-rules'
import { agent } from '#src/ui/agent'
import { nextFrame, writeText } from '#src/ui/elements'
import { callLocalApi } from '#src/ui/local-api'
import { pages } from '#src/ui/pages'
import { toLocalDate } from '#src/ui/text/dates'
import { isIos, isNativeApp } from '#src/ui/web-view/platform'
import { shortCount } from './short-count-rules'
import { activeHomePage } from './tabs'

const money = (amount: number): string =>
  isIos() ? amount.toLocaleString('en-US', { minimumFractionDigits: 2, maximumFractionDigits: 2 }) : amount.toFixed(2)

const daysTogether = (createdAt: number[]): number => {
  const first = Math.min(...createdAt.filter(Boolean), Date.now())
  return Math.max(0, Math.floor((Date.now() - first) / DAY_MS))
}

/** An empty cart is no reason to load the shop. */
const cartSummary = async (): Promise<string> => {
  const isEmpty = !Object.keys(agent().getSettings().userShopCart).length
  const rows = isEmpty ? [] : await agent().getUserShopCart()
  return rows.length ? `购物车 ${rows.reduce((sum, { qty }) => sum + qty, 0)} 件` : '商品与购物车'
}

let hubRefreshGeneration = 0

/** What the user has gathered so far. Slow parts follow after the page has come; a newer refresh ends an older one. */
export const refreshSettingsHub = async (): Promise<void> => {
  const mine = ++hubRefreshGeneration
  const isCurrent = () => mine === hubRefreshGeneration && activeHomePage() === 'home-settings'
  if (!isCurrent()) return
  const { character, profiles, relationships } = agent().getSettings()
  writeText('home-wallet-balance', `¥${money(agent().getWallets().userBalance)} · 模拟钱包`)
  writeText('settings-hub-roles', Math.max(1, profiles.length))
  writeText('settings-hub-days', daysTogether(profiles.map(({ createdAt }) => createdAt)))
  writeText('settings-hub-relationships-count', `${relationships.length} 条`)
  void pages.renderFavoriteSongs()

  await nextFrame()
  if (!isCurrent()) return
  const [imprints, anniversaries, diary, cart] = await Promise.all([
    callLocalApi('/relationship-imprints').catch(() => null),
    callLocalApi(`/anniversaries?localDate=${toLocalDate()}`).catch(() => null),
    callLocalApi('/notes?kind=diary').catch(() => null),
    cartSummary().catch(() => null),
  ])
  if (!isCurrent()) return
  if (cart) writeText('home-user-shop-summary', cart)
  if (imprints) {
    writeText('settings-hub-imprint-count', `${imprints.length} 次`)
    const shared = isIos() ? relationships.length + (anniversaries?.length ?? 0) : 0
    writeText('settings-hub-imprints', imprints.length + shared)
  }
  if (anniversaries) {
    const next = anniversaries.find(({ daysUntil }) => daysUntil >= 0)
    writeText('settings-hub-anniv-label', next?.title || '纪念日')
    writeText('settings-hub-anniv-value', !next ? '未设置' : next.daysUntil ? `还有 ${next.daysUntil} 天` : '就是今天')
  }
  if (diary) {
    const [page] = diary
    // On a phone every role has a journal of its own; those with the others are not lost.
    const none = isNativeApp() ? `和${character.name.trim() || 'TA'}还没有日记` : '还没有日记'
    writeText('settings-hub-diary-date', page ? page.date : none)
    writeText('settings-hub-diary-text', page ? (page.title || page.content).slice(0, 40) : '点这里写今天的第一篇')
  }
}

export const renderTokenStats = (): void => {
  const { rounds, tin, cacheRead, uncached, tout, total } = agent().getTodayUsageStats()
  const cells = { rounds, tin, hit: cacheRead, miss: uncached, tout, total }
  for (const [name, count] of Object.entries(cells)) writeText(`tok-stat-${name}`, shortCount(count))
}
