import { selectElement, writeAttribute, writeClass, writeStyle } from '#src/ui/elements'
import { pages } from '#src/ui/pages'
import { currentThemeId } from '#src/ui/stored/custom-look'
import { isFloralHomeOn } from '#src/ui/stored/floral-home'
import { localStore, storeIfRoom } from '#src/ui/stored/local-store'
import { isIos } from '#src/ui/web-view/platform'
import { THEME_KEY } from '../look-key-rules'
import { FLORAL_THEME, isOffered, pageThemeOf, themeOf } from '../theme-rules'
import { applyAndroidBarStyle, startAndroidBars } from './android-bars'
import { claimOldLooks } from './custom/custom-look'
import { setFloralHome, startFloralSwitch } from './floral/floral-switch'
import { drawThemeChoice } from './theme-choice'

const HAS_STARTED = 'vemo_apple_refresh_v1'
const AVATARS = 'vemo_chat_avatars'

/** Where storage is full, what was chosen holds until the app is closed. */
const keep = (key: string, value: string): void => {
  localStore.removeItem(key)
  storeIfRoom(key, value)
}

/** The floral home is worn over the chosen theme, which waits beneath it. */
const shownTheme = (id: string) => (isFloralHomeOn() ? FLORAL_THEME : themeOf(id))

export const showThemeColor = (): void => {
  const entry = selectElement('meta[name=theme-color]')
  if (entry) writeAttribute(entry, 'content', shownTheme(currentThemeId()).pageColor)
}

const followers: (() => void)[] = []

/** For the looks that are laid over a theme. They hear of the first one too, and of the floral home's switch. */
export const onThemeApplied = (follow: () => void): void => void followers.push(follow)

/** Dresses the whole app, and remembers it. */
const applyChatTheme = (id: string): void => {
  const { body, documentElement: root } = document
  claimOldLooks()
  writeAttribute(body, 'data-chat-theme', id)
  writeAttribute(body, 'data-theme', isFloralHomeOn() ? 'floral' : pageThemeOf(id))
  writeAttribute(body, 'data-fixed-home', isFloralHomeOn() ? 'floral' : null)
  keep(THEME_KEY, id)
  drawThemeChoice(id, chooseTheme)
  writeStyle(root, 'color-scheme', shownTheme(id).dark ? 'dark' : 'light')
  applyAndroidBarStyle()
  writeStyle(root, 'background-color', shownTheme(id).pageColor)
  showThemeColor()
  for (const follow of followers) follow()
}

const chooseTheme = (id: string): void => {
  if (isFloralHomeOn()) setFloralHome(false)
  applyChatTheme(id)
  pages.reloadOpenConversation()
}

/** Whose face stands beside the messages: both, or only the role's in the bar above them. On paper it is always both. */
const setChatAvatarMode = (both: boolean): void => {
  writeClass(document.body, 'chat-avatars-on', both || isFloralHomeOn())
  keep(AVATARS, both ? '1' : '0')
}

const followFloralSwitch = (): void => {
  applyChatTheme(currentThemeId())
  setChatAvatarMode(localStore.getItem(AVATARS) === '1')
  // The chat is drawn again when all who listen have changed their dress.
  void Promise.resolve().then(() => pages.reloadOpenConversation())
}

/** The page is dressed already, before its first paint; all that follows from the theme is done here. */
export const startThemes = (): void => {
  startAndroidBars()
  startFloralSwitch(followFloralSwitch)
  const worn = document.body.dataset.chatTheme ?? 'minimal'
  keep(HAS_STARTED, '1')
  applyChatTheme(isIos() && !isOffered(worn, 'ios') ? 'chatblue' : worn)

  const bothAvatars = localStore.getItem(AVATARS) === '1'
  setChatAvatarMode(bothAvatars)
  const toggle = selectElement<HTMLInputElement>('#home-chat-avatars-toggle')
  if (!toggle) return
  toggle.checked = bothAvatars
  toggle.addEventListener('change', () => {
    setChatAvatarMode(toggle.checked)
    pages.reloadOpenConversation()
  })
}
