import { clockText } from '#src/runtime/basics/date-rules'
import { clamp, numberOf } from '#src/runtime/basics/value-rules'
import type { Settings } from '#src/runtime/types'

const numberIn = (field: string, usual: number): number => (field.trim() ? numberOf(field, usual) : usual)

export const minutesIn = (field: string, max: number, usual: number): number =>
  clamp(Math.round(numberIn(field, usual)), 1, max)

export const frequencyIn = (shortest: string, longest: string): Omit<Settings['proactive'], 'momentsMode'> => {
  const messageMinHours = Math.max(1, numberIn(shortest, 4))
  return { messageMinHours, messageMaxHours: Math.max(messageMinHours, numberIn(longest, 8)) }
}

export const napStatusText = (napUntil: number, now: number): string =>
  napUntil > now ? `休眠到 ${clockText(napUntil)}` : ''

export const lockdownText = (reason: unknown, remainingSeconds: unknown): string => {
  const minutes = Math.max(1, Math.ceil(numberOf(remainingSeconds) / 60))
  return `对话已被锁定，${reason ? `原因：${reason}，` : ''}将在 ${minutes} 分钟后自动解锁。`
}
