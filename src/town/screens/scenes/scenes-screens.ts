/*
 * Connects the town's scenes to the phone and brings in their code by a dynamic import. `open`
 * waits for the agent before it opens the screen, while `start` publishes the same `open` on
 * `window` and passes on new scene messages.
 */
import { agent } from '#src/ui/agent'
import { attempt } from '#src/ui/attempt'
import type { FeatureScreens } from '#src/ui/feature-screens'
import { lateScreen } from '#src/ui/late-screen'
import { phone } from '#src/ui/phone'
import { isNativeApp } from '#src/ui/web-view/platform'
import type { VemoCitySocial } from '../../types'

declare global {
  interface Window {
    VemoCitySocial?: VemoCitySocial
  }
}

/** The scenes of the town are in the phone apps alone. */
export const createSceneScreens = () => {
  const scenes = lateScreen(() => import('./town-scenes').then((m) => m.createTownScenes()))
  const open: VemoCitySocial['open'] = (options) =>
    attempt(async () => {
      await agent().ready
      await (await scenes()).open(options)
    }, '暂时打不开')
  return {
    pages: { openTownScenes: open },
    start() {
      if (!isNativeApp()) return
      window.VemoCitySocial = { open, close: () => void scenes().then((screen) => screen.close()) }
      phone().events.on('vemo-city-scene-message', async ({ sceneId }) => {
        // In a hidden page the message is dropped rather than kept for later.
        if (!document.hidden) (await scenes()).lineSpoken(sceneId)
      })
    },
  } satisfies FeatureScreens
}
