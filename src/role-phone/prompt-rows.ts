import { linesByDay, weekdayStamp, writtenOn } from '#src/agent/history/message-text-rules'
import { itemLine, type PromptRows, shortLine } from '#src/agent/prompt/prompt-row-rules'
import { localToday } from '#src/runtime/basics/date-rules'
import { minorsNote } from '#src/runtime/role/minors-note'
import { fillUserName } from '#src/runtime/role/user-name-rules'
import type { Runtime } from '#src/runtime/runtime'
import { speakerName } from '#src/social/group-rules'
import { aiFriendshipsOf, otherMember } from './friends/friendship-rules'
import { type PeriodStatus, periodStatus } from './period-rules'
import { createHeartTraceRow } from './traces/memo-tool'
import type { AiFriendship } from './types'
import { transactionText } from './wallet/wallet-rules'

const RECORDS =
  '【小手机日记与购物记录】这些都是你自己在小手机里写下的内容，真实存在，可以在聊天里自然提起或前后呼应，不用假装没写过、也不用每次都主动汇报。'

const TRANSFERS = '【你和 TA 最近的转账】聊天记录里看不到你转出的钱，以这里为准，同一笔不要转两次：'

/** An older log that is still open was only never closed. */
const LONGEST_PERIOD_DAYS = 10

/** Whoever is later than that has only stopped keeping the log. */
const LATEST_DAYS = 14

/** A log that was ended is over, though the user's own page counts its usual days to the end. */
const periodSentence = ({ activeLogId, cycleDay, daysUntilNext }: PeriodStatus, name: string): string => {
  if (activeLogId && cycleDay <= LONGEST_PERIOD_DAYS) return `${name}现在正处于生理期第 ${cycleDay} 天。`
  if (daysUntilNext !== null && daysUntilNext < 0)
    return `${name}的月经比预计的日子晚了几天还没来（周期本来就会波动，不一定有问题）。`
  if (daysUntilNext !== null && daysUntilNext <= 3)
    return `${name}距下次月经大约还有 ${daysUntilNext} 天，可能快到经前期了。`
  return `${name}目前不在经期，也还没到预计的下次时间。`
}

/** What the role's own phone and the user's shared records tell the prompt. */
export const createRolePhoneRows = (rt: Runtime): PromptRows => {
  const chatText = (friendship: AiFriendship, roleId: string, userName: string): string => {
    const other = rt.roles.profileName(otherMember(friendship, roleId))
    const last = rt.conversations.conversationMessages(friendship.id).slice(-4)
    const { profiles } = rt.records.settings()
    const lines = linesByDay(last, rt.phone.clock.now(), (line) =>
      itemLine(`${speakerName(line, userName, profiles)}：${shortLine(fillUserName(line.content, userName), 60)}`),
    )
    const said = lines.length ? lines : [itemLine('（刚加上好友，还没正式聊过）')]
    return [`- 跟「${other}」的私聊：`, ...said].join('\n')
  }

  return {
    transfers({ role, ownChat, toolNames, replacedIds }) {
      if (!ownChat || !toolNames) return ''
      const lines = rt.wallet
        .getWalletTransactions(role.id)
        // A card that nobody has taken goes out of sight with its reply.
        .filter(({ status, messageId }) => status !== 'pending' || !replacedIds?.has(messageId))
        .slice(0, 3)
        .map((one) => itemLine(`${weekdayStamp(one.createdAt)} ${transactionText(one)}`))
      return lines.length ? [TRANSFERS, ...lines].join('\n') : ''
    },

    phoneChats({ role, toolNames, userName }) {
      if (!toolNames || !rt.records.settings().aiPhoneEnabled) return ''
      const friendships = aiFriendshipsOf(rt.records.db(), role.id)
        .sort((a, b) => b.lastChatAt - a.lastChatAt)
        .slice(0, 4)
      if (!friendships.length) return ''
      const name = userName || '用户'
      const intro = `【AI 手机私聊】这是你在自己的小手机上和其他角色的私聊，真实发生过，里面你的话就是你自己说的。和${name}聊天时可以自然地提起。`
      const more = toolNames.includes('read_phone_chats') ? '想看更完整的记录，用 read_phone_chats。' : ''
      const chats = friendships.map((friendship) => chatText(friendship, role.id, rt.roles.userNameFor(role)))
      const note = minorsNote(
        rt,
        role.id,
        friendships.flatMap(({ memberIds }) => memberIds),
      )
      return [`${intro}${more}${note}`, ...chats].join('\n')
    },

    heartTraces: createHeartTraceRow(rt),

    phoneRecords({ role, toolNames }) {
      const { aiPhoneEnabled, tools } = rt.records.settings()
      if (!aiPhoneEnabled || !toolNames) return ''
      const { phoneDiary, browserHistory } = role.character
      const wishes = rt.phoneRecords.getPhoneWishlist(role.id).slice(0, 3).reverse()
      const part = (heading: string, tool: string, items: string[]) =>
        items.length && tools[tool] !== 'deny' ? [heading, ...items.map(itemLine)] : []
      const lines = [
        ...part(
          '日记本（最近几篇，是你自己写的）：',
          'write_phone_diary',
          // On the iPhone the shared journal has taken its place.
          rt.phone.platform === 'ios'
            ? []
            : phoneDiary.slice(-3).map(({ content, createdAt }) => shortLine(content, 80) + writtenOn(createdAt)),
        ),
        ...part(
          '购物App心愿单（最近几条，是你自己记的）：',
          'add_phone_wishlist_item',
          wishes.map(({ content }) => shortLine(content, 80)),
        ),
        ...part(
          'Safari 浏览记录（最近几条，是你自己留的）：',
          'add_browser_history',
          browserHistory.slice(-4).map(({ site, title }) => `${site ? `[${site}] ` : ''}${shortLine(title, 60)}`),
        ),
      ]
      return lines.length ? [RECORDS, ...lines].join('\n') : ''
    },

    period({ toolNames, userName }) {
      const { periodTracker } = rt.records.settings()
      if (!toolNames || !periodTracker.shareWithAi) return ''
      const status = periodStatus(periodTracker, localToday(rt.phone.clock.now()))
      if (!status.hasData || Number(status.daysUntilNext) < -LATEST_DAYS) return ''
      const name = userName || '用户'
      return `【生理期状态】${name}主动把生理期记录分享给了你，方便你适时体贴地关心。${periodSentence(status, name)}如果合适可以自然地问候一句（比如提醒喝热水、别吃太辣、注意休息），但别每次都提、别追问细节，也别在不合适的场合突然说起，分寸感最重要。`
    },
  }
}
