/*
 * Reports made-up app usage, scaled to the hours asked for, once the `usage` permission is
 * granted.
 */
import type { VemoUsagePlugin } from '#src/platform/plugins/vemo-usage'
import { type NativePlugin, refuse } from '../plugin'
import { openSettings, type System } from '../system'

const MINUTES_A_DAY = { 抖音: 96, 微信: 42, 哔哩哔哩: 35 }

export const createUsage = (system: System): NativePlugin<VemoUsagePlugin> => {
  const permitted = () => system.permission('usage') === 'granted'
  return {
    isPermitted: () => ({ permitted: permitted() }),
    openUsageSettings: openSettings(system, 'usage'),
    getUsageSummary: ({ hours }) => {
      if (!permitted()) refuse('使用情况访问权限未授权')
      // The table holds minutes for 24 hours. For 6 hours, 96 becomes 24, 42 becomes 10.5 and
      // rounds to 11, and 35 becomes 8.75 and rounds to 9.
      const apps = Object.entries(MINUTES_A_DAY).map(([appName, minutes]) => ({
        appName,
        minutes: Math.round((minutes * hours) / 24),
      }))
      return { ok: true, hours, apps, battery: { percent: 64, charging: false } }
    },
  }
}
