import { clamp, numberOf } from '#src/runtime/basics/value-rules'
import type { Settings } from '#src/runtime/types'

export type WakeSyncResult =
  { ok: true; revision: number; retried?: true } | { ok: false; reason: 'disabled' | 'unauthorized' | 'offline' }

export const wakeDailyLimit = (limit: unknown, fallback: number): number =>
  clamp(Math.round(numberOf(limit, fallback)), 0, 20)

const clockTime = (time: string, fallback: string): string => (/^\d{1,2}:\d{2}$/.test(time) ? time : fallback)

/** How often, when and with what the server may wake the user. */
export const wakeSettingsPayload = (
  { serverWake, possessSleep, serverPush }: Settings,
  { timezone, desire }: { timezone: string; desire: boolean },
) => ({
  dailyLimit: wakeDailyLimit(serverWake.dailyLimit, 6),
  minIntervalMinutes: 120,
  quietHours: {
    start: clockTime(possessSleep.start, '23:00'),
    end: clockTime(possessSleep.end, '08:00'),
    timezone: timezone || 'Asia/Shanghai',
  },
  types: { missing_you: true, greeting: true, follow_up: true, after_fight: true, desire },
  show_message_preview: Boolean(serverPush.showPreview),
})

const FAILURE_LINES = {
  disabled: '',
  unauthorized: '服务器拒绝了令牌，请检查用户令牌',
  offline: '服务器暂未连接，设置已保存在本机',
}

export const wakeStatusLine = (result?: WakeSyncResult): string => {
  if (!result) return ''
  return result.ok ? '唤醒设置已同步到服务器' : FAILURE_LINES[result.reason]
}
