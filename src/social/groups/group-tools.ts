import {
  countOf,
  displayTime,
  findNamed,
  inputSchema,
  type LocalTool,
  type ToolInput,
} from '#src/agent/tools/local-tool-rules'
import type { ToolContext } from '#src/agent/types'
import { MINOR_RULE } from '#src/relations/minors/minor-rules'
import { cutText } from '#src/runtime/basics/text-rules'
import { shortText, textOf } from '#src/runtime/basics/value-rules'
import { toldUserName } from '#src/runtime/role/user-name-rules'
import type { Runtime } from '#src/runtime/runtime'
import { hasCompany } from '../company'
import { newestFirst, speakerName, visibleGroupMessages } from '../group-rules'
import { aboutRoles, GROUP_WORDS } from '../group-words-rules'
import { namesGiven } from '../roster-tools'
import type { GroupChat } from '../types'
import { GROUP_ID_PREFIX, MEMBER_TEXT_LENGTH } from './group-chats'

const GROUP_TITLE = { type: 'string', description: '群名；不填就是你最近活跃的那个群' }
const MEMBER_NAMES = {
  type: 'array',
  items: { type: 'string' },
  description: '要拉进来的角色的名字，不含你自己，照 list_characters 给的写',
}

const allGroups = (rt: Runtime) => rt.records.db().groupChats
const groupsOf = (rt: Runtime, roleId: string) => allGroups(rt).filter(({ memberIds }) => memberIds.includes(roleId))
const namesIn = (rt: Runtime, { memberIds }: GroupChat) => memberIds.map((id) => rt.roles.profileName(id))
const titleIn = (input: ToolInput) => textOf(input.groupTitle).trim()
/** 「跨年火锅」 is also called 跨年火锅群. */
const byTitle = (groups: GroupChat[], title: string) => {
  const find = (name: string) => findNamed(groups, (group) => group.title, name)
  return find(title) ?? find(title.replace(/(..)群聊?$/, '$1'))
}

/** Without a title a role means the group in which it has its turn, else the last active one of its own, or of all. */
const usualGroup = (rt: Runtime, { roleId, conversationId }: ToolContext): GroupChat | undefined =>
  conversationId.startsWith(GROUP_ID_PREFIX)
    ? rt.groupChats.requireGroup(conversationId)
    : (newestFirst(groupsOf(rt, roleId))[0] ?? newestFirst(allGroups(rt))[0])

const isResting = (rt: Runtime, roleId: string) => rt.phone.platform === 'android' && rt.roles.isRoleDormant(roleId)

const refuseResting = (rt: Runtime, roleId: string) => {
  if (isResting(rt, roleId)) throw new Error('这个角色正在休眠，不会自动进群或在群里发言。')
}

/** The roles that this one wants in a group, and the names for which nobody comes. */
const invitees = (rt: Runtime, input: ToolInput, roleId: string) => {
  const names = namesGiven(input.memberNames)
  if (!names.length) throw new Error('要拉谁进群？给我名字')
  refuseResting(rt, roleId)
  const ids = new Set<string>()
  const skipped: string[] = []
  for (const name of names) {
    const role = findNamed(rt.records.settings().profiles, ({ character }) => character.name, name)
    if (role && !isResting(rt, role.id)) ids.add(role.id)
    else skipped.push(name)
  }
  return { ids: [...ids], skipped }
}

const nobodyFound = (skipped: string[]) => new Error(`名册里没找到这些角色：${skipped.join('、')}`)

