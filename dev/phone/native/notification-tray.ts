import type { LocalNotificationSchema } from '@capacitor/local-notifications'
import { type Device, remembered } from './device'

/** A notification of the system, whichever plugin ordered it. */
export interface TrayEntry {
  id: number
  /** The plugin that gets its events. */
  owner: string
  /** When it shows, or showed. */
  at: number
  /** Minutes after midnight, for one that comes again every day. */
  daily?: number
  shown: boolean
  content: Pick<LocalNotificationSchema, 'title' | 'body' | 'sound' | 'extra'> & { [more: string]: unknown }
}

export interface NotificationTray {
  all(): TrayEntry[]
  schedule(entry: Omit<TrayEntry, 'shown'>): void
  /** At once, under an id of its own. */
  show(owner: string, content: TrayEntry['content']): void
  remove(matches: (entry: TrayEntry) => boolean): void
  onShown(listener: (entry: TrayEntry) => void): void
}

/** The next time the clock shows so many minutes after midnight. */
export const nextDaily = (now: number, minutes: number): number => {
  const day = new Date(now)
  day.setHours(0, minutes, 0, 0)
  if (day.getTime() <= now) day.setDate(day.getDate() + 1)
  return day.getTime()
}

/** It belongs to the system: what is scheduled shows also when the app has ended. */
export const createNotificationTray = (device: Device): NotificationTray => {
  const entries = remembered<TrayEntry[]>(device, 'notifications', [])
  const listeners: ((entry: TrayEntry) => void)[] = []
  let cancelTimer = () => {}

  const showDue = () => {
    const now = device.clock.now()
    const due = entries.get().filter((entry) => !entry.shown && entry.at <= now)
    const rest = entries.get().filter((entry) => entry.shown || entry.at > now)
    const again = due.flatMap((entry) =>
      entry.daily === undefined ? [] : [{ ...entry, at: nextDaily(now, entry.daily) }],
    )
    entries.set([...rest, ...due.map((entry) => ({ ...entry, shown: true })), ...again])
    for (const entry of due) for (const listener of listeners) listener(entry)
    waitForNext()
  }
  const waitForNext = () => {
    cancelTimer()
    const next = Math.min(...entries.get().flatMap((entry) => (entry.shown ? [] : [entry.at])))
    // A timer holds 24 days at most; the wait starts again when it ends early.
    if (next < Infinity) cancelTimer = device.clock.after(Math.min(next - device.clock.now(), 2 ** 31 - 1), showDue)
  }
  waitForNext()

  return {
    all: entries.get,
    schedule: (entry) => {
      // A browser knows no replacing.
      const replaced = (other: TrayEntry) =>
        device.platform !== 'web' && other.id === entry.id && other.owner === entry.owner
      const others = entries.get().filter((other) => !replaced(other))
      entries.set([...others, { ...entry, shown: false }])
      waitForNext()
    },
    show: (owner, content) => {
      const id = Math.max(10_000, ...entries.get().map((entry) => entry.id)) + 1
      entries.set([...entries.get(), { id, owner, at: device.clock.now(), content, shown: false }])
      showDue()
    },
    remove: (matches) => {
      entries.set(entries.get().filter((entry) => !matches(entry)))
      waitForNext()
    },
    onShown: (listener) => listeners.push(listener),
  }
}
