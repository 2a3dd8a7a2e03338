import { every } from '#src/platform/every'
import { MINUTE_MS } from '#src/runtime/basics/date-rules'
import { agent } from '#src/ui/agent'
import { pages } from '#src/ui/pages'
import { phone } from '#src/ui/phone'
import { afterReady } from '#src/ui/ready'
import { markSeen, readLastSeen } from '#src/ui/stored/last-seen'
import { isCallActive } from '#src/ui/talk-state'
import { MESSAGES_ARRIVED } from '../../arrival-rules'
import {
  type Absence,
  cameByCheckIn,
  deliverCheckIn,
  followMorningCall,
  letGuardIn,
  letSleep,
  noteTap,
  openTappedRole,
  reactToJealousy,
  reactToPullback,
  type Step,
  writeOutOfTheBlue,
} from './foreground-steps'
import { collectPushed, startPushSync } from './ios-push-sync'

const FIRST_RESUME_MS = 2000
const RECHECK_MS = 30_000
/** By then a real return to the app has taken what waited. */
const AFTER_RETURN_MS = 400

type TaggedStep = [step: Step, tag: string]

const TAP: TaggedStep = [openTappedRole, '[possess] 通知跳转失败']
const CALL: TaggedStep = [followMorningCall, '[possess] 早安电话']

/** Runs the steps until one of them has acted, and tells whether one has. A failure is logged under the step's tag. */
const untilOneActs = async (steps: TaggedStep[]): Promise<boolean> => {
  for (const [step, tag] of steps) {
    if (await step().catch((error) => console.warn(tag, error))) return true
  }
  return false
}

/** Acts on what happened while the user was away. Never fails. */
const onForegroundResume = async (): Promise<void> => {
  // Read before the next check-in takes the place of this one.
  const absence: Absence = {
    lastSeen: readLastSeen(),
    returnedAt: phone().clock.now(),
    checkIn: agent().getSettings().checkIn,
  }
  markSeen()
  void agent().rescheduleCheckIn()

  const ended = await untilOneActs([
    TAP,
    CALL,
    [() => letSleep(absence), '[possess] 睡觉时段'],
    [reactToPullback, '[possess] 拉回关系事件处理失败'],
    [reactToJealousy, '[possess] 吃醋'],
  ])
  if (ended) return

  const collect: TaggedStep = [collectPushed, '[push-drain]']
  const call: TaggedStep = [() => deliverCheckIn(absence), '[possess] 查岗']
  if (await cameByCheckIn(absence)) {
    // The backend may take a minute, and the user may have left again by then.
    await untilOneActs([call])
    await untilOneActs([collect])
  } else {
    await untilOneActs([
      collect,
      [letGuardIn, '[possess] 跨角色查岗失败'],
      call,
      [writeOutOfTheBlue, '[possess] 主动消息失败'],
    ])
  }
  agent()
    .maybeAutoMoment()
    .catch((error) => console.warn('[auto-moment]', error))
}

/** The check-in counts from here. */
const noteLeaving = (): void => {
  noteTap()
  markSeen()
  void agent().rescheduleCheckIn()
}

/** Who is in the app or in a call is not missed, and no notification may say so. */
const noteContact = (): void => {
  if (phone().page.hidden() && !isCallActive()) return
  markSeen()
  const { enabled, lastScheduledAt } = agent().getSettings().checkIn
  if (enabled && lastScheduledAt && lastScheduledAt - phone().clock.now() < 2 * MINUTE_MS) {
    void agent().rescheduleCheckIn()
  }
}

/** Acts on what has come due while the app is open. Never fails. */
const foregroundRecheck = async (): Promise<void> => {
  noteContact()
  if (phone().page.hidden() || agent().isPossessAsleep()) return
  await untilOneActs([[reactToPullback, '[possess] 拉回关系事件处理失败（前台定时）']])
  await untilOneActs([
    [reactToJealousy, '[possess] 吃醋'],
    [letGuardIn, '[possess] 跨角色查岗失败（前台定时重检）'],
  ])
}

/** A notification tapped over the open app never hides the page: Android only pauses and resumes it. */
const listenForTapsInFront = (): void => {
  const { platform, plugins, clock } = phone()
  if (platform !== 'android') return
  plugins.App.addListener('resume', () => clock.after(AFTER_RETURN_MS, () => untilOneActs([TAP, CALL]))).catch(
    (error) => console.warn('[notify-tap-listener]', error),
  )
}

/** All of it waits for the records: a message added sooner would be saved in place of every stored chat. */
export const startForegroundChain = (): void => {
  const { clock, page, events } = phone()
  // The iPhone's way to tell of a tap, which may have started the app.
  events.on('morvik-open-conversation', ({ kind, characterId }) => void (kind === 'checkin' && noteTap(characterId)))
  afterReady(() => {
    // The notification that started the app does not wait for the rest.
    void untilOneActs([TAP])
    listenForTapsInFront()
    let resumed = new Promise<void>((resolve) => clock.after(FIRST_RESUME_MS, resolve)).then(() => {
      // Sooner it would hide from the first look how long the user was away.
      page.onHide(noteLeaving)
      return onForegroundResume()
    })
    page.onShow(() => {
      resumed = onForegroundResume()
    })
    every(clock, RECHECK_MS, foregroundRecheck)
    startPushSync(() => resumed)
    for (const name of ['vemo-android-proactive-delivered', MESSAGES_ARRIVED] as const) {
      events.on(name, ({ conversationIds }) => void pages.showArrivals(conversationIds))
    }
  })
}
