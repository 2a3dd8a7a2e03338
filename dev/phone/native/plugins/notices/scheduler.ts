/*
 * Lets roles write by themselves at drawn times, as a background job on the device. The app hands
 * in the profiles through sync; a check every quarter of an hour finds the roles that are due, and
 * write gets the text, stores it as an event and shows a notification. The app then fetches the
 * events and acknowledges them. Until that happens the role stays silent, so at most one of its
 * scheduled texts waits at a time.
 */
import { randomUUID } from 'node:crypto'
import { askForUnpromptedText } from '#dev/services/model/play/people/unprompted-text'
import type {
  NativeProactiveEvent,
  ProactiveProfile,
  VemoProactivePlugin,
} from '#src/platform/plugins/notices/vemo-proactive'
import { inQuietHours } from '#src/presence/sleep-rules'
import { type Device, remembered } from '../../device'
import type { NotificationTray } from '../../notification-tray'
import type { NativePlugin } from '../../plugin'
import type { System } from '../../system'

const HOUR = 3_600_000
/** How often the system lets a background job run, and how long the scheduler waits after a failure. */
const JOB_EVERY = HOUR / 4

/**
 * A role is due once both times have passed. After a success retryAt is 0 and error is empty;
 * after a failure nextAt stays and only retryAt moves on.
 */
interface ScheduledRole {
  profile: ProactiveProfile
  nextAt: number
  retryAt: number
  error: string
}

export interface Scheduler {
  plugin: NativePlugin<VemoProactivePlugin>
  /** A role's time has come: that of the first who may write when none is named. A text spares it the model. */
  letRoleWrite(text?: string, roleId?: string): Promise<void>
}

/** The Android app's background job: it asks each role's model by itself, keeps the text and shows a notification. */
export const createScheduler = (device: Device, system: System, tray: NotificationTray): Scheduler => {
  const { clock } = system
  const roles = remembered<ScheduledRole[]>(device, 'proactive-roles', [])
  const events = remembered<NativeProactiveEvent[]>(device, 'proactive-events', [])
  let checking: Promise<void> | undefined

  // With minH 2, maxH 6 and a random 0.5 the wait is 2 + 0.5 * 4 = 4 hours, or 14,400,000 ms.
  const drawTime = ({ minH, maxH }: ProactiveProfile) =>
    clock.now() + Math.round((minH + Math.random() * (maxH - minH)) * HOUR)
  const isPending = (roleId: string) => events.get().some(({ characterId }) => characterId === roleId)
  const mayWrite = ({ profile }: ScheduledRole) => profile.enabled && !isPending(profile.id)
  // Reads the list afresh at each change, so a sync that came while the model was writing is not
  // undone. An id no longer in the list changes nothing.
  const change = (roleId: string, fields: Partial<ScheduledRole>) =>
    roles.set(roles.get().map((role) => (role.profile.id === roleId ? { ...role, ...fields } : role)))

  const write = async (profile: ProactiveProfile, given?: string) => {
    const { id: characterId, name, conversationId } = profile
    try {
      // An empty text counts as given; only a missing one asks the model.
      const text = given ?? (await askForUnpromptedText(system.http, profile))
      // Stored before the notification shows, so the text is there when the user taps it.
      events.set([...events.get(), { id: randomUUID(), characterId, conversationId, text, at: clock.now() }])
      change(characterId, { nextAt: drawTime(profile), retryAt: 0, error: '' })
      tray.show('VemoNotify', { title: name, body: text, extra: { characterId } })
    } catch (error) {
      // A failure is kept for status and not thrown, so the roles after this one still get their
      // turn. The next try is possible 900,000 ms later.
      change(characterId, { retryAt: clock.now() + JOB_EVERY, error: (error as Error).message })
    }
  }

  const writeDue = async () => {
    for (const role of roles.get().filter(mayWrite)) {
      const isDue = Math.max(role.nextAt, role.retryAt) <= clock.now()
      if (isDue && !inQuietHours({ possessSleep: role.profile.sleep }, clock.now())) await write(role.profile)
    }
  }
  const tick = () => {
    // A tick during a running check joins it and gets the same promise; a second check beside it
    // could write twice for one role. The finally clears the mark after a failure too.
    checking ??= writeDue().finally(() => {
      checking = undefined
    })
    return checking
  }
  const keepChecking = () =>
    clock.after(JOB_EVERY, () => {
      // Not awaited, so a slow model does not hold up the next timer.
      void tick()
      keepChecking()
    })
  if (device.platform === 'android') keepChecking()

  return {
    async letRoleWrite(text, roleId) {
      // With no roleId the comparison holds for each role, and the first that may write is taken.
      // Neither its time nor its quiet hours count here.
      const role = roles.get().find((one) => mayWrite(one) && (roleId ?? one.profile.id) === one.profile.id)
      if (!role) throw new Error('手机的排期里现在没有能写来的角色')
      await write(role.profile, text)
    },
    plugin: {
      sync: ({ profiles }) => {
        const before = roles.get()
        const schedule = (profile: ProactiveProfile): ScheduledRole => {
          const known = before.find((role) => role.profile.id === profile.id)
          // The wait starts anew with every message of the chat.
          const goesOn = (['lastMessageAt', 'minH', 'maxH'] as const).every(
            (key) => known?.profile[key] === profile[key],
          )
          // Same last message and same limits: the drawn time and any failure stay, and only the
          // profile is renewed.
          if (known && goesOn) return { ...known, profile }
          // An older time is taken over only for a role not yet in the list, and only if it still
          // lies ahead.
          const inherited = !known && profile.legacyNextAt > clock.now()
          return { profile, nextAt: inherited ? profile.legacyNextAt : drawTime(profile), retryAt: 0, error: '' }
        }
        // The new list replaces the old one, so a role missing from profiles loses its schedule;
        // its events stay.
        roles.set(profiles.map(schedule))
      },
      pending: () => ({ events: events.get() }),
      // Removing a role's event is also what lets it write again.
      ack: ({ ids }) => events.set(events.get().filter(({ id }) => !ids.includes(id))),
      tick,
      status: () => ({
        running: Boolean(checking),
        lastError: roles.get().find(({ error }) => error)?.error ?? '',
        scheduled: roles.get().some(({ profile }) => profile.enabled),
        notificationsEnabled: system.permission('notifications') === 'granted',
        backgroundRestricted: false,
        profiles: roles.get().map(({ profile: { id, enabled }, ...times }) => ({
          id,
          enabled,
          pending: isPending(id),
          ...times,
        })),
      }),
    },
  }
}
