import { agent } from '#src/ui/agent'
import { attempt } from '#src/ui/attempt'
import type { FeatureScreens } from '#src/ui/feature-screens'
import { lateScreen } from '#src/ui/late-screen'
import { pages } from '#src/ui/pages'
import { afterReady } from '#src/ui/ready'
import { localStore } from '#src/ui/stored/local-store'
import { startRoleRefresh } from './role/role-refresh'

const welcomeOnce = async (): Promise<void> => {
  if (agent().getSettings().onboardingSeen || localStore.getItem('vemo_onboarding_seen') === '1') return
  const { showOnboarding } = await import('./role/onboarding')
  setTimeout(showOnboarding, 120)
}

export const createAgentScreens = () => {
  const roleConfig = lateScreen(() => import('./role/role-config').then((m) => m.createRoleConfig()))
  const toolConfig = lateScreen(() => import('./tools/tool-config').then((m) => m.createToolConfig()))
  return {
    pages: {
      openRoleConfig: async (...how) => (await roleConfig()).open(...how),
      openToolConfig: async () => (await toolConfig()).open(),
    },
    cells: {
      'home-agent-config': () => pages.openRoleConfig(),
      'home-tools': () => pages.openToolConfig(),
    },
    start() {
      startRoleRefresh()
      afterReady(() => attempt(welcomeOnce, '暂时打不开'))
    },
  } satisfies FeatureScreens
}
