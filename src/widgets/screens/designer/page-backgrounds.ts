import { agent } from '#src/ui/agent'
import { pages } from '#src/ui/pages'
import type { VemoThemeBg } from '#src/ui/pictures/theme-bg'
import { DEFAULT_BG, type HomeBgPage } from '../../design/home-marker-rules'
import type { HomeDesignRequest, ScopeTicket } from '../../types'
import type { EarWidgetHost } from '../host/host-types'
import { fetchDesignImage, isImageCode } from './pictures'

export const NO_PICTURES = 'TA 没有开放图片给你用（或者还没有可用图片）'

const themeBackgrounds = (): VemoThemeBg => {
  const backgrounds = pages.themeBackgrounds()
  if (!backgrounds) throw new Error('这个版本不支持换背景')
  return backgrounds
}

export interface BgChange {
  before: NonNullable<Parameters<VemoThemeBg['undoBg']>[0]>
  /** The size of the picture that the change has left there. */
  left: number
}

interface BgWish {
  request: HomeDesignRequest
  page: HomeBgPage
  /** A picture, or the theme's own background. */
  wish: string
  ticket: ScopeTicket
}

/** Null when the page had no picture to take away. Fails with words for the role that asked. */
export const changeBg = async (
  host: EarWidgetHost,
  { request: { characterId }, page, wish, ticket }: BgWish,
): Promise<BgChange | null> => {
  const images = agent().homeDesignImages(characterId)
  const isAllowed = agent().getSelfLook(characterId)?.allowed
  if (!isAllowed || (isImageCode(wish) && !images.length)) throw new Error(NO_PICTURES)
  const themeBg = themeBackgrounds()
  const picture = wish === DEFAULT_BG ? null : await fetchDesignImage(wish, images, host.media)
  if (!host.isCurrent(ticket)) throw new Error('首页主题已切换')
  const before = await (picture ? themeBg.setBgFromBlob(page, picture) : themeBg.clearBg(page))
  return before && { before, left: (await themeBg.getBgBlob(page, before.theme))?.size ?? 0 }
}

/** False when somebody has chosen another picture since: that stays. Fails when it may work another time. */
export const undoBg = async ({ before, left }: BgChange): Promise<boolean> => {
  const { kind, theme } = before
  const themeBg = themeBackgrounds()
  const shown = await themeBg.getBgBlob(kind, theme)
  if (!shown && themeBg.hasImage(kind, theme)) throw new Error('图片读不到')
  return (shown?.size ?? 0) === left && themeBg.undoBg(before)
}
