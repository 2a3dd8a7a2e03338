/*
 * Turns two sources of events, changes of the home's layout or theme and changes of a page's
 * background, into short notes with a key for the kind of change.
 */
import { themeOf } from '#src/looks/theme-rules'
import { phone } from '#src/ui/phone'
import { describeWidgets } from '../../design/home-description-rules'
import { HOME_PAGE_NAMES } from '../../design/home-marker-rules'
import type { EarWidgetHost } from '../host/host-types'
import { widgetNames } from './home-state'

/**
 * A background event can name the chat page too, which is not one of the home's own pages.
 */
const PAGE_NAMES = { ...HOME_PAGE_NAMES, chat: '聊天' }

/** Lets all roles know what the person has changed by hand. */
export const tellOfUserChanges = (host: EarWidgetHost, note: (text: string, key: string) => void): void => {
  // Reasons other than these three pass without a note.
  host.onChange((reason, saved) => {
    if (reason === 'commit') {
      note(`TA 自己动手改了「耳边」首页，现在是：${describeWidgets(saved, widgetNames(host))}`, 'home-layout')
    } else if (reason === 'restore') note('TA 把「耳边」首页换回了上一版', 'home-layout')
    else if (reason === 'theme') note(`TA 把手机主题换成了「${themeOf(saved.themeId).label}」`, 'theme')
  })
  // The key contains the page, so changes on two pages are two subjects, whereas a commit and a
  // restore share one.
  phone().events.on('vemo-theme-bg-changed', ({ kind, action }) => {
    const page = PAGE_NAMES[kind]
    note(action === 'reset' ? `TA 把${page}页的背景恢复成了主题默认` : `TA 给${page}页换了一张新的背景图`, `bg-${kind}`)
  })
}
