import type { FeatureScreens } from '../../ui/feature-screens'
import { lateScreen } from '../../ui/late-screen'
import { startForegroundChain } from './foreground/foreground-chain'
import { runProactiveReply } from './foreground/run-proactive-reply'

export const createPresenceScreens = () => {
  const guardToast = lateScreen(() => import('./foreground/guard-toast').then((m) => m.createGuardToast()))
  return {
    pages: {
      runProactiveReply,
      showGuardToast: async (...content) => (await guardToast())(...content),
    },
    start() {
      startForegroundChain()
    },
  } satisfies FeatureScreens
}
