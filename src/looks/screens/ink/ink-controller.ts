import { writeAttribute, writeStyle } from '#src/ui/elements'
import { chooseInk, type InkChoice } from '../../backgrounds/ink-rules'
import type { CssColor, Ink } from '../../color-rules'
import { type Ground, joinGrounds, type Rect } from '../../sampled-grid-rules'
import { coatsOf, underCoats } from './ground'

/** These take one ink, which reads on whatever lies under any of them. */
export interface InkGroup {
  targets: HTMLElement[]
  /** The theme's own. Kept unless the other reads far better. */
  usual?: Ink
}

/** The theme's ink, with a veil where it needs one, looks cleaner on its cards than the other on their grey. */
const USUAL_FACTOR = 2

/** Words that lie on one picture. */
export interface InkArea {
  root: HTMLElement
  groups: InkGroup[]
  groundAt(rect: Rect): Ground | null
}

export interface InkController {
  /** One run in the next frame, however often it is asked for. */
  schedule(): void
  /** Something scrolls: once it rests, every text takes the ink that reads best. */
  scrolled(): void
}

interface InkOptions {
  /** Nothing while no picture is in sight. */
  areas(): InkArea[]
  /** Whether the ink follows while the text moves. Else it waits, and scrolling costs nothing. */
  follows: boolean
}

const INK_SETTLE_MS = 180

const mark = (element: HTMLElement, choice: InkChoice | null): void => {
  writeAttribute(element, 'data-ios-ink', choice?.ink ?? null)
  writeAttribute(element, 'data-ios-ink-help', choice?.veil ? 'veil' : choice?.strong ? 'strong' : null)
  writeStyle(element, '--ios-ink-veil', choice?.veil ? String(choice.veil) : '')
}

/** Null for a text that lies on paper, and keeps the theme's ink. What has no ground to go by is left as it is. */
const chooseAll = ({ root, groups, groundAt }: InkArea, settled: boolean): [HTMLElement, InkChoice | null][] => {
  const known = new Map<Element, CssColor[]>()
  const coatsDownTo = (element: Element): CssColor[] => {
    if (!known.has(element))
      known.set(element, [...(element === root ? [] : coatsDownTo(element.parentElement!)), ...coatsOf(element)])
    return known.get(element)!
  }
  const height = window.innerHeight
  const isInSight = ({ top, bottom }: DOMRect) => bottom > 0 && top < height

  return groups.flatMap(({ targets, usual }): [HTMLElement, InkChoice | null][] => {
    const places = targets
      .map((target) => ({ target, rect: target.getBoundingClientRect() }))
      .filter(({ rect }) => rect.width > 0 && rect.height > 0)
    const isOnPaper = ({ target }: { target: HTMLElement }) => coatsDownTo(target).some(({ a }) => a === 1)
    const onPaper = places.filter(isOnPaper)
    const onPicture = places.filter((place) => !onPaper.includes(place))
    const previous = onPicture.map(({ target }) => target.dataset.iosInk as Ink | undefined).find(Boolean)
    const inSight = onPicture.filter(({ rect }) => isInSight(rect))
    // What is about to come into sight is taken to lie at the edge, until it rests somewhere.
    const seen = inSight.length || previous ? inSight : onPicture
    const grounds = seen.flatMap(({ target, rect: { left, right, top, bottom } }) => {
      const ground = groundAt({
        left,
        right,
        top: Math.min(Math.max(top, 0), height - 40),
        bottom: Math.max(Math.min(bottom, height), 40),
      })
      return ground ? [underCoats(ground, coatsDownTo(target))] : []
    })
    const choose = (ground: Ground) =>
      usual ? chooseInk(ground, usual, USUAL_FACTOR) : chooseInk(ground, settled ? undefined : previous)
    const choice = grounds.length > 0 && choose(joinGrounds(grounds))
    return [
      ...onPaper.map(({ target }): [HTMLElement, null] => [target, null]),
      ...(choice ? onPicture.map(({ target }): [HTMLElement, InkChoice] => [target, choice]) : []),
    ]
  })
}

/** Marks words with the ink that reads on the picture under them. */
export const createInkController = ({ areas, follows }: InkOptions): InkController => {
  const marked = new Set<HTMLElement>()
  let frame = 0
  let scrolling: ReturnType<typeof setTimeout> | undefined

  const run = () => {
    frame = 0
    if (scrolling && !follows) return
    const shown = areas()
    // All is read before anything is written: one layout for the whole run.
    const choices = shown.flatMap((area) => chooseAll(area, !scrolling))
    const targets = new Set(shown.flatMap(({ groups }) => groups.flatMap(({ targets }) => targets)))
    for (const element of marked) {
      if (targets.has(element)) continue
      mark(element, null)
      marked.delete(element)
    }
    for (const [element, choice] of choices) {
      mark(element, choice)
      marked.add(element)
    }
  }

  const schedule = () => {
    if (!frame) frame = requestAnimationFrame(run)
  }

  return {
    schedule,
    scrolled() {
      clearTimeout(scrolling)
      scrolling = setTimeout(() => {
        scrolling = undefined
        schedule()
      }, INK_SETTLE_MS)
      if (follows) schedule()
    },
  }
}
