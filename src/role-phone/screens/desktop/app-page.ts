/*
 * Draws the desktop's small apps into one shared overlay and hands each an AppPage through which
 * it draws, reports and cleans up. Opening a page first runs the leave tasks of the one before,
 * then starts a new task list, and the identity of that list stands for the page. Whatever a page
 * draws or tells later is checked against it, so slow work of a page that was left cannot paint
 * over its successor.
 */
import { html, nothing, render } from 'lit-html'
import { keyed } from 'lit-html/directives/keyed.js'
import { messageOf } from '#src/runtime/basics/value-rules'
import { findRole } from '#src/ui/agent'
import { selectElement } from '#src/ui/elements'
import { icon } from '#src/ui/icons/icon'
import { addMarkup } from '#src/ui/late-screen'
import { hideOverlay, showOverlay } from '#src/ui/overlays/overlays'
import { tileHtml } from '../page/parts'
import type { OpenPhone } from '../page/phone-view'
import './app-page.css'
import markup from './app-page.html?raw'
import { showMusic } from './music-page'
import { showSettings } from './settings-page'
import { showCalendar, showClock } from './time-pages'
import type { AppPage } from './types'
import { showWallpapers } from './wallpaper-page'

const ID = 'ios-phone-app'

const PAGES = {
  settings: { title: '设置', sign: 'settings', show: showSettings },
  music: { title: '音乐', sign: 'music', show: showMusic },
  calendar: { title: '日历', sign: 'calendar', show: showCalendar },
  clock: { title: '时钟', sign: 'clock', show: showClock },
  wallpaper: { title: '壁纸', sign: 'photo', show: showWallpapers },
}

export type AppPageName = keyof typeof PAGES

/** The full page in which the desktop's own small apps show, one at a time. */
export const createAppPage = () => {
  addMarkup(markup)
  const overlay = selectElement(`#${ID}`)!
  /** Of the page that is shown: a new list for every page. */
  let leaveTasks: (() => void)[] = []

  const leave = () => {
    for (const task of leaveTasks) task()
    // A new array instead of an emptied one: pages compare lists by identity, so this assignment
    // is what closes the old page.
    leaveTasks = []
  }

  return (phone: OpenPhone, name: AppPageName): void => {
    if (!phone.isHeld()) return
    leave()
    // Must be read after leave(), which has just put the new list in place.
    const mine = leaveTasks
    const { title, sign, show } = PAGES[name]
    const ownerName = findRole(phone.ownerId)?.character.name.trim() ?? ''
    let main: unknown = nothing
    let status = ''

    const draw = () => {
      if (leaveTasks !== mine) return
      // Keying main by the task list makes lit build that element anew for each page instead of
      // patching the previous app's nodes.
      render(
        html`
          <header class="bar">
            <button class="icon-button" data-close aria-label="返回小手机"><span class="sign">‹${icon('back')}</span></button>
            <div class="text"><p class="small cut">${ownerName || 'TA'}的手机</p><h1>${title}</h1></div>
            ${tileHtml(sign)}
          </header>
          ${keyed(mine, html`<main class="ph-app-main">${main}</main>`)}
          <p class="ph-app-status" role="status">${status}</p>
        `,
        overlay,
      )
    }

    const page: AppPage = {
      phone,
      ownerName,
      isOpen: () => leaveTasks === mine,
      onLeave: (task) => void mine.push(task),
      draw(content) {
        main = content
        // Calls the closure's draw above, not this method.
        draw()
      },
      tell(text) {
        status = text
        draw()
      },
      async attempt(work) {
        try {
          // Awaiting inside the try catches both a direct throw and a rejected promise.
          await work()
        } catch (error) {
          page.tell(messageOf(error))
        }
      },
      leaveFor(go) {
        hideOverlay(ID)
        go()
      },
    }

    draw()
    show(page)
    // The overlay element is reused, so it would otherwise keep the last page's scroll position.
    overlay.scrollTop = 0
    showOverlay(ID, {
      hidden() {
        leave()
        phone.redraw()
      },
    })
  }
}
