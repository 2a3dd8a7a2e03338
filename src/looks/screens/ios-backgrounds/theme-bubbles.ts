/*
 * Gives each iPhone theme its own colours for the two sides' chat bubbles. Both the style rules
 * and the settings rows take the stored colour from chosenColor, so they agree on what counts as
 * chosen. A row saves its colour and reports to saved; the caller's redraw must then run
 * applyThemeBubbleStyle for the chat to show it. While the floral home is on, the rules are empty.
 */
import { html, nothing } from 'lit-html'
import { isFloralHomeOn } from '#src/ui/stored/floral-home'
import { bubbleCss } from '../../backgrounds/custom-look-rules'
import { bubbleTextColor } from '../../backgrounds/tint-rules'
import { isHexColor } from '../../color-rules'
import { colorWell, smallButton } from '../look-rows'
import { themeBubbleColor, writeRules } from '../theme-styles'
import { currentIosTheme, readThemeEntry, saveThemeEntry } from './theme-store'

const BUBBLES = 'vemo_ios_theme_bubbles_v1'

const BUBBLE_LABELS = { me: '我的气泡', ai: 'TA 的气泡' }

type Side = keyof typeof BUBBLE_LABELS

const SIDES = Object.keys(BUBBLE_LABELS) as Side[]

/** In this theme the role's words stand on the page itself. */
const hasNoBubble = (side: Side): boolean => side === 'ai' && currentIosTheme() === 'minimal'

const chosenColor = (side: Side): string => {
  const stored = readThemeEntry(BUBBLES, currentIosTheme(), side)
  // A stored value that is no hex colour counts as not chosen. #AABBCC comes back as #aabbcc; a
  // side without a bubble gives an empty string, though its stored colour stays.
  return isHexColor(stored) && !hasNoBubble(side) ? stored.toLowerCase() : ''
}

export const applyThemeBubbleStyle = (): void =>
  writeRules(
    'ios-theme-bubble-style',
    isFloralHomeOn()
      ? ''
      : SIDES.map((side) => bubbleCss(side, chosenColor(side), bubbleTextColor(chosenColor(side)))).join(''),
  )

/** `saved` hears whether a colour could be stored. */
export const bubbleRowsHtml = (saved: (kept: boolean) => void) => {
  const row = (side: Side) => {
    // Without a colour the entry is undefined, which JSON.stringify leaves out, so a reset removes
    // the stored choice.
    const choose = (color?: string) => saved(saveThemeEntry(BUBBLES, currentIosTheme(), side, color?.toLowerCase()))
    return html`
      <div class="look-row ${hasNoBubble(side) ? 'ios-bubble-off' : ''}" data-bubble-kind=${side}>
        ${colorWell(BUBBLE_LABELS[side], chosenColor(side) || themeBubbleColor(side), choose, { disabled: hasNoBubble(side) })}
        <span class="text">${BUBBLE_LABELS[side]}</span>${smallButton('恢复默认', () => choose(), !chosenColor(side))}
      </div>`
  }
  return html`
    <div class="look-ruled" id="ios-theme-bubbles">
      ${SIDES.map(row)}
      ${hasNoBubble('ai') ? html`<p class="help" id="ios-theme-bubble-note">苹果白里 TA 的消息是无气泡的纯文字，只能设我的气泡。</p>` : nothing}
    </div>`
}
