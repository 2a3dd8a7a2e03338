import { weekdayStamp } from '#src/agent/history/message-text-rules'
import { promptUserName } from '#src/runtime/role/user-name-rules'
import type { Runtime } from '#src/runtime/runtime'
import { newestFirst } from '../../group-rules'
import type { BlockReactionOutcome } from '../../types'
import { everyRoleId, nameInPosts, postCharacterMoment, postReadersNote } from '../role-moments'
import { momentSystemText } from '../role-voice'
import { type BlockReactionAction, blockReactionTask, chooseBlockActions } from './block-reaction-rules'

const decide = async (rt: Runtime, roleId: string): Promise<BlockReactionAction[]> => {
  const nameForOthers = await nameInPosts(rt)
  const role = rt.roles.requireRole(roleId)
  const groups = newestFirst(rt.records.db().groupChats)
  const mayPost = !rt.moments.isMomentsMuted(role.id)
  if (!mayPost && !groups.length) return []
  const shownName = mayPost ? nameForOthers : ''
  const userName = shownName || promptUserName(role.character, rt.records.settings())
  const offered = groups.map(({ id, title, memberIds }) => ({
    groupId: id,
    groupTitle: title,
    members: memberIds.map(rt.roles.profileName),
  }))
  const system = momentSystemText(rt, role, {
    userName: shownName,
    introduction: `你的名字是「${rt.roles.profileName(role.id)}」，你最在意的真人叫「${userName}」。`,
    memoryLines: 12,
    task: [mayPost ? postReadersNote(rt) : '', ...blockReactionTask(userName, mayPost, offered)],
  })
  const sessionKey = `user-blocked-${role.id}-${rt.phone.clock.now()}`
  const question = `现在是${weekdayStamp(rt.phone.clock.now())}。决定你被拉黑后的真实反应。`
  const { text } = await rt.models.askAsCharacter(role, system, question, sessionKey, {
    participantIds: everyRoleId(rt),
  })
  return chooseBlockActions(text, groups, mayPost)
}

const carryOut = async (rt: Runtime, roleId: string, action: BlockReactionAction): Promise<BlockReactionOutcome[]> => {
  if (!rt.roles.findRole(roleId)) return []
  if (action.channel === 'moment') {
    if (rt.moments.isMomentsMuted(roleId)) return []
    return [{ channel: 'moment', id: (await postCharacterMoment(rt, roleId, action.content)).id }]
  }
  const { groupId, content } = action
  if (!rt.groupChats.findGroupChat(groupId)) return []
  const { id } = await rt.groupChats.postAs(groupId, roleId, content)
  return [{ channel: 'group', id, groupId }]
}

/** A role that the user has blocked cannot write to them, and so looks for them in the moments and the groups. */
export const runBlockReaction = async (rt: Runtime, roleId: string) => {
  const role = rt.roles.findRole(roleId)
  const mayReact = role?.provider.apiKey && role.character.userBlocked && !rt.roles.autonomyBlockedReason(roleId)
  const actions: BlockReactionOutcome[] = []
  for (const action of mayReact ? await decide(rt, roleId) : []) actions.push(...(await carryOut(rt, roleId, action)))

  for (const groupId of new Set(actions.flatMap((done) => (done.channel === 'group' ? done.groupId : [])))) {
    void rt.groupTurns.runGroupFollowUp(groupId, { maxMessages: 2, rounds: 1, starterProfileId: roleId })
  }
  if (actions.length) rt.phone.events.emit('morvik-user-blocked-reaction', { profileId: roleId, actions })
  return { ok: actions.length > 0, actions }
}
