import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { run, stop } from './commands/run'

const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'microsoft-edge']
const ON_A_MAC = ['Google Chrome', 'Chromium', 'Microsoft Edge'].map(
  (name) => `/Applications/${name}.app/Contents/MacOS/${name}`,
)

/** The path of an installed Chromium, Chrome or Edge; `BROWSER_PATH` names another one. */
export const findBrowser = (): string | undefined => {
  const folders = (process.env.PATH ?? '').split(delimiter)
  const places = NAMES.flatMap((name) => folders.map((folder) => join(folder, name)))
  const { BROWSER_PATH } = process.env
  return (BROWSER_PATH ? [BROWSER_PATH] : [...places, ...ON_A_MAC]).find((place) => existsSync(place))
}

const installBrowser = () => {
  if (process.getuid?.() !== 0 || !run('command -v apt-get >/dev/null')) return
  console.log('Installing Chromium …')
  run('apt-get update -qq && apt-get install -qqy --no-install-recommends chromium fonts-noto-cjk', {
    DEBIAN_FRONTEND: 'noninteractive',
  })
}

/** Installs a browser when there is none and Debian's packages may be installed; else says what is missing. */
export const requireBrowser = () => {
  if (findBrowser()) return
  if (process.env.BROWSER_PATH) stop(`BROWSER_PATH names ${process.env.BROWSER_PATH}, but there is no such file.`)
  installBrowser()
  if (!findBrowser())
    stop(
      'No browser was found: install Chromium or Chrome (on Debian: sudo apt install chromium), or name one in BROWSER_PATH.',
    )
}
