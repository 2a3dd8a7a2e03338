import { agent } from '../../../ui/agent'
import { attempt } from '../../../ui/attempt'
import { selectElement } from '../../../ui/elements'
import { localStore, storeIfRoom } from '../../../ui/local-store'
import { hideOverlay, showOverlay } from '../../../ui/overlays'
import { pages } from '../../../ui/pages'
import { afterReady } from '../../../ui/ready'

const SEEN = 'vemo_onboarding_seen'

const remember = async (): Promise<void> => {
  storeIfRoom(SEEN, '1')
  await agent().saveSettings({ onboardingSeen: true })
}

/** The first words of the app, once. */
export const startOnboarding = (): void => {
  selectElement('#onboarding-skip')?.addEventListener('click', remember)
  selectElement('#onboarding-start')?.addEventListener('click', async () => {
    await attempt(pages.openRoleConfig, '暂时打不开')
    hideOverlay('onboarding')
    await remember()
  })
  afterReady(() => {
    if (agent().getSettings().onboardingSeen || localStore.getItem(SEEN) === '1') return
    setTimeout(() => showOverlay('onboarding'), 120)
  })
}