const createReadTool = (rt: Runtime): LocalTool => ({
  name: 'read_group_chats',
  title: '查看群聊记录',
  description:
    '查看你所在的群聊和群里最近的完整消息。你、用户和其他角色在群里说过的话，都是你亲身的经历，单独聊天时可以当作共同的回忆自然地提起。想回顾某一个群就用 groupTitle 指定；groupId 和 groupTitle 都不填，只给最近活跃的 2 个群。',
  inputSchema: inputSchema({
    groupId: { type: 'string', description: '群的 id' },
    groupTitle: { type: 'string', description: '群名，一般用这个就行' },
    limit: { type: 'number', description: '每个群看多少条，默认 20，最大 100' },
  }),
  inTurn: aboutRoles(() => rt.records.settings(), GROUP_WORDS),
  offered: ({ roleId }) => groupsOf(rt, roleId).length > 0,
  async run(input, { roleId }) {
    const own = groupsOf(rt, roleId)
    if (!own.length) return { ok: true, groups: [], message: '你现在不在任何群里' }
    const named = input.groupId || titleIn(input)
    const isNamed = ({ id, title }: GroupChat) =>
      input.groupId ? id === input.groupId : title === byTitle(own, titleIn(input))?.title
    const chosen = named ? own.filter(isNamed) : newestFirst(own).slice(0, 2)
    if (!chosen.length) throw new Error('没找到这个群（也可能你不在里面）')

    const role = rt.roles.requireActingRole(roleId)
    const { character, profiles } = rt.records.settings()
    const userName = toldUserName(character.userName)
    const note = `你一共在 ${own.length} 个群里，这里只给了最近活跃的 2 个；想看别的群用 groupTitle 指定群名。`
    return {
      ok: true,
      ...(!named && own.length > 2 && { note }),
      groups: chosen.map((group) => ({
        id: group.id,
        title: group.title,
        members: namesIn(rt, group),
        recentMessages: visibleGroupMessages(rt.groupChats.getGroupMessages(group.id), group, role)
          .slice(-countOf(input.limit, 20, 100))
          .map((message) => ({
            from: speakerName(message, userName, profiles),
            text: cutText(message.content, 500),
            at: displayTime(message.createdAt),
          })),
      })),
    }
  },
})

const SEND =
  '以你自己的名义往群里发一条消息，其他成员可能会接话。你可以主动去发：想找人聊天、有话要当着大家说、想炫耀或者起哄、给刚建的群开个场。发完在回复里告诉用户你在群里说了什么。'

const createSendTool = (rt: Runtime): LocalTool => ({
  name: 'send_group_message',
  title: '往群里发消息',
  description: SEND,
  inputSchema: inputSchema({ message: { type: 'string', description: '要说的话' }, groupTitle: GROUP_TITLE }, [
    'message',
  ]),
  inTurn: aboutRoles(() => rt.records.settings(), GROUP_WORDS),
  offered: () => allGroups(rt).length > 0,
  // The words are written in a chat that may be between adults, and read in a group: perhaps in one that a minor
  // is brought into later in the same reply, when this text is not made again.
  textsFor() {
    const minors = rt.records.settings().profiles.filter(({ id }) => rt.roles.isWithMinor(id))
    if (!minors.length) return {}
    const names = minors.map(({ id }) => rt.roles.profileName(id)).join('、')
    const titles = allGroups(rt).flatMap((group) => (rt.groupChats.hasMinor(group) ? `「${group.title}」` : []))
    const places = [...titles, '刚建的或刚把 TA 拉进去的群'].join('、')
    return { description: `${SEND}\n发到有${names}在的群（${places}）的话必须遵守：${MINOR_RULE}` }
  },
  async run(input, context) {
    const { roleId } = context
    const sent = shortText(input.message, MEMBER_TEXT_LENGTH)
    if (!sent) throw new Error('要在群里说什么？')
    refuseResting(rt, roleId)
    if (rt.phone.platform === 'android' && rt.roles.isPossessAsleep()) {
      throw new Error('现在是睡觉/休眠时段，不会在群里发言。')
    }
    const groups = allGroups(rt)
    if (!groups.length) throw new Error('现在一个群都没有，可以先用 create_group_chat 拉一个')
    const title = titleIn(input)
    const group = title ? byTitle(groups, title) : usualGroup(rt, context)
    if (!group) throw new Error(`没找到叫「${title}」的群。现有的群：${groups.map((one) => one.title).join('、')}`)

    await rt.groupChats.postAs(group.id, roleId, sent)
    void rt.groupTurns.runGroupFollowUp(group.id, { starterProfileId: roleId })
    return {
      ok: true,
      group: group.title,
      sent,
      message: `已经在群「${group.title}」里发出去了，其他成员可能会接话。告诉用户你在群里说了什么，去「名册 → 群聊」能看到。`,
    }
  },
})

