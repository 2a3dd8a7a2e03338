/*
 * Starts the looks of the app, by platform: iOS gets its own backgrounds and chat themes, other
 * platforms get the person's own look and the ambient effects, and both get photo spaces and
 * themes. Most parts are imported only when needed. Whatever follows the theme registers with
 * `onThemeApplied` before `startThemes`, which applies the first theme and runs those followers in
 * the order they registered.
 */
import { attempt } from '#src/ui/attempt'
import { selectElement } from '#src/ui/elements'
import type { FeatureScreens } from '#src/ui/feature-screens'
import { lateScreen } from '#src/ui/late-screen'
import { dressBeforeShown } from '#src/ui/ready'
import { isIos } from '#src/ui/web-view/platform'
import { applyCustomLook, startCustomLook } from './custom/custom-look'
import { applyHomeBackgrounds, refreshHomeBgLayers } from './custom/home-backgrounds'
import type { AmbientEffects } from './effects/ambient-effects'
import { refreshFloralHome } from './floral/floral-switch'
import type { IosBackgrounds } from './ios-backgrounds/theme-backgrounds'
import { drawLookSettings, onLookSettingsShown } from './look-settings'
import { onThemeApplied, showThemeColor, startThemes } from './themes'

/** The pictures and colours that a person chooses on Android and the web. */
const startOwnLooks = (): void => {
  const settings = lateScreen(() => import('./custom/custom-look-settings'))
  startCustomLook()
  onLookSettingsShown(() => attempt(async () => (await settings()).drawCustomLookSettings(), '暂时打不开'))
  onThemeApplied(() => {
    applyCustomLook()
    applyHomeBackgrounds()
  })
}

/** Snow and stars are loaded with the first theme that has them, or with their switch. */
const startAmbientEffects = (): void => {
  // Stays undefined until the module has loaded; this is how the follower below tells whether
  // there is anything to switch off.
  let effects: AmbientEffects | undefined
  const load = lateScreen(async () => {
    effects = (await import('./effects/ambient-effects')).createAmbientEffects()
    return effects
  })
  // Null for any page theme but snow and dusk, so also while the floral home is worn.
  const mode = () => (['snow', 'dusk'] as const).find((theme) => theme === document.body.dataset.theme) ?? null
  onLookSettingsShown(() => attempt(async () => (await load()).drawFxToggle(), '暂时打不开'))
  onThemeApplied(() => {
    // Loaded effects hear of every theme, and null ends the mode. Before that, null loads nothing.
    // After a load `mode()` is read again, since the theme may have changed meanwhile.
    if (effects) effects.setFxMode(mode())
    else if (mode()) void attempt(async () => (await load()).setFxMode(mode()), '暂时打不开')
  })
}

const startPhotoSpaces = (): void => {
  const mount = lateScreen(async () => (await import('./photo-spaces/photo-spaces')).mountPhotoSpaces())
  onThemeApplied(() => {
    // These are page themes, so the chat theme silver counts too: its page wears minimal.
    if (['minimal', 'chatblue'].includes(document.body.dataset.theme!)) dressBeforeShown(mount(), '[photo-spaces]')
  })
}

const startIosChat = async () => (await import('./ios-chat/ios-chat')).initIosChatThemes()

export const createLooksScreens = () => {
  let iosBackgrounds: IosBackgrounds | undefined

  const startIosBackgrounds = async () => {
    iosBackgrounds = (await import('./ios-backgrounds/theme-backgrounds')).initThemeBackgrounds()
    // Set before the wait, so the global is there while the backgrounds are still being drawn.
    window.VemoThemeBg = iosBackgrounds.themeBg
    await iosBackgrounds.drawn
  }

  return {
    pages: {
      showThemeColor,
      refreshFloralHome,
      drawLookSettings,
      // Until the iOS module has arrived, and on other platforms, the common home layers are
      // refreshed instead.
      refreshHomeBgLayers: () => (iosBackgrounds ? iosBackgrounds.followPage() : refreshHomeBgLayers()),
      themeBackgrounds: () => iosBackgrounds?.themeBg,
    },
    start() {
      if (isIos()) {
        dressBeforeShown(startIosBackgrounds(), '[ios-theme-system]')
        dressBeforeShown(startIosChat(), '[ios-chat-themes]')
      } else {
        startOwnLooks()
        startAmbientEffects()
      }
      startPhotoSpaces()
      startThemes()
      // Registered after `startThemes`, so the first theme does not draw the settings; later ones
      // do.
      onThemeApplied(drawLookSettings)
      // `toggle` fires on closing as well; `drawLookSettings` then finds the section hidden and
      // draws nothing.
      selectElement('#home-appearance')?.addEventListener('toggle', drawLookSettings)
    },
  } satisfies FeatureScreens
}
