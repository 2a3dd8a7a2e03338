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
  image: string
  images: string[]
  voice: MomentVoice | null
  createdAt: number
  likes: string[]
  likeNames?: string[]
  comments: MomentComment[]
  hiddenFromIds: string[]
  server?: MomentServerInfo
}
