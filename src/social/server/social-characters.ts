import { cutText } from '#src/runtime/basics/text-rules'
import type { Runtime } from '#src/runtime/runtime'
import { findServerGroup } from '../group-rules'
import type { Answering } from '../privacy/pass-on-rules'
import { wordsForOthers } from '../privacy/privacy-gate'
import type { ServerGroupName } from '../types'
import {
  displayNameOf,
  MAX_MESSAGE_CHARS,
  readCharacterFriend,
  readGroup,
  readGroupName,
  readList,
} from './reply-rules'
import { socialPath } from './social-wire'

interface Seat {
  characterId: string
  userId: string
  /** Or a part of it; without one it is the latest group. */
  groupName: string
}

/** What a role does on the server in its own name. What it says there passes the privacy check, or fails. */
export interface SocialCharacters {
  listFriends(roleId: string): Promise<{ owner: string; peerUserId: string; peerCharacterId: string; name: string }[]>
  addFriend(roleId: string, peerUserId: string, peerCharacterId: string): Promise<void>
  /** Answers the words that went out, which the check may have changed. */
  sendDm(
    roleId: string,
    peerUserId: string,
    peerCharacterId: string,
    text: string,
    answering?: Answering,
  ): Promise<string>
  /** Fails, in words for the role, when there is no such group or the role was not brought into it. */
  requireGroup(seat: Seat): Promise<ServerGroupName>
  /** The same, with the group's name. */
  speakInGroup(speech: Seat & { message: string }, answering?: Answering): Promise<{ group: string; sent: string }>
}

const checkedBody = async (rt: Runtime, roleId: string, text: string, answering?: Answering): Promise<string> => {
  const words = await wordsForOthers(rt, roleId, text, answering)
  if (words === null) throw new Error('这句话没有通过发布前检查，没有发出去。不要提主人的私事，换个说法再试。')
  return cutText(words, MAX_MESSAGE_CHARS)
}

export const createSocialCharacters = (rt: Runtime): SocialCharacters => ({
  async listFriends(roleId) {
    const { friends } = await rt.socialApi.request(socialPath`/v1/social/characters/${roleId}/friends`)
    return readList(friends, readCharacterFriend).map((friend) => ({
      owner: displayNameOf(friend),
      peerUserId: friend.userId,
      peerCharacterId: friend.characterId,
      name: friend.name,
    }))
  },

  async addFriend(roleId, peerUserId, peerCharacterId) {
    await rt.socialApi.syncCharacter(roleId)
    const path = socialPath`/v1/social/characters/${roleId}/friends/${peerUserId}/${peerCharacterId}`
    await rt.socialApi.request(path, 'PUT')
  },

  async sendDm(roleId, peerUserId, peerCharacterId, text, answering) {
    const body = await checkedBody(rt, roleId, text, answering)
    await rt.socialApi.syncCharacter(roleId)
    const path = socialPath`/v1/social/characters/${roleId}/dm/${peerUserId}/${peerCharacterId}`
    await rt.socialApi.request(path, 'POST', { body })
    return body
  },

  async requireGroup({ characterId, userId, groupName }) {
    const { request } = rt.socialApi
    const groups = readList((await request('/v1/social/groups')).groups, readGroupName)
    if (groups.length === 0) throw new Error('服务器上还没有群聊，让主人先在「好友与群聊」里创建。')
    const group = findServerGroup(groups, groupName)
    if (!group) {
      throw new Error(`服务器群聊里没有「${groupName}」。现有的群：${groups.map(({ name }) => name).join('、')}`)
    }
    const { characters } = readGroup((await request(socialPath`/v1/social/groups/${group.id}`)).group)
    if (!characters.some((one) => one.userId === userId && one.characterId === characterId)) {
      throw new Error(`你还没被带进「${group.name}」，让主人在「好友与群聊」的群成员里把你加进去。`)
    }
    return group
  },

  async speakInGroup(speech, answering) {
    const { request, syncCharacter } = rt.socialApi
    const { characterId, message } = speech
    const group = await rt.socialCharacters.requireGroup(speech)
    const body = await checkedBody(rt, characterId, message, answering)
    await syncCharacter(characterId)
    await request(socialPath`/v1/social/groups/${group.id}/messages`, 'POST', { body, characterId })
    return { group: group.name, sent: body }
  },
})
