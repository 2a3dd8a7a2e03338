import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { run, stop } from './commands/run'

const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'microsoft-edge']
const ON_A_MAC = ['Google Chrome', 'Chromium', 'Microsoft Edge'].map(
  (name) => `/Applications/${name}.app/Contents/MacOS/${name}`,
)

const placesOf = (name: string) => (process.env.PATH ?? '').split(delimiter).map((folder) => join(folder, name))

/** The path of an installed Chromium, Chrome or Edge; `BROWSER_PATH` names another one. */
export const findBrowser = (): string | undefined => {
  const { BROWSER_PATH } = process.env
  return (BROWSER_PATH ? [BROWSER_PATH] : [...NAMES.flatMap(placesOf), ...ON_A_MAC]).find((place) => existsSync(place))
}

/** Only where Debian's packages may be installed. */
const install = (what: string, packages: string) => {
  if (process.getuid?.() !== 0 || !run('command -v apt-get >/dev/null')) return
  console.log(`Installing ${what} …`)
  run(`apt-get update -qq && apt-get install -qqy --no-install-recommends ${packages}`, {
    DEBIAN_FRONTEND: 'noninteractive',
  })
}

/** Installs a browser when there is none and Debian's packages may be installed; else says what is missing. */
export const requireBrowser = () => {
  if (findBrowser()) return
  if (process.env.BROWSER_PATH) stop(`BROWSER_PATH names ${process.env.BROWSER_PATH}, but there is no such file.`)
  install('Chromium', 'chromium fonts-noto-cjk')
  if (!findBrowser())
    stop(
      'No browser was found: install Chromium or Chrome (on Debian: sudo apt install chromium), or name one in BROWSER_PATH.',
    )
}

const WEBKIT_PACKAGES = 'webkit2gtk-driver xvfb xauth'

/** WebKit's driver, and a screen for its window. */
export const hasWebKit = (): boolean =>
  ['WebKitWebDriver', 'xvfb-run', 'xauth'].every((name) => placesOf(name).some((place) => existsSync(place)))

/** Installs WebKit where it can. The other journeys do without it. */
export const wishForWebKit = () => {
  if (!hasWebKit()) install('WebKit', WEBKIT_PACKAGES)
  if (!hasWebKit()) console.log(`The journey in WebKit is left out (on Debian: sudo apt install ${WEBKIT_PACKAGES}).`)
}
