import type { Settings } from '#src/runtime/types'
import { agent, findRole } from '#src/ui/agent'
import { callLocalApi } from '#src/ui/local-api'
import { mayLeavePlaces } from '#src/ui/overlays/form-overlay'
import { overlayAwaitsUser } from '#src/ui/overlays/overlays'
import { pages } from '#src/ui/pages'
import { phone } from '#src/ui/phone'
import { userIsOnThePhone } from '#src/ui/talk-state'
import { isIos } from '#src/ui/web-view/platform'
import type { GuardVisit } from '../../guard/guard-rules'
import { isCheckInDue } from '../../unprompted/check-in-rules'
import { OUT_OF_THE_BLUE } from '../../unprompted/occasion-rules'
import { drawProactiveTime, mayReachUser } from '../../unprompted/proactive-rules'

/** Something that may have happened while the user was elsewhere. True: it was acted on, and no later step runs. */
export type Step = () => Promise<boolean>

const characterOf = (roleId?: string) => findRole(roleId)?.character

const openChatWith = async (roleId: string, options: { byItself?: true; tapped?: true }): Promise<void> => {
  await agent().switchProfile(roleId)
  const [newest] = await callLocalApi('/conversations')
  if (newest) await pages.openConversation(newest.id, options)
  else pages.newChat()
}

const TAP_DELAY_MS = 400

/** Whose notification has brought the user here. */
let tappedRoleId: string | undefined

export const noteTap = (roleId?: string): void => {
  tappedRoleId = roleId
}

export const openTappedRole: Step = async () => {
  const { pending, characterId } = await agent().consumeNotificationTap()
  if (!pending || !characterId) return false
  noteTap(characterId)
  await agent()
    .drainAndroidProactive(true)
    .catch((error) => console.warn('[android-proactive] 通知消息稍后重试领取', error))
  if (await mayLeavePlaces()) await openChatWith(characterId, { tapped: true })
  return false
}

export const followMorningCall: Step = async () => {
  const { pending, status } = await agent().consumePendingCall()
  if (!pending) return false
  if (status === 'accepted') {
    await pages.connectMorningCall()
  } else {
    await pages.runProactiveReply(
      '你早上打电话叫用户起床，结果用户直接挂断了你的电话。按你的人设反应：可以委屈、可以生气、可以担心TA是不是还想睡，发一两句消息',
      '⚡ 你挂断了 TA 的早安电话',
    )
  }
  return true
}

/** One role has pulled the user back into the app, away from another, who has something to say about it. */
export const reactToPullback: Step = async () => {
  const event = await agent().getAppLockController()?.consumeLockdownPullbackEvent()
  if (!event?.pending || event.observerProfileId === event.ownerProfileId) return false
  if (!mayReachUser(findRole(event.observerProfileId))) return false
  const owner = characterOf(event.ownerProfileId)?.name.trim() || '另一位角色'
  await pages.runProactiveReply(
    `刚才「${owner}」把用户强行拉回 Vemo。你当时正和用户待在一起，也清楚地看见这件事。按你自己的人设主动表达真实反应：可以吃醋、不服、委屈、调侃或争取用户，但不要伪装成用户说的话，也不要声称执行了现实操作。`,
    '⚡ TA 被另一位角色拉走了',
    event.observerProfileId,
  )
  return true
}

export const reactToJealousy: Step = async () => {
  const event = await agent().getAppLockController()?.consumeJealousyEvent()
  if (!event?.pending || !mayReachUser(agent().getSettings())) return false
  await pages.runProactiveReply(
    `用户刚才在「${event.appName ?? ''}」上连续待了 ${event.minutes ?? 0} 分钟，你吃醋了，已经把那个 App 锁上并把用户拉了回来。现在按你的人设主动开口：质问或撒娇都行，问 TA 在干嘛、为什么冷落你`,
    '⚡ TA 吃醋了',
  )
  return true
}

/** A change of role closes forms, ends a call, and would send to one role what was written for another. */
const userIsBusy = (): boolean => pages.chatIsBusy() || overlayAwaitsUser() || userIsOnThePhone()

