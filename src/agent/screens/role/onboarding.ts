import { agent } from '#src/ui/agent'
import { attempt } from '#src/ui/attempt'
import { selectElement } from '#src/ui/elements'
import { addMarkup } from '#src/ui/late-screen'
import { hideOverlay, showOverlay } from '#src/ui/overlays/overlays'
import { pages } from '#src/ui/pages'
import { storeIfRoom } from '#src/ui/stored/local-store'
import markup from './onboarding.html?raw'
import './onboarding.css'

const remember = async (): Promise<void> => {
  storeIfRoom('vemo_onboarding_seen', '1')
  await agent().saveSettings({ onboardingSeen: true })
}

/** The first words of the app. */
export const showOnboarding = (): void => {
  addMarkup(markup)
  selectElement('#onboarding-skip')!.addEventListener('click', remember)
  selectElement('#onboarding-start')!.addEventListener('click', async () => {
    await attempt(pages.openRoleConfig, '暂时打不开')
    hideOverlay('onboarding')
    await remember()
  })
  showOverlay('onboarding')
}
