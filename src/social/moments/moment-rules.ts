import { cutText } from '#src/runtime/basics/text-rules'
import { listOf, numberOf, recordOf, shortText, textOf } from '#src/runtime/basics/value-rules'
import { canRoleAct } from '#src/runtime/role/role-rules'
import type { RoleProfile } from '#src/runtime/types'
import type { Moment, MomentComment, MomentVoice } from '../types'

const MOST_MOMENTS = 100
export const MOMENT_IMAGE_LIMIT = 9
export const MAX_MOMENT_CHARS = 500
export const MAX_COMMENT_CHARS = 300

/** The oldest of the roles' posts. One that the user has written, commented on or liked is pushed out by no other. */
export const beyondLimit = (moments: Moment[]): Moment[] =>
  moments
    .filter(
      ({ authorId, likes, comments }) => ![authorId, ...likes, ...comments.map((one) => one.authorId)].includes('user'),
    )
    .slice(0, -MOST_MOMENTS)

/** The author of a moment whose role was deleted. */
export const DEPARTED_ROLE = '离开的角色'

/** Where the local store keeps the cover of that role's feed; without a role, of everyone's. */
export const momentsCoverKey = (roleId: string): string => `vemo_moments_cover${roleId && `_${roleId}`}`

export const distinctTexts = (list: unknown): string[] => [...new Set(listOf(list).map(textOf).filter(Boolean))]

export const normalizeMomentImages = (images: unknown): string[] =>
  (Array.isArray(images) ? images : [images])
    .map((image) => textOf(image).trim())
    .filter(Boolean)
    .slice(0, MOMENT_IMAGE_LIMIT)

/** Null unless it holds audio. */
export const normalizeClip = (voice: unknown): NonNullable<MomentComment['voice']> | null => {
  const { dataUrl, duration } = recordOf(voice)
  const audio = textOf(dataUrl).trim()
  if (!audio.startsWith('data:audio/')) return null
  return { dataUrl: audio, duration: Math.max(1, Math.round(numberOf(duration, 1))) }
}

export const normalizeMomentVoice = (voice: unknown): MomentVoice | null => {
  const clip = normalizeClip(voice)
  return clip && { ...clip, text: shortText(recordOf(voice).text, MAX_MOMENT_CHARS) }
}

/** Old versions kept one picture, in `image`. */
export const picturesOf = ({ image, images }: Moment): string[] => (images.length ? images : image ? [image] : [])

/** A mirror, of whichever account: no change to it is made on the phone alone. */
export const isServerMoment = (moment: Moment): boolean => moment.server !== undefined

/** What is hidden from a role, or older than its time, does not exist for it. */
export const existsFor = (moment: Moment, { id, character }: RoleProfile): boolean =>
  !moment.hiddenFromIds.includes(id) && moment.createdAt >= (character.socialHistorySinceAt || 0)

/** Whether the role posts and comments by itself. */
export const joinsMoments = (role: RoleProfile): boolean => canRoleAct(role) && !role.character.momentsMuted

/** Why the role cannot post; empty when it can. */
const refusalFor = ({ provider, character }: RoleProfile): string => {
  if (!provider.apiKey) return '这个角色还没配置模型，发不了朋友圈'
  if (character.momentsMuted) return '这个角色已经退出朋友圈了（在朋友圈的「参与设置」里可以重新开启）'
  return character.dormant ? '这个角色正在休眠，不会发朋友圈（在名册里点进 TA 的详情页可以唤醒）' : ''
}

export const requireAble = (role: RoleProfile): RoleProfile => {
  const refusal = refusalFor(role)
  if (refusal) throw new Error(refusal)
  return role
}

export const commentText = (text: string): string => cutText(text.trim(), MAX_COMMENT_CHARS)

/** Answers to the removed comment stay, as plain comments. */
export const removeComment = (
  comments: MomentComment[],
  commentId: string,
): { removed: MomentComment | null; comments: MomentComment[] } => {
  const removed = comments.find(({ id }) => id === commentId) ?? null
  if (!removed) return { removed, comments: [...comments] }
  const unlinked = ({ replyToId: _id, replyToName: _name, ...comment }: MomentComment) => comment
  return {
    removed,
    comments: comments
      .filter((comment) => comment !== removed)
      .map((comment) => (comment.replyToId === commentId ? unlinked(comment) : comment)),
  }
}
