import { selectElement } from '#src/ui/elements'
import { pickInk, relativeLuminance } from '../../color-rules'
import { chatPlaces, homePlaces, type Place } from '../ios-backgrounds/layers'
import type { ShownBackgrounds } from '../ios-backgrounds/shown-backgrounds'
import { themeColor } from '../theme-styles'
import { groundOfLayer } from './ground'
import { createInkController, type InkArea, type InkController, type InkGroup } from './ink-controller'
import './ink.css'

/** These take one ink as a whole. Every other text of the home takes its own. */
const WHOLE_SELECTOR = '.page-head > div, .page-head > button, .home-ear-hero, summary, .tabbar'

/** So do cards, and all cards of a page the same: one light and one dark beside each other look like a patchwork. */
const CARD_SELECTOR = `.ledger, .group, .tiles, .segment, .home-today-card, .home-atmos, .home-profile-card,
  .settings-hub-diary-card, .ios-recent-card, .home-detail-head, .ear-w, #home-chat-list, #home-role-list, #home-group-list, .button`

const CHAT_INK_SELECTOR = '.bubble, .msg-event, .wx-time, .idate, .chatblue-time, .msg-meta, .imeta'

const BAR_INK_SELECTOR = '.vemo-profile, #btn-home, #btn-walkie, #btn-menu'

const matchesIn = (root: HTMLElement, selector: string): HTMLElement[] =>
  root.matches(selector) ? [root] : [...root.querySelectorAll<HTMLElement>(selector)]

const holdsText = ({ childNodes }: Element): boolean =>
  [...childNodes].some((node) => node.nodeType === Node.TEXT_NODE && node.nodeValue!.trim())

const homeTargets = (element: Element): HTMLElement[] => {
  // Words on a picture of their own have their ink already.
  if (!(element instanceof HTMLElement) || element.matches('.ew-media, .ew-has-bg')) return []
  if (element.matches(`${WHOLE_SELECTOR}, ${CARD_SELECTOR}`) || holdsText(element)) return [element]
  return [...element.children].flatMap(homeTargets)
}

/** The rows in sight and a few around them: a chat may show thousands. */
const rowsInSight = (): HTMLElement[] => {
  const rows = selectElement('#messages')!.children as HTMLCollectionOf<HTMLElement>
  const firstBelow = (line: number): number => {
    let [from, to] = [0, rows.length]
    while (from < to) {
      const middle = (from + to) >> 1
      if (rows[middle]!.getBoundingClientRect().top > line) to = middle
      else from = middle + 1
    }
    return from
  }
  const first = Math.max(0, firstBelow(0) - 4)
  const end = Math.min(rows.length, firstBelow(window.innerHeight) + 3)
  return Array.from({ length: end - first }, (_, at) => rows[first + at]!)
}

const chatTargets = (root: HTMLElement): HTMLElement[] =>
  root.id === 'chat'
    ? rowsInSight().flatMap((row) => matchesIn(row, CHAT_INK_SELECTOR))
    : matchesIn(root, BAR_INK_SELECTOR)

/** The cards of a page, which stay as light or dark as the theme's paper, and the words that stand in one line. */
const inGroups = (root: HTMLElement, targets: HTMLElement[]): InkGroup[] => {
  const groups = new Map<Element, HTMLElement[]>()
  for (const target of targets) {
    const whole = target.matches(CARD_SELECTOR) ? root : (target.closest('.with-more') ?? target)
    groups.set(whole, [...(groups.get(whole) ?? []), target])
  }
  const paperInk = pickInk(relativeLuminance(themeColor('--t-surface').rgb))
  return [...groups].map(([whole, targets]) => ({ targets, usual: whole === root ? paperInk : undefined }))
}

/** Whatever moves words over a picture asks for their ink anew. Without a picture nothing is watched. */
const follow = (element: HTMLElement, ink: InkController): ((on: boolean) => void) => {
  const changes = new MutationObserver(ink.schedule)
  const moved = (event: Event) => {
    // The fading of the ink itself ends too.
    if (!['color', 'box-shadow'].includes((event as TransitionEvent).propertyName)) ink.schedule()
  }
  return (on) => {
    const listen = on ? element.addEventListener : element.removeEventListener
    listen.call(element, 'scroll', ink.scrolled, true)
    for (const name of ['transitionend', 'animationend', 'load']) listen.call(element, name, moved, true)
    if (on)
      changes.observe(element, {
        subtree: true,
        childList: true,
        characterData: true,
        attributeFilter: ['class', 'hidden', 'open'],
      })
    else changes.disconnect()
  }
}

/** The ink of the iPhone's home and chat. `schedule` is for changes of the pictures and of the page in front. */
export const createPageInk = (backgrounds: ShownBackgrounds): { schedule(): void } => {
  const areasOf = (places: Place[], targetsOf: (root: HTMLElement) => HTMLElement[]): InkArea[] =>
    places
      .filter(({ root }) => root.matches('.on-picture') && root.getClientRects().length > 0)
      .map(({ root, layer, kind }) => ({
        root,
        // A closed panel may still be sliding away: only the words that have an ink keep one.
        groups: inGroups(
          root,
          root.matches('.home-panel:not(.open)') ? matchesIn(root, '[data-ios-ink]') : targetsOf(root),
        ),
        groundAt: groundOfLayer(layer, backgrounds.of(kind)),
      }))

  const chatTakesInk = () => document.body.classList.contains('ios-chat-ink')
  const home = createInkController({ areas: () => areasOf(homePlaces(), homeTargets), follows: false })
  const chat = createInkController({
    areas: () => (chatTakesInk() ? areasOf(chatPlaces(), chatTargets) : []),
    follows: true,
  })
  const followHome = follow(selectElement('#vemo-home')!, home)
  const followChat = follow(selectElement('#chat')!, chat)

  const schedule = () => {
    followHome(selectElement('#vemo-home .on-picture') !== null)
    followChat(chatTakesInk())
    home.schedule()
    chat.schedule()
  }
  window.addEventListener('resize', schedule)
  return { schedule }
}
