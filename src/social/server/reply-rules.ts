import { isRecord, listOf, numberOf, recordOf, textOf } from '#src/runtime/basics/value-rules'
import type {
  CharacterFriend,
  FriendRequest,
  ServerFriend,
  ServerGroup,
  ServerGroupName,
  ServerMessage,
  ServerUser,
} from '../types'

/** What the server answers is made sound here; behind these readers every field has its type. */

export const MAX_MESSAGE_CHARS = 2000
export const MAX_AVATAR_CHARS = 4096

/** Without the marks that set the direction of writing: they would turn round the words beside a name. */
export const nameOf = (value: unknown): string => textOf(value).replace(/[\u202a-\u202e\u2066-\u2069]/g, '')

export const displayNameOf = (ref?: { displayName?: unknown; handle?: unknown } | null, fallback = '用户'): string =>
  nameOf(ref?.displayName).trim() || nameOf(ref?.handle).trim() || fallback

export const isServerAvatar = (avatar: string): boolean =>
  avatar.length <= MAX_AVATAR_CHARS && /^(data|https):/i.test(avatar)

export const readList = <Entry>(list: unknown, read: (value: unknown) => Entry): Entry[] =>
  listOf(list).filter(isRecord).map(read)

export const readFriend = (value: unknown): ServerFriend => {
  const { userId, handle, displayName, avatar } = recordOf(value)
  return {
    userId: textOf(userId),
    handle: textOf(handle),
    displayName: nameOf(displayName),
    avatar: isServerAvatar(textOf(avatar)) ? textOf(avatar) : '',
  }
}

export const readUser = (value: unknown): ServerUser => {
  const { inviteCode, serverScope } = recordOf(value)
  const user = { ...readFriend(value), inviteCode: textOf(inviteCode), serverScope: textOf(serverScope) }
  if (!user.userId) throw new Error('无效账号')
  return user
}

export const readFriendRequest = (value: unknown): FriendRequest => {
  const { id, status, from, to } = recordOf(value)
  return { id: textOf(id), status: textOf(status), from: readFriend(from), to: readFriend(to) }
}

export const readGroupName = (value: unknown): ServerGroupName => {
  const { id, name } = recordOf(value)
  return { id: textOf(id), name: nameOf(name) }
}

export const readGroup = (value: unknown): ServerGroup => ({
  ...readGroupName(value),
  members: readList(recordOf(value).members, readFriend),
  characters: readList(recordOf(value).characters, (character) => {
    const { characterId, userId, name, membershipEpoch } = recordOf(character)
    return {
      characterId: textOf(characterId),
      userId: textOf(userId),
      name: nameOf(name),
      ...(membershipEpoch != null && { membershipEpoch: numberOf(membershipEpoch) }),
    }
  }),
})

export const readMessage = (value: unknown): ServerMessage => {
  const { id, seq, body, at, from, characterId, characterName } = recordOf(value)
  return {
    id: textOf(id),
    seq: textOf(seq),
    body: textOf(body),
    at: textOf(at),
    from: readFriend(from),
    characterId: textOf(characterId) || textOf(recordOf(from).characterId),
    characterName: nameOf(characterName) || nameOf(recordOf(from).characterName),
  }
}

export const readCharacterFriend = (value: unknown): CharacterFriend => {
  const { characterId, name } = recordOf(value)
  return { ...readFriend(value), characterId: textOf(characterId), name: nameOf(name) }
}