const createLeaveTool = (rt: Runtime): LocalTool => ({
  name: 'leave_group_chat',
  title: '退出群聊',
  description:
    '你自己退出一个群；群和其他成员都不受影响，随时可以再被拉回来。觉得群里无聊、烦了，或者任性退群正合你的性格，都可以自己决定。',
  inputSchema: inputSchema({
    groupTitle: GROUP_TITLE,
    reason: { type: 'string', description: '为什么退：一句话写清是谁、什么事，你以后会记得它' },
  }),
  inTurn: aboutRoles(() => rt.records.settings(), GROUP_WORDS),
  offered: ({ roleId }) => groupsOf(rt, roleId).length > 0,
  async run(input, context) {
    const { roleId } = context
    const own = groupsOf(rt, roleId)
    if (!own.length) throw new Error('你现在不在任何群里')
    const title = titleIn(input)
    const group = title ? byTitle(own, title) : usualGroup(rt, context)
    if (!group || !own.includes(group)) throw new Error(`你不在叫「${title || group?.title}」的群里`)
    group.memberIds = group.memberIds.filter((id) => id !== roleId)
    delete group.memberJoinedAt?.[roleId]
    // The group is closed to it from now on, and the user will ask why it has left.
    const memory = `【群聊「${group.title}」】我自己退群了。${shortText(input.reason, 200)}`
    const kept = rt.memories.roomForNewsOf(roleId) > 0 ? [memory] : []
    await Promise.all([rt.groupChats.saveChange(group), rt.memories.remember(roleId, 'assistant', kept)])
    return { ok: true, group: group.title, message: `已经退出「${group.title}」了，群和其他成员都还在。` }
  },
})

const createFoundTool = (rt: Runtime): LocalTool => ({
  name: 'create_group_chat',
  title: '拉人建群',
  description:
    '把名册里的角色拉进一个新群，你自己会自动加入。你可以主动建群：想把用户介绍给别的角色、想热闹一下、想把谁拉进某个话题。建好后告诉用户群建好了，在名册页能找到。',
  inputSchema: inputSchema({ memberNames: MEMBER_NAMES, title: { type: 'string', description: '群名' } }, [
    'memberNames',
  ]),
  inTurn: aboutRoles(() => rt.records.settings(), GROUP_WORDS),
  offered: () => hasCompany(rt),
  async run(input, { roleId }) {
    const { ids, skipped } = invitees(rt, input, roleId)
    if (ids.every((id) => id === roleId)) throw nobodyFound(skipped)
    const group = await rt.groupChats.createGroupChat({ memberIds: [roleId, ...ids], title: textOf(input.title) })
    rt.phone.events.emit('morvik-groups-changed')
    return {
      ok: true,
      group: { id: group.id, title: group.title, members: namesIn(rt, group) },
      skipped,
      message: '群建好了。告诉用户去「名册」页就能看到这个群、进去说话。',
    }
  },
})

const createInviteTool = (rt: Runtime): LocalTool => ({
  name: 'invite_to_group_chat',
  title: '拉人进已有的群',
  description: '把名册里的角色拉进一个已经存在的群，不是建新群。你可以自己决定，之后告诉用户你把谁拉进了哪个群。',
  inputSchema: inputSchema({ memberNames: MEMBER_NAMES, groupTitle: GROUP_TITLE }, ['memberNames']),
  inTurn: aboutRoles(() => rt.records.settings(), GROUP_WORDS),
  offered: () => hasCompany(rt) && allGroups(rt).length > 0,
  async run(input, context) {
    const { ids, skipped } = invitees(rt, input, context.roleId)
    if (!allGroups(rt).length) throw new Error('现在一个群都没有，可以先用 create_group_chat 拉一个新群')
    const title = titleIn(input)
    const group = title ? byTitle(allGroups(rt), title) : usualGroup(rt, context)
    if (!group) throw new Error(`没找到叫「${title}」的群`)
    for (const id of [...ids, context.roleId]) rt.groupChats.addGroupMember(group, id)
    await rt.groupChats.saveChange(group)
    if (!ids.length) throw nobodyFound(skipped)
    const added = ids.map((id) => rt.roles.profileName(id))
    const message = `已经把 ${added.join('、')} 拉进「${group.title}」了。`
    return { ok: true, group: group.title, added, skipped, message }
  },
})

/** What a role does in the groups there are. */
export const createGroupTools = (rt: Runtime): LocalTool[] => [
  createReadTool(rt),
  createSendTool(rt),
  createLeaveTool(rt),
]

/** How it brings other roles into one. */
export const createGatheringTools = (rt: Runtime): LocalTool[] => [createFoundTool(rt), createInviteTool(rt)]
