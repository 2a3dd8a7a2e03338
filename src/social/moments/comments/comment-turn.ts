import { cutText } from '#src/runtime/basics/text-rules'
import { within } from '#src/runtime/basics/within'
import { logFailure } from '#src/runtime/log-failure'
import type { Runtime } from '#src/runtime/runtime'
import type { RoleProfile } from '#src/runtime/types'
import { publicSideOf } from '../../privacy/privacy-gate'
import { isReplayed } from '../../privacy/privacy-rules'
import type { Moment, MomentComment } from '../../types'
import { commentText, isServerMoment, normalizeClip, picturesOf } from '../moment-rules'
import { asToldToRoles } from '../outsider-rules'
import { momentAuthorName, momentSystemText, recordVoice } from '../role-voice'
import {
  type CommentScene,
  commentCautions,
  commentQuestion,
  commentRelations,
  commentRules,
} from './comment-prompt-rules'
import {
  isDuplicateComment,
  latestComment,
  latestUserComment,
  namesCalled,
  readCommentReply,
  voiceReplyAllowance,
} from './comment-rules'

/** What stays the same through one run. */
export interface CommentRun {
  userName: string
  participantIds: string[]
  /** Every role that may read what is said here, also if it is not drawn this time. */
  readerIds: string[]
  /** The roles that the user has named or answered. */
  calledIds: string[]
  /** Whom an "@" may mean. */
  names: string[]
  /** "<comment id>:<role id>" of the user's comments that have been answered. */
  answered: Set<string>
}

/** One hung service must not hold up the others for long. */
const TURN_LIMIT_MS = 90_000

const ask = async (rt: Runtime, scene: CommentScene, run: CommentRun, recalls = true): Promise<string> => {
  const { role, moment } = scene
  // Until it is read there is no public persona, and nothing hurries here.
  if (isServerMoment(moment)) await within(rt.phone.clock, TURN_LIMIT_MS, rt.publicPersonas.read(role.id))
  const publicSide = isServerMoment(moment) ? await publicSideOf(rt, role.id, { recalls }) : undefined
  const system = momentSystemText(rt, role, {
    memoryLines: 6,
    publicSide,
    relations: commentRelations(scene),
    task: [commentCautions(scene), commentRules(scene)],
  })
  const question = commentQuestion(scene)
  const call = (image?: string) =>
    rt.models.askAsCharacter(role, system, question, `moment-${moment.id}`, {
      image,
      timeLimitMs: TURN_LIMIT_MS,
      participantIds: run.readerIds,
    })
  const [picture] = picturesOf(moment)
  const { text } = await (picture ? call(picture).catch(() => call()) : call())
  const recalled = publicSide?.recalls.map((recall) => recall.text) ?? []
  return isReplayed(text, recalled) ? ask(rt, scene, run, false) : text
}

const mentionTarget = (moment: Moment, text: string, names: string[]): Partial<MomentComment> => {
  const [replyToName] = namesCalled(text, names)
  if (!replyToName) return {}
  const answered = latestComment(moment, ({ authorName }) => authorName === replyToName)
  return { replyToName, ...(answered && { replyToId: answered.id }) }
}

/** Answers whether the role has added a comment; fails when its model or the server does. */
export const runCommentTurn = async (
  rt: Runtime,
  run: CommentRun,
  moment: Moment,
  role: RoleProfile,
): Promise<boolean> => {
  const roleName = rt.roles.profileName(role.id)
  const ofUser = latestUserComment(moment)
  const isAddressed = moment.authorId === role.id || run.calledIds.includes(role.id) || ofUser?.replyToName === roleName
  const toAnswer = isAddressed ? ofUser : undefined
  const answerKey = `${toAnswer?.id}:${role.id}`
  const isAnswer = ({ authorId, replyToId }: MomentComment) => authorId === role.id && replyToId === toAnswer?.id
  if (toAnswer && (run.answered.has(answerKey) || moment.comments.some(isAnswer))) return false

  const last = moment.comments[moment.comments.length - 1]
  const isNamed =
    last &&
    last.authorId !== role.id &&
    (namesCalled(last.content, run.names).includes(roleName) || last.replyToName === roleName)
  const told = asToldToRoles(moment, run.userName, rt.records.settings().profiles)
  const scene: CommentScene = {
    moment: told,
    role,
    roleName,
    userName: run.userName,
    authorName: momentAuthorName(rt, told, run.userName),
    ignoredNames: run.participantIds.filter((id) => role.character.blockedIds.includes(id)).map(rt.roles.profileName),
    calledOn: Boolean(toAnswer || isNamed),
    now: rt.phone.clock.now(),
    maySpeak: rt.controllers.voiceMessage()?.isReady(role.id) === true && voiceReplyAllowance(moment, role.id) > 0,
  }
  const { likes, asVoice, text } = readCommentReply(await ask(rt, scene, run), roleName, run.names)

  const present = rt.moments.findMoment(moment.id)
  // What the user has said meanwhile waits for the next run.
  if (present && latestUserComment(present)?.id === ofUser?.id) delete present.unheard
  if (!present || !rt.roles.findRole(role.id) || rt.moments.isMomentsMuted(role.id)) return false
  if (likes && !present.likes.includes(role.id)) {
    await logFailure('[moment-like]', () => rt.moments.setLike(moment.id, role.id, true))
  }
  if (!text || isDuplicateComment(present, role.id, text)) return false

  const voice =
    asVoice &&
    scene.maySpeak &&
    !isServerMoment(moment) &&
    normalizeClip(await recordVoice(rt, role.id, cutText(text, 200)))
  const isStillThere = toAnswer && present.comments.some(({ id }) => id === toAnswer.id)
  await rt.moments.addComment(moment.id, {
    authorId: role.id,
    authorName: roleName,
    content: commentText(text),
    ...(voice && { voice }),
    ...(isStillThere
      ? { replyToId: toAnswer.id, replyToName: toAnswer.authorName || run.userName }
      : mentionTarget(present, text, run.names)),
  })
  if (toAnswer) run.answered.add(answerKey)
  return true
}
