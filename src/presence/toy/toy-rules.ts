import { clamp, numberOf } from '#src/runtime/basics/value-rules'

export type ToyConnection = 'idle' | 'scanning' | 'connecting' | 'connected' | 'disconnected' | 'error'

export type ToyReason =
  'auto-stop-timeout' | 'background-auto-stop' | 'device-lost' | 'manual-stop' | 'ai-duration-elapsed'

export interface ToyStatus {
  status: ToyConnection
  deviceId: string
  deviceName: string
  /** Whatever the status says: a device that is held may be running, and can be stopped. */
  holdsDevice: boolean
  intensity: number
  maxIntensity: number
  controlSource: 'ai' | null
  /** The connection has ended before a stop arrived: only the device's own button can stop it now. */
  leftRunning?: boolean
  reason?: ToyReason
  error?: string
}

export interface ScannedDevice {
  deviceId: string
  name: string
  rssi?: number
  isTarget: boolean
}

export interface ToyIntensityResult {
  ok: true
  appliedIntensity: number
  requestedIntensity: number
  capped: boolean
  adjusted: boolean
  maxIntensity: number
  durationSeconds: 0
  message: string
}

export const TOY_NAME_PATTERN = /monster/i
export const DEFAULT_TOY_NAME = 'MONSTERPUB'
export const DEFAULT_CAP = 50

/** Below this the motor does not turn. */
const LOWEST_LEVEL = 10
const LONGEST_ROLE_SECONDS = 60

export const clampLevel = (level: unknown): number => clamp(Math.round(numberOf(level)), 0, 100)

export const effectiveLevel = (level: unknown, cap: number): number =>
  clampLevel(level) === 0 || clampLevel(cap) < LOWEST_LEVEL
    ? 0
    : clamp(clampLevel(level), LOWEST_LEVEL, clampLevel(cap))

/** How long a level that a role has set may last. */
export const roleSeconds = (asked: unknown): number =>
  clamp(numberOf(asked, LONGEST_ROLE_SECONDS), 1, LONGEST_ROLE_SECONDS)

const tellLevel = (requested: number, applied: number, cap: number): string => {
  if (applied === 0) return '已发送停止指令。'
  if (applied === requested) return `已发送强度 ${applied}。`
  return `已发送强度 ${applied}（你请求的是 ${requested}；设备最低有效档为 ${LOWEST_LEVEL}，并会遵守用户设置的安全上限 ${cap}）。`
}

export const intensityResult = (requested: number, applied: number, cap: number): ToyIntensityResult => ({
  ok: true,
  appliedIntensity: applied,
  requestedIntensity: requested,
  capped: applied < requested,
  adjusted: applied !== requested,
  maxIntensity: cap,
  durationSeconds: 0,
  message: tellLevel(requested, applied, cap),
})

export const toyCellText = ({ status }: ToyStatus): string => {
  if (status === 'connected') return '已连接'
  return status === 'connecting' || status === 'scanning' ? '连接中' : '未连接'
}
