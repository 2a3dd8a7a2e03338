import { linesByDay, writtenOn } from '#src/agent/history/message-text-rules'
import { itemLine, type PromptContext, type PromptRows, shortLine } from '#src/agent/prompt/prompt-row-rules'
import { newestFirst as latestFirst } from '#src/runtime/basics/list-rules'
import { minorsNote } from '#src/runtime/role/minors-note'
import type { Runtime } from '#src/runtime/runtime'
import type { RoleProfile } from '#src/runtime/types'
import { newestFirst, speakerName, visibleGroupMessages } from './group-rules'
import { FEW_READERS_NOTE, isKeptFromSome } from './moments/few-readers-rules'
import { DEPARTED_ROLE, picturesOf } from './moments/moment-rules'
import { asToldToRoles, hasOutsiders, OUTSIDERS_NOTE } from './moments/outsider-rules'
import type { GroupChat, Moment } from './types'

const GROUPS =
  '【你在的群聊】这是你所在的群最近的动静。群里说过的话是你真实参与过的经历，和 TA 单独聊天时也会想起、可以聊起。'
const MORE_OF_GROUPS =
  '想看更完整的记录，用 read_group_chats；知道是哪个群就带上 groupTitle，没有需要就不要把所有群都翻一遍。'

const MOMENTS =
  '【朋友圈动态】这是最近的朋友圈和下面的评论，都是真实发生的。你可以聊起它们，包括谁在评论里说了什么、谁和谁拌了嘴。在聊天里你看不到配图，也不能点赞、评论：要你去，得 TA 在那条下面 @ 你。你发出去的，你改不了也删不掉，TA 可以删。'

export const createSocialRows = (rt: Runtime): PromptRows => {
  /** What is older stays out of the prompt. */
  const since = ({ createdAt, character }: RoleProfile): number =>
    Math.max(rt.records.settings().tokenSaverMode ? createdAt : 0, character.socialHistorySinceAt)

  const groupText = (group: GroupChat, { role, userName }: PromptContext): string => {
    const { profiles } = rt.records.settings()
    const members = group.memberIds.map((id) => rt.roles.profileName(id)).join('、')
    const last = visibleGroupMessages(rt.conversations.conversationMessages(group.id), group, role)
      .filter((message) => message.createdAt >= since(role))
      .slice(-6)
    const lines = linesByDay(
      last,
      rt.phone.clock.now(),
      (message) => `[${speakerName(message, userName, profiles)}] ${shortLine(message.content, 80)}`,
    )
    return [`《${group.title}》（成员：${members}）`, ...(lines.length ? lines : ['（群里还没人说话）'])].join('\n')
  }

  const momentText = (moment: Moment, userName: string): string => {
    const { authorId, authorName, content, comments, createdAt } = moment
    const role = rt.roles.findRole(authorId) ? rt.roles.profileName(authorId) : authorName || DEPARTED_ROLE
    const author = authorId === 'user' ? userName || '用户' : role
    const lines = comments.slice(-6).map((comment) => {
      const mark = comment.authorId === 'user' ? '(用户本人)' : ''
      const answered = comment.replyToName ? `（回复${comment.replyToName}）` : ''
      return itemLine(`${comment.authorName}${mark}${answered}：${shortLine(comment.content, 60)}`)
    })
    const mark = isKeptFromSome(moment) ? `（${FEW_READERS_NOTE}）` : ''
    const pictures = picturesOf(moment).length
    const shown = shortLine(content, 100) + (pictures ? `（配图 ${pictures} 张）` : '')
    return [`- ${author}${mark}：${shown}${writtenOn(createdAt)}`, ...lines].join('\n')
  }

  return {
    groupChats(context) {
      const { role, toolNames } = context
      if (!toolNames) return ''
      const own = rt.records.db().groupChats.filter((group) => group.memberIds.includes(role.id))
      const groups = newestFirst(own).slice(0, 4)
      if (!groups.length) return ''
      const more = toolNames.includes('read_group_chats') ? MORE_OF_GROUPS : ''
      const everyone = groups.flatMap(({ memberIds }) => memberIds)
      const minors = minorsNote(rt, role.id, everyone)
      return `${GROUPS}${more}${minors}\n${groups.map((group) => groupText(group, context)).join('\n\n')}`
    },

    moments({ role, toolNames, userName }) {
      if (!toolNames) return ''
      const known = rt.moments
        .shownMoments()
        .filter((moment) => !moment.hiddenFromIds.includes(role.id) && moment.createdAt >= since(role))
      // Every refresh puts the server's behind those of this phone, however old they are.
      const moments = latestFirst(known).slice(0, 3)
      if (!moments.length) return ''
      const post = toolNames.includes('post_moment') ? '想发自己的，用 post_moment。' : ''
      const read = toolNames.includes('read_moments') ? '想看更早的，用 read_moments。' : ''
      const caution = moments.some(hasOutsiders) ? OUTSIDERS_NOTE : ''
      const { profiles } = rt.records.settings()
      const texts = moments.map((moment) =>
        momentText(asToldToRoles(moment, userName || undefined, profiles), userName),
      )
      const writers = moments.flatMap((moment) => [moment, ...moment.comments]).map(({ authorId }) => authorId)
      return [`${MOMENTS}${post}${read}${caution}${minorsNote(rt, role.id, writers)}`, ...texts].join('\n')
    },
  }
}
