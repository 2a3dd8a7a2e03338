/** A local room of the user and two or more roles; its messages carry the marker "group". */
export interface GroupChat {
  id: string
  title: string
  memberIds: string[]
  /** From when on a member sees what is said; missing counts as 0. */
  memberJoinedAt?: Record<string, number>
  createdAt: number
  updatedAt: number
  avatar?: string
  /** When the first of the lines was written that no summary has read. */
  unreadSince?: number
}

export interface MomentVoice {
  dataUrl: string
  duration: number
  text: string
}

export interface MomentComment {
  id: string
  /** "user", a role id, or the mapped id of an account on the companion server. */
  authorId: string
  authorName: string
  content: string
  createdAt: number
  replyToId?: string
  replyToName?: string
  voice?: { dataUrl: string; duration: number }
}

export interface MomentServerInfo {
  id: string
  scope: string
  userId: string
  characterId: string
  seq: string
  visibility: 'friends' | 'public' | 'group' | 'specific'
  own: boolean
  likeCount: number
  commentCount: number
}

export interface Moment {
  id: string
  authorId: string
  authorName?: string
  content: string
  /** The first picture. */
  image: string
  /** Data URLs, and paths of files in the phone apps. */
  images: string[]
  voice: MomentVoice | null
  createdAt: number
  likes: string[]
  likeNames?: string[]
  comments: MomentComment[]
  hiddenFromIds: string[]
  /** The user has said something here, and no role has thought about it yet. */
  unheard?: boolean
  /** It was for a group or for chosen people, of an account that this phone has left. */
  forFew?: boolean
  server?: MomentServerInfo
}

/** Who may see a post on the companion server; friends when nothing is said. */
export interface MomentVisibility {
  visibility?: MomentServerInfo['visibility']
  groupId?: string
  /** User ids, for "specific". */
  audience?: string[]
}

/** How far a role has read the server's feed, and how many moments it read on that day. Of the user only `forFew` counts. */
export interface MomentBrowseCursor {
  day: string
  count: number
  since: string
  /** What other people's posts for a group or for chosen people said, the latest last. */
  forFew?: string[]
}

/** Who the user is on the companion server at this place. */
export interface SocialAccount {
  place: string
  userId: string
}

/** A post of ours on the server that some roles must not see. Mirrors come and go; this stays. */
export interface HiddenServerMoment {
  baseUrl: string
  /** Empty while the server has not answered; until then the post is known by its text. */
  id: string
  textHash: number
  roleIds: string[]
}

/** One thing that a role did after the user had blocked it; `id` is the moment's or the message's. */
export type BlockReactionOutcome = { channel: 'moment'; id: string } | { channel: 'group'; id: string; groupId: string }

/** Someone on the companion server. */
export interface ServerFriend {
  userId: string
  /** The public id. */
  handle: string
  displayName: string
  /** A data: or https: address, or empty. */
  avatar: string
}

/** The user's own account. */
export interface ServerUser extends ServerFriend {
  inviteCode: string
  serverScope: string
}

export interface FriendRequest {
  id: string
  /** "pending", "accepted", "rejected" or "cancelled"; a newer server may know more. */
  status: string
  from: ServerFriend
  to: ServerFriend
}

export interface ServerGroupName {
  id: string
  name: string
}

export interface ServerGroupCharacter {
  characterId: string
  /** The owner. */
  userId: string
  name: string
  membershipEpoch?: number
}

export interface ServerGroup extends ServerGroupName {
  members: ServerFriend[]
  characters: ServerGroupCharacter[]
}

export interface ServerMessage {
  id: string
  /** A decimal text that grows within a thread; order by `compareSeq`. */
  seq: string
  body: string
  /** ISO time. */
  at: string
  /** Who wrote it, or who owns the character that did. */
  from: ServerFriend
  /** Both are empty when a person wrote it. */
  characterId: string
  characterName: string
}

/** Another user's character; the names beside `name` are the owner's. */
export interface CharacterFriend extends ServerFriend {
  characterId: string
  name: string
}

/** All that the server learns of a role. */
export interface ServerCharacterPayload {
  name: string
  avatar: string | null
  persona: string
}

export type SocialThread = { id: string; name: string } & (
  | { kind: 'group' | 'dm' }
  /** Two characters talk and their owners watch. */
  | { kind: 'character'; characterId: string; peerUserId: string; peerCharacterId: string }
)

export interface ModelSyncStatus {
  status: 'unsupported' | 'synced' | 'pending' | 'declined' | 'error'
  /** A sentence for the user, or empty. */
  reason: string
}

/** What was last handed to the server, and for which account. */
export interface ModelSyncRecord {
  account: string
  hash: string
  revision: number
}

/** What the friends screen draws. */
export interface SocialState {
  open: boolean
  /** The last refresh succeeded. */
  connected: boolean
  /** The first load after opening, or that of a thread. */
  loading: boolean
  /** A change is under way. */
  busy: boolean
  notice: string
  me: ServerUser | null
  friends: ServerFriend[]
  incoming: FriendRequest[]
  outgoing: FriendRequest[]
  groups: ServerGroupName[]
  /** The role whose friends are shown. */
  characterId: string | null
  characterFriends: CharacterFriend[]
  thread: SocialThread | null
  group: ServerGroup | null
  /** Oldest first. */
  messages: ServerMessage[]
  hasMore: boolean
  paging: boolean
  modelSync: ModelSyncStatus | null
}
