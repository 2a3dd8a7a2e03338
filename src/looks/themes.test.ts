/*
 * Checks that the text colours of every theme stand out enough from their grounds. It reads the
 * tokens out of the stylesheet as plain text, lays half-transparent grounds over what is beneath
 * them, and computes contrast ratios, so no browser is needed. The price is that the stylesheet
 * must keep to the notation these patterns understand.
 */
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { CHAT_THEMES, pageThemeOf } from './theme-rules'

type Color = [red: number, green: number, blue: number, alpha: number]

const styles = readFileSync(new URL('themes.css', import.meta.url), 'utf8')

/** The tokens that a rule of exactly this selector sets. */
const tokensOf = (selector: string): Record<string, string> => {
  // The pattern finds innermost blocks, so a rule inside an at-rule counts like any other.
  // Comments ahead of a selector land in its text and are removed before the comparison.
  const rules = [...styles.matchAll(/([^{}]+)\{([^{}]*)\}/g)].filter(([, selectors]) =>
    selectors!
      .replace(/\/\*.*?\*\//gs, '')
      .split(',')
      .some((one) => one.trim() === selector),
  )
  // Where a token is set twice the later value wins, as in CSS. A declaration needs one space
  // after the colon and a closing semicolon to be seen.
  return Object.fromEntries(
    rules.flatMap(([, , body]) =>
      [...body!.matchAll(/--t-([\w-]+): ([^;]+);/g)].map(([, name, value]) => [name, value]),
    ),
  )
}

/**
 * Hex colours need six digits: `#f2f4f7` becomes 242, 244, 247 with alpha 1. Other notations must
 * name their alpha, as `over` calculates with it.
 */
const colorOf = (text: string): Color => {
  if (text === 'transparent') return [0, 0, 0, 0]
  if (text.startsWith('#'))
    return [
      ...text
        .slice(1)
        .match(/../g)!
        .map((pair) => Number.parseInt(pair, 16)),
      1,
    ] as Color
  return text.match(/[\d.]+/g)!.map(Number) as Color
}

/**
 * The ground must be opaque already, and so is the result: white at 0.5 over black gives 127.5 in
 * each channel.
 */
const over = (top: Color, ground: Color): Color =>
  [0, 1, 2, 3].map((at) => (at < 3 ? top[at]! * top[3] + ground[at]! * (1 - top[3]) : 1)) as Color

/**
 * Relative luminance as WCAG defines it; the alpha is ignored, so grounds are blended beforehand.
 */
const luminance = (color: Color): number => {
  const [red, green, blue] = color.map((part) =>
    part / 255 <= 0.04045 ? part / 255 / 12.92 : ((part / 255 + 0.055) / 1.055) ** 2.4,
  )
  return 0.2126 * red! + 0.7152 * green! + 0.0722 * blue!
}

/**
 * Sorting makes the order of arguments irrelevant. Black and white give 1.05 / 0.05 = 21, equal
 * colours 1.
 */
const contrast = (one: Color, other: Color): number => {
  const [dark, light] = [luminance(one), luminance(other)].sort((a, b) => a - b) as [number, number]
  return (light + 0.05) / (dark + 0.05)
}

test.each([...Object.keys(CHAT_THEMES), 'floral'])('every text of %s can be read on every ground', (id) => {
  const page = tokensOf(`[data-theme="${pageThemeOf(id)}"]`)
  // Without this a missing theme rule could go unnoticed behind the defaults of `:root`.
  expect(page).toHaveProperty('bg')
  // Later spreads win: defaults, then the page theme, then the chat theme.
  const tokens = { ...tokensOf(':root'), ...page, ...tokensOf(`[data-chat-theme="${id}"]`) }
  const color = (name: string) => colorOf(tokens[name]!)
  const on = (name: string, ground: Color) => over(color(name), ground)

  const bg = color('bg')
  const surface = on('surface', bg)
  const glass = on('glass', bg)
  const received = on('bubble-in', bg)
  // The accent's own alpha is replaced by 0.13.
  const washOf = (ground: Color) => over([...(color('accent').slice(0, 3) as [number, number, number]), 0.13], ground)
  const inks = ['ink-1', 'ink-2', 'ink-3', 'accent-text', 'danger']
  const grounds: [texts: string[], ground: string, color: Color][] = [
    [inks, 'bg', bg],
    [inks, 'surface', surface],
    [inks, 'glass', glass],
    [inks, 'fill on bg', on('fill', bg)],
    [inks, 'fill on surface', on('fill', surface)],
    [['accent-text'], 'what is chosen on glass', washOf(glass)],
    [['accent-text'], 'what is chosen on fill', washOf(on('fill', bg))],
    [['on-accent'], 'accent-fill', color('accent-fill')],
    [['on-bubble-out'], 'bubble-out', on('bubble-out', bg)],
    [['ink-1', 'ink-3', 'accent-text'], 'bubble-in', received],
    [['ink-dark-1'], 'lamp', color('lamp')],
  ]
  const pairs = grounds.flatMap(([texts, name, ground]) =>
    texts.map((text) => [`${text} on ${name}`, contrast(color(text), ground)] as const),
  )
  // 4.5 is the WCAG AA minimum for normal text. Comparing the filtered list makes a failure name
  // each weak pair with its ratio.
  expect(pairs.filter(([, value]) => value < 4.5)).toEqual([])
})
