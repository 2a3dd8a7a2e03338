import type { FeatureScreens } from '../../ui/feature-screens'
import { afterReady } from '../../ui/ready'
import { createCallPages } from './call/call-pages'
import { readReadingSettings, reloadVoiceSource } from './speech/speech-settings'

export const createVoiceScreens = () => {
  const calls = createCallPages()
  return {
    pages: {
      ...calls.pages,
      reloadVoiceSource,
    },
    start() {
      calls.start()
      readReadingSettings()
      afterReady(reloadVoiceSource)
    },
  } satisfies FeatureScreens
}
