/*
 * Builds the text that describes the current home and hands it to the agent. `publish` stores a
 * description at once with the colour names known so far, then looks at the background of each
 * page and stores a second one only if a look has brought something new. `describe` reads the same
 * map that `lookAt` fills, so the first description may know that there is a picture but not yet
 * its colour.
 */
import { themeOf } from '#src/looks/theme-rules'
import { agent } from '#src/ui/agent'
import { pages } from '#src/ui/pages'
import { isIosFloralHome } from '#src/ui/stored/floral-home'
import { colorName } from '../../design/color-name-rules'
import { describeHome, type WidgetNames } from '../../design/home-description-rules'
import { HOME_PAGE_NAMES, type HomeBgPage } from '../../design/home-marker-rules'
import type { EarWidgetHost } from '../host/host-types'
import { averageColorOf } from './contact-sheet'

const FLORAL_STATE =
  '用户正在使用「花间来信」固定首页，耳边、触点、我的为固定排版；不允许修改小组件、照片装饰或三页背景。原主题配置已保留。'

const PAGES = Object.keys(HOME_PAGE_NAMES) as HomeBgPage[]

export const widgetNames = ({ cache }: EarWidgetHost): WidgetNames => ({
  conversations: new Map(cache['recent-chat']?.entries.map(({ id, name }) => [id, name])),
  anniversaries: new Map(cache.anniversary?.items.map(({ id, title }) => [id, title])),
})

/** Keeps the line that tells roles what the home looks like. */
export const createHomeState = (host: EarWidgetHost) => {
  /** What a background's colour is called, as long as it is the same picture. */
  const known = new Map<string, { size: number; name: string }>()
  let newest = 0

  const keyOf = (page: HomeBgPage) => `${host.scope().themeId}:${page}`

  const describe = (): string => {
    if (isIosFloralHome()) return FLORAL_STATE
    // False without a picture, the colour's name once it is known, and plain true for a picture
    // whose colour has not been worked out yet.
    const backgroundOf = (page: HomeBgPage) =>
      !!pages.themeBackgrounds()?.hasImage(page) && (known.get(keyOf(page))?.name || true)
    return describeHome({
      config: host.current(),
      themeName: themeOf(host.scope().themeId).label,
      backgrounds: { ear: backgroundOf('ear'), touch: backgroundOf('touch'), mine: backgroundOf('mine') },
      names: widgetNames(host),
    })
  }

  const store = () =>
    void agent()
      .setHomeState(describe())
      .catch(() => {})

  /** Answers whether anything is new. */
  const lookAt = async (page: HomeBgPage): Promise<boolean> => {
    // Taken before the first await: the theme may be switched while the picture loads, and the
    // colour must be filed under the theme it belongs to.
    const key = keyOf(page)
    const blob = await pages.themeBackgrounds()?.getBgBlob(page)
    // `delete` answers true only if a colour was known, so a picture that has gone is news once,
    // and a page that stays empty is none.
    if (!blob) return known.delete(key)
    // The byte size stands for the identity of the picture, which spares averaging its colours on
    // every publish.
    if (known.get(key)?.size === blob.size) return false
    known.set(key, { size: blob.size, name: colorName(await averageColorOf(blob)) })
    return true
  }

  return {
    describe,
    async publish() {
      const mine = ++newest
      store()
      if (isIosFloralHome()) return
      const news = await Promise.all(PAGES.map((page) => lookAt(page).catch(() => false)))
      // Only the latest call may store a second time; one that has been overtaken while it looked
      // at the pictures stays silent.
      if (news.some(Boolean) && mine === newest) store()
    },
  }
}
