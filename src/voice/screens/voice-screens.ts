import type { FeatureScreens } from '../../ui/feature-screens'
import { afterReady } from '../../ui/ready'
import { readReadingSettings, reloadVoiceSource } from './speech/speech-settings'

export const createVoiceScreens = () => {
  return {
    pages: {
      reloadVoiceSource,
    },
    start() {
      readReadingSettings()
      afterReady(reloadVoiceSource)
    },
  } satisfies FeatureScreens
}
