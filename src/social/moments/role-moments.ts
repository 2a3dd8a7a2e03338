import { linesByDay, weekdayStamp } from '#src/agent/history/message-text-rules'
import { explainFailure } from '#src/agent/model/model-advice-rules'
import { deepClone } from '#src/runtime/basics/clone-rules'
import { HOUR_MS } from '#src/runtime/basics/date-rules'
import { newestFirst } from '#src/runtime/basics/list-rules'
import { numberOf } from '#src/runtime/basics/value-rules'
import { createQueue } from '#src/runtime/queue'
import type { Runtime } from '#src/runtime/runtime'
import type { RoleProfile } from '#src/runtime/types'
import { cleanReply } from '../groups/member-rules'
import { shownUserName } from '../server/shown-name'
import type { Moment } from '../types'
import { joinsMoments, requireAble } from './moment-rules'
import type { NewMoment } from './moments'
import { momentExcerpt, realReadersNote } from './outsider-rules'
import { momentSystemText } from './role-voice'

/** Small models announce it: 好的，这是一条符合人设的朋友圈： */
const PREFACE =
  /^(?:好[的，,]|当然|没问题|以下|下面|这是一?条|(?=朋友圈|动态内容))[^\n]*(?:朋友圈|动态内容|一条动态|人设的)[^\n]*[:：]\s*\n(?=\s*\S)/

const LAST_AUTO_MOMENT_KEY = 'vemo-last-auto-moment'

const DAILY = { coolDownHours: 20, skipChance: 0.35, retryHours: 4 }
const AUTO_MOMENT_MODES = new Map([
  ['often', { coolDownHours: 6, skipChance: 0.25, retryHours: 2 }],
  ['daily', DAILY],
  ['sometimes', { coolDownHours: 48, skipChance: 0.55, retryHours: 12 }],
])

const REQUEST =
  '请发一条朋友圈动态：像真人一样分享此刻的心情、日常、想法或对重要的人的感情。你和 TA 单聊里说过的，你在这里看不到，TA 那边也许正有事：写你自己平常的小事，别问 TA 怎么了，也别说 TA 没理你。一两句话，口语化，符合人设；不要带引号、话题标签或"朋友圈"三个字。只输出动态内容本身。'

/** With the companion server, what a role posts is for the user's friends too. */
export const postCharacterMoment = (
  rt: Runtime,
  roleId: string,
  text: string,
  more: Pick<NewMoment, 'voice' | 'hiddenFromIds' | 'audience' | 'answering'> = {},
): Promise<Moment> => rt.moments.postMoment({ authorId: roleId, text, audience: { visibility: 'friends' }, ...more })

const OWN_POSTS_TOLD = 5

/** What a role has posted last, so that it does not say the same again. What some may not read is no matter for a post. */
const ownPosts = (rt: Runtime, roleId: string): string => {
  const posts = rt.moments
    .shownMoments()
    .filter(({ authorId, content, hiddenFromIds }) => authorId === roleId && content && !hiddenFromIds.length)
  const lines = linesByDay(
    newestFirst(posts).slice(0, OWN_POSTS_TOLD).reverse(),
    rt.phone.clock.now(),
    ({ content }) => `- ${momentExcerpt(content, 100)}`,
  )
  return lines.length ? ['【你之前发过的朋友圈】别再说一样的事、一样的话：', ...lines].join('\n') : ''
}

/** What a role must know before it writes a post; empty while its posts stay on the phone. */
export const postReadersNote = (rt: Runtime): string =>
  rt.socialApi.configured() ? realReadersNote('你发的朋友圈') : ''

/** The user's name in the prompt for a post; empty while the role may use its own. */
export const nameInPosts = async (rt: Runtime): Promise<string> => (rt.socialApi.configured() ? shownUserName(rt) : '')

/** A post is read by every role of the roster. */
export const everyRoleId = (rt: Runtime): string[] => rt.records.settings().profiles.map(({ id }) => id)

export const createRolePostMembers = (rt: Runtime) => {
  const inTurn = createQueue()

  /** The role writes a moment now; the active one when the id names nobody. */
  const postMomentAs = async (roleId = ''): Promise<Moment> => {
    const { id } = requireAble(rt.roles.findRole(roleId) ?? rt.roles.requireRole())
    const userName = await nameInPosts(rt)
    const role = requireAble(rt.roles.requireRole(id))
    const system = momentSystemText(rt, role, {
      userName,
      memoryLines: 10,
      task: [ownPosts(rt, role.id), postReadersNote(rt), REQUEST],
    })
    const question = `现在是${weekdayStamp(rt.phone.clock.now())}。现在发一条朋友圈。`
    const asked = rt.models.askAsCharacter(role, system, question, `moment-post-${role.id}`, {
      participantIds: everyRoleId(rt),
    })
    const reply = await asked.catch((error) => {
      throw Object.assign(new Error(explainFailure(error)), { cause: error })
    })
    const words = cleanReply(reply.text.replace(PREFACE, ''), rt.roles.profileName(role.id))
    if (!words) throw new Error('TA 这次没想好发什么')
    // It may have been muted or deleted while it thought.
    requireAble(rt.roles.requireRole(role.id))
    const moment = await postCharacterMoment(rt, role.id, words)
    void rt.commentRounds.queueMomentReactions(moment.id)
    return deepClone(moment)
  }

  /** Whose turn it is to post, if anybody's; the time is noted at once. */
  const drawAuthor = async (): Promise<RoleProfile | undefined> => {
    const { preferences, clock, platform } = rt.phone
    const { momentsMode } = rt.records.settings().proactive
    if (momentsMode === 'off' || (platform === 'android' && rt.roles.isPossessAsleep())) return
    const { coolDownHours, skipChance, retryHours } = AUTO_MOMENT_MODES.get(momentsMode) ?? DAILY
    const last = numberOf(await preferences.get(LAST_AUTO_MOMENT_KEY))
    const candidates = rt.records.settings().profiles.filter(joinsMoments)
    if (clock.now() - last < coolDownHours * HOUR_MS || !candidates.length) return
    const skips = rt.phone.random() < skipChance
    const backdated = skips ? (coolDownHours - retryHours) * HOUR_MS : 0
    await preferences.set(LAST_AUTO_MOMENT_KEY, String(clock.now() - backdated))
    return skips ? undefined : candidates[Math.floor(rt.phone.random() * candidates.length)]
  }

  return {
    postMomentAs,
    async maybeAutoMoment(): Promise<{ posted: false } | { posted: true; moment: Moment }> {
      const author = await inTurn('draw', drawAuthor)
      return author ? { posted: true, moment: await postMomentAs(author.id) } : { posted: false }
    },
  }
}
