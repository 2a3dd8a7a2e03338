import { selectElement } from '../elements'
import { homeIsShown } from '../home-shown'
import { phone } from '../phone'
import { isAndroid } from './platform'

const HOME_PAGES = ['home-ear', 'home-touch', 'home-roster', 'home-settings']

/** Full screens, the topmost last. */
const SCREENS = [
  'moments-page',
  'phone-page',
  'ios-phone-app',
  'ios-journal',
  'android-city',
  'android-life-room',
  'android-nursery',
  'ov-agent-config',
  'ov-call',
]

const ERROR_NAMES = ['Error', 'TypeError', 'SyntaxError', 'RangeError', 'ReferenceError', 'URIError']

const shows = (id: string): boolean => {
  const screen = selectElement(`#${id}`)
  return (
    !!screen && !screen.hidden && screen.getClientRects().length > 0 && getComputedStyle(screen).visibility !== 'hidden'
  )
}

const currentRenderPage = (): string => {
  const screen = [...SCREENS].reverse().find(shows)
  if (screen) return screen
  if (!homeIsShown()) return 'chat'
  return HOME_PAGES.find((id) => selectElement(`#${id}`)?.classList.contains('active')) ?? 'home'
}

let lastSent = ''

/** Tells the phone what the page was doing, in names of ours alone: never a word of the user. */
export const recordRenderEvent = (kind: string, errorName = ''): void => {
  if (!isAndroid()) return
  const event = { kind, page: currentRenderPage(), error: ERROR_NAMES.includes(errorName) ? errorName : '' }
  const text = JSON.stringify(event)
  if (text === lastSent) return
  lastSent = text
  phone()
    .plugins.VemoRender.recordEvent(event)
    .catch(() => {})
}
