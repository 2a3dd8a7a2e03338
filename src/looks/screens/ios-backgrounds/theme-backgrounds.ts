/*
 * Draws the pictures behind the pages and what depends on them: body classes, bubble colours,
 * tint, ink, status bar and the settings panel. The main route is drawAll, which
 * createShownBackgrounds calls whenever pictures, blur or dim have been read. A newly applied
 * theme is drawn at once and then reloaded; changed settings or another profile reload only if the
 * role's own background differs. A change of page needs only drawPlaces, handed out as followPage.
 */
import { agent } from '#src/ui/agent'
import { writeClass } from '#src/ui/elements'
import { onOverlaysChanged } from '#src/ui/overlays/overlays'
import { phone } from '#src/ui/phone'
import type { VemoThemeBg } from '#src/ui/pictures/theme-bg'
import { isFloralHomeOn } from '#src/ui/stored/floral-home'
import { isGridBright } from '../../sampled-grid-rules'
import { createPageInk } from '../ink/page-ink'
import { isShimmerOn } from '../ink/shimmer'
import { updateStatusBarStyle } from '../ink/status-bar'
import { lookSettingsAreShown, onLookSettingsShown } from '../look-settings'
import { onThemeApplied } from '../themes'
import { migrateThemeBackgrounds } from './background-store'
import { createCardMaterial } from './card-material'
import { chatPlaces, drawLayer, homePlaces } from './layers'
import { createShownBackgrounds } from './shown-backgrounds'
import { createThemeBg } from './theme-bg-global'
import { createThemeBgPanel } from './theme-bg-panel'
import { applyThemeBubbleStyle } from './theme-bubbles'
import { applyBackgroundTint } from './tint'
import './backgrounds.css'

export interface IosBackgrounds {
  themeBg: VemoThemeBg
  followPage(): void
  /**
   * Settles after the migration, the first load and the check for the role's own picture.
   */
  drawn: Promise<void>
}

/** The iPhone's pictures behind every page, and all that follows from them. */
export const initThemeBackgrounds = (): IosBackgrounds => {
  const { body } = document
  let barFrame = 0

  // Calls within one frame share a single update. barFrame goes back to 0 before the update runs,
  // so that a later call can book the next frame.
  const followBar = () => {
    if (barFrame) return
    barFrame = requestAnimationFrame(() => {
      barFrame = 0
      updateStatusBarStyle(backgrounds)
    })
  }

  /** Which picture lies where depends on the page in front. */
  const drawPlaces = () => {
    const places = [...homePlaces(), ...chatPlaces()]
    const paper = isFloralHomeOn()
    for (const place of places) {
      const shown = backgrounds.of(place.kind)
      drawLayer(place, shown)
      // Dim without a picture counts too: a dim of 0.3 alone sets the class. The floral home keeps
      // it off.
      writeClass(place.root, 'on-picture', !paper && (!!shown.picture || shown.dim > 0))
    }
    applyBackgroundTint(
      places.map(({ root, kind }) => [root, paper ? null : (backgrounds.of(kind).picture?.palette ?? null)]),
    )
    ink.schedule()
    followBar()
  }

  const drawSettings = () => {
    if (!lookSettingsAreShown()) return
    material.draw()
    panel.draw()
  }

  const drawAll = () => {
    const { picture, dim } = backgrounds.of('chat')
    const covered = !isFloralHomeOn() && (!!picture || dim > 0)
    writeClass(body, 'ios-theme-chat-layer', !isFloralHomeOn())
    writeClass(body, 'ios-chat-has-bg', covered && !!picture)
    writeClass(body, 'ios-chat-bg-bright', covered && !!picture?.grid && isGridBright(picture.grid, dim))
    writeClass(body, 'chat-on-picture', covered)
    writeClass(body, 'ios-chat-ink', covered && !!picture?.grid && isShimmerOn())
    applyThemeBubbleStyle()
    drawPlaces()
    drawSettings()
  }

  // drawAll uses constants that are set only below. That works because createShownBackgrounds does
  // not call it before something has been read.
  const backgrounds = createShownBackgrounds(drawAll)
  const ink = createPageInk(backgrounds)
  const panel = createThemeBgPanel(backgrounds, drawAll)
  const material = createCardMaterial(() => {
    ink.schedule()
    drawSettings()
  })

  material.apply()
  onLookSettingsShown(drawSettings)
  onOverlaysChanged(followBar)
  onThemeApplied(() => {
    material.apply()
    // Until the reload is done the pictures may still be those of the theme before; this draw is
    // for what can change at once, such as the bubble colours.
    drawAll()
    void backgrounds.reload()
  })
  // With an unchanged signature followRole reads no picture, yet the settings are drawn again,
  // since the role's name may stand in them.
  for (const name of ['morvik-settings-changed', 'morvik-profile-changed'] as const)
    phone().events.on(name, () => backgrounds.followRole().then(drawSettings))

  const load = async () => {
    await migrateThemeBackgrounds()
    await backgrounds.reload()
    // Until the records are read, nobody knows of the role's own picture.
    await agent().ready.then(backgrounds.followRole, () => {})
  }
  return { themeBg: createThemeBg(backgrounds.reload), followPage: drawPlaces, drawn: load() }
}
