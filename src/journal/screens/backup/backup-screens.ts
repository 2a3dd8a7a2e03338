import { agent } from '#src/ui/agent'
import type { FeatureScreens } from '#src/ui/feature-screens'
import { lateScreen } from '#src/ui/late-screen'
import { afterReady } from '#src/ui/ready'
import { showNotionStatus } from './notion-status'

declare global {
  interface Window {
    VemoBackup: Window['MorvikAgent']['backup']
  }
}

export const createBackupScreens = () => {
  const screen = lateScreen(() => import('./backup-screen').then((m) => m.createBackupScreen()))
  return {
    cells: {
      'home-backup': async () => (await screen()).open(),
      'home-notion-connect': async () => (await screen()).openAtNotion(),
    },
    start() {
      window.VemoBackup = agent().backup
      afterReady(() => window.VemoBackup.loadBackupConfig().then(showNotionStatus, () => {}))
    },
  } satisfies FeatureScreens
}
