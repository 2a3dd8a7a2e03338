import { unlessPassed } from '#src/agent/model/silence-rules'
import { cleanReply, withAnswersMarked } from '../../groups/member-rules'
import type { Moment, MomentComment } from '../../types'

/** Which of these names the text calls by "@". Where several fit, only the longest is meant. */
export const namesCalled = (text: string, names: string[]): string[] => {
  const longestFirst = names.filter((name) => name.trim()).sort((one, other) => other.trim().length - one.trim().length)
  return Array.from(text.matchAll(/@\s*/g), ({ index, 0: sign }) =>
    longestFirst.find((name) => text.startsWith(name.trim(), index + sign.length)),
  ).filter((name) => name !== undefined)
}

export const latestComment = (
  { comments }: Moment,
  test: (comment: MomentComment) => boolean,
): MomentComment | undefined => comments.filter(test).pop()

export const latestUserComment = (moment: Moment) => latestComment(moment, ({ authorId }) => authorId === 'user')

/** One spoken comment under a moment, and one more for each comment of the user. */
export const voiceReplyAllowance = ({ comments }: Moment, roleId: string): number => {
  const ofUser = comments.filter(({ authorId }) => authorId === 'user')
  const spoken = comments.filter(({ authorId, voice }) => authorId === roleId && voice)
  return Math.max(0, 1 + ofUser.length - spoken.length)
}

/** All punctuation but the hyphen. */
const MARKS = /[\s!-,./:-@[-`{-~，。！？、；：‘’“”（）【】《》〈〉「」『』〔〕…—－]/g

const normalizeCommentText = (text: string): string => text.toLowerCase().replace(MARKS, '')

const pairsOf = (text: string) => new Set([...text].map((sign, at, signs) => signs[at - 1] + sign).slice(1))

const bigramSimilarity = (one: string, other: string): number => {
  const [ours, theirs] = [pairsOf(one), pairsOf(other)]
  return [...ours].filter((pair) => theirs.has(pair)).length / Math.max(ours.size, theirs.size, 1)
}

const saysTheSame = (one: string, other: string): boolean => {
  if (one === other) return true
  const [shorter, longer] = one.length < other.length ? [one, other] : [other, one]
  if (shorter.length < 8) return false
  return (shorter.length >= 12 && longer.includes(shorter)) || bigramSimilarity(one, other) >= 0.88
}

export const isDuplicateComment = ({ comments }: Moment, roleId: string, text: string): boolean => {
  const said = normalizeCommentText(text)
  const own = comments.filter(({ authorId }) => authorId === roleId)
  return said !== '' && own.some(({ content }) => saysTheSame(said, normalizeCommentText(content)))
}

const LIKE = /^(?:\[赞\]|【赞】|👍(?:\ud83c[\udffb-\udfff])?|\[like\])\s*/i
/** A 👍 there is a word of its own, and so is the one in 必须给你点个[赞]. */
const LATE_LIKE = /([^个\s])\s*(?:\[赞\]|【赞】|\[like\])\s*$/i
const VOICE = /^(?:\[语音\]|【语音】|\[voice\])\s*/i

/** What a role's answer asks for; `text` is empty when it has nothing to say. */
export const readCommentReply = (reply: string, roleName: string, others: string[] = []) => {
  const whole = cleanReply(withAnswersMarked(reply, roleName, others), roleName, others)
  const afterLike = whole.replace(LIKE, '').replace(LATE_LIKE, '$1')
  const text = unlessPassed(cleanReply(afterLike.replace(VOICE, ''), roleName))
  return { likes: LIKE.test(whole) || LATE_LIKE.test(whole), asVoice: VOICE.test(afterLike), text }
}
