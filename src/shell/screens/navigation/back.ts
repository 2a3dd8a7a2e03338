import { agent } from '#src/ui/agent'
import { somethingLiesOnTop, stepBackOnTop } from '#src/ui/back'
import { isComposing } from '#src/ui/controls/keys'
import { homeIsShown } from '#src/ui/home-shown'
import { pages } from '#src/ui/pages'
import { phone } from '#src/ui/phone'
import { userIsOnThePhone, voiceIsAnswered } from '#src/ui/talk-state'
import { isAndroid, isNativeApp } from '#src/ui/web-view/platform'
import { activeHomePage, switchHomeTab } from '../home/tabs'
import { closeHomePanels, homePanelIsOpen } from './navigation'

declare global {
  interface Window {
    /** For the Android shell: whether the screens can be used, and the step back in whatever lies on top. */
    VemoAndroidParity?: { ready: boolean; back(): boolean; error?: string }
  }
}

/** The topmost first. */
const BACK_STEPS: [applies: () => boolean, step: () => unknown][] = [
  [somethingLiesOnTop, stepBackOnTop],
  [homePanelIsOpen, closeHomePanels],
  [() => !homeIsShown(), () => pages.goHome()],
  [() => activeHomePage() === 'home-roster', () => switchHomeTab('home-touch')],
]

/** One step back from wherever one is; false on the bare home. */
export const goBack = (): boolean => {
  const next = BACK_STEPS.find(([applies]) => applies())
  next?.[1]()
  return next !== undefined
}

const MOST_STEPS = 10

/**
 * A browser's back button leaves the page, unless its history has a step here. Browsers pass over steps that nobody has
 * tapped or typed for, so none can be added once the button is pressed. Each tap and letter adds two, since some screens
 * come by themselves, and some ask before they go.
 */
const followBrowser = (): void => {
  let at = Number(history.state)
  const addSteps = ({ isTrusted }: Event) => {
    // The app presses buttons of its own to go back.
    if (!isTrusted) return
    const wanted = Math.min(at + 2, MOST_STEPS)
    while (at < wanted) history.pushState(++at, '')
  }
  for (const sign of ['click', 'input']) document.addEventListener(sign, addSteps, true)
  window.addEventListener('popstate', ({ state }) => {
    const before = at
    at = Number(state)
    // On the bare home it passes over the steps that are left, and then leaves.
    if (at < before && !goBack()) history.go(-at || -1)
  })
}

/**
 * A closed app could neither stop the toy any more nor finish a save. Where the toy would not stop, the app stays
 * to say so.
 */
const exitApp = async (): Promise<void> => {
  const toy = agent().getToyController()
  await toy.disconnect()
  if (toy.status().leftRunning) return
  await agent().finishSaving()
  await phone().plugins.App.exitApp()
}

/** With the app an answer would be lost, and a call cut. */
const somebodyTalks = (): boolean =>
  pages.rolesAreWriting() || agent().groupsAreAnswering() || userIsOnThePhone() || voiceIsAnswered()

const handleAndroidBack = (): void => {
  if (goBack()) return
  if (somebodyTalks()) void phone().plugins.App.minimizeApp()
  else void exitApp()
}

/** Every screen is loaded by its opener, so all of them can be used as soon as the records can. */
const loadAndroidParity = async (): Promise<void> => {
  try {
    await agent().ready
    window.VemoAndroidParity = { ready: true, back: stepBackOnTop }
    phone().events.emit('vemo-android-parity-ready')
  } catch (error) {
    window.VemoAndroidParity = { ready: false, error: (error as Error)?.message || String(error), back: stepBackOnTop }
    console.error('[android-parity]', error)
  }
}

export const startBack = (): void => {
  document.addEventListener('keydown', (event) => {
    if (event.key !== 'Escape' || event.repeat || event.defaultPrevented || isComposing(event)) return
    if (goBack()) event.preventDefault()
  })
  if (!isNativeApp()) followBrowser()
  if (!isAndroid()) return
  void loadAndroidParity()
  phone()
    .plugins.App.addListener('backButton', handleAndroidBack)
    .catch((error) => console.error('[backButton] 注册失败', error))
}