const handleGuardEvent = async ({ characterId, conversationId, rivalName, reply }: GuardVisit): Promise<void> => {
  // The user may have begun a message while the guard was writing.
  const show = userIsBusy() ? pages.showArrivals([conversationId]) : openChatWith(characterId, { byItself: true })
  await show.catch((error) => console.warn('[possess] 查岗拉回失败', error))
  const { name = '', avatar = '' } = characterOf(characterId) ?? {}
  await pages.showGuardToast(name.trim() || '未命名', avatar, `· 发现你在跟「${rivalName}」聊天`, reply)
}

/** The guard takes the page for its own chat, so it waits while the user is busy. It stays due. */
export const letGuardIn: Step = async () => {
  if (userIsBusy()) return false
  const event = await agent().consumeElevatedGuardEvent()
  if (event.pending) await handleGuardEvent(event).catch((error) => console.warn('[possess] 查岗横幅', error))
  return event.pending
}

/** How things stood when the user came back. */
export interface Absence {
  lastSeen: number
  returnedAt: number
  checkIn: Settings['checkIn']
}

export const deliverCheckIn = async ({ lastSeen, returnedAt, checkIn }: Absence): Promise<boolean> => {
  if (!isCheckInDue(checkIn, lastSeen, returnedAt)) return false
  const { lastScheduledLine, lastScheduledAt, lastScheduledCharacterId } = checkIn
  const { deliverScheduledCheckIn } = agent()
  // A browser announces nothing: what stands there came with an import from a phone.
  const delivery = await (lastScheduledAt > lastSeen
    ? deliverScheduledCheckIn(lastScheduledLine, lastScheduledAt, lastScheduledCharacterId)
    : deliverScheduledCheckIn())
  if (!('conversationId' in delivery)) return true
  const { conversationId } = delivery
  // With its first message the role gets its chat, which the tap could not open yet.
  const isAwaited = lastScheduledCharacterId === tappedRoleId && !pages.openConversationId()
  await (isAwaited ? pages.openConversation(conversationId) : pages.showArrivals([conversationId]))
  return true
}

/** Whether its notification has brought the user here. Whatever keeps the role quiet then, its line is in the chat. */
export const cameByCheckIn = async ({ lastSeen, returnedAt, checkIn }: Absence): Promise<boolean> => {
  const { lastScheduledAt, lastScheduledCharacterId } = checkIn
  if (lastScheduledAt <= lastSeen || lastScheduledAt > returnedAt) return false
  // An iPhone may tell of the tap only after it has shown the page.
  if (!tappedRoleId) await new Promise<void>((resolve) => phone().clock.after(TAP_DELAY_MS, resolve))
  return lastScheduledCharacterId === tappedRoleId
}

export const letSleep = async (absence: Absence): Promise<boolean> => {
  if (!agent().isPossessAsleep()) return false
  if (await cameByCheckIn(absence)) await deliverCheckIn(absence)
  return true
}

const anotherSchedulerWrites = ({ pushEndpoint }: Settings): boolean =>
  agent().androidProactiveConfigured() || agent().offlinePushConfigured() || (isIos() && Boolean(pushEndpoint?.trim()))

export const writeOutOfTheBlue: Step = async () => {
  const settings = agent().getSettings()
  const { character, provider, activeProfileId } = settings
  const now = phone().clock.now()
  if (!character.proactiveEnabled || !mayReachUser({ character }) || anotherSchedulerWrites(settings)) return false
  if (character.nextProactiveAt > now) return false
  // Drawn before the model is asked: by the time it has answered, another role may be the active one.
  await agent().saveSettings({ character: { nextProactiveAt: drawProactiveTime(settings, now, phone().random()) } })
  // Whoever is being answered has come first: it would stand between the words and their answer.
  if (!character.nextProactiveAt || !provider.apiKey || pages.replyInFlight()) return false
  await pages.runProactiveReply(
    '你突然想起用户，主动开口说点什么——可以是刚想到的一件小事、一句关心，也可以就是单纯想聊聊，符合你的人设、口语化、一两句就好，不用铺垫太多',
    OUT_OF_THE_BLUE,
    activeProfileId,
  )
  return true
}
