import { writeAttribute, writeStyle } from '../elements'
import { isIos } from './platform'

/** What the iPhone's body text has when nobody has changed it. */
const BODY_PX = 17
/** More would leave no room for the words on a phone. */
const MOST = 1.5

const measure = (): number => {
  const probe = document.body.appendChild(document.createElement('p'))
  probe.id = 'text-size'
  probe.textContent = '一'
  probe.style.cssText = `position: absolute; visibility: hidden; font: ${BODY_PX}px/1 sans-serif`
  if (isIos()) probe.style.font = '-apple-system-body'
  // Android shows more than it tells of.
  const shown = isIos() ? Number.parseFloat(getComputedStyle(probe).fontSize) : probe.offsetHeight
  probe.remove()
  return shown / BODY_PX
}

/**
 * Takes over the size in which the system shows text. Android's web view has enlarged it already; the iPhone's leaves
 * that to the page.
 */
const followTextSize = (): void => {
  const scale = measure()
  writeAttribute(document.documentElement, 'data-text', scale > 1.1 ? 'large' : null)
  if (isIos()) writeStyle(document.documentElement, '--text-scale', String(Math.min(MOST, Math.max(1, scale))))
}

export const startTextSize = (): void => {
  followTextSize()
  // It may have been changed meanwhile.
  document.addEventListener('visibilitychange', () => document.hidden || followTextSize())
}
