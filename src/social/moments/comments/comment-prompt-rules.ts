import { linesByDay, weekdayStamp } from '#src/agent/history/message-text-rules'
import { cutText } from '#src/runtime/basics/text-rules'
import type { RoleProfile } from '#src/runtime/types'
import { CUES, TOLD_BEFORE } from '../../groups/group-prompt-rules'
import type { Moment, MomentComment } from '../../types'
import { isServerMoment, picturesOf } from '../moment-rules'
import { hasOutsiders, OUTSIDERS_NOTE, realReadersNote } from '../outsider-rules'
import { latestUserComment } from './comment-rules'

/** One role before one moment. */
export interface CommentScene {
  moment: Moment
  role: RoleProfile
  roleName: string
  userName: string
  authorName: string
  /** Those in the round whom the role has blocked. */
  ignoredNames: string[]
  /** Somebody has just named or answered the role. */
  calledOn: boolean
  now: number
  maySpeak: boolean
}

const linesOf = (lines: (string | false | undefined)[]): string => lines.filter(Boolean).join('\n')

const NO_REMARKS = { assistantRemark: '', userRemark: '' }

/** Whom the role ignores, and what it and the user call each other where only they read. */
export const commentRelations = ({ moment, role, userName, ignoredNames }: CommentScene): string[] => {
  const { assistantRemark, userRemark } = isServerMoment(moment) ? NO_REMARKS : role.character
  const them = ignoredNames.length > 1 ? 'TA们' : 'TA'
  return [
    ignoredNames.length
      ? `评论区里的「${ignoredNames.join('、')}」你已经拉黑了：${them}说的话你完全无视，不回应、不@、不接话。`
      : '',
    assistantRemark &&
      `你私下给「${userName}」起过一个专属称呼/备注：「${assistantRemark}」。评论时要不要用、什么时候用你自己判断，不强制。`,
    userRemark && `「${userName}」给你起的称呼/备注是「${userRemark}」，你知道自己被这样称呼过。`,
  ]
}

/** Under a mirror a role speaks before other people. */
export const commentCautions = ({ moment }: CommentScene): string =>
  linesOf([isServerMoment(moment) && realReadersNote('你在这里的评论'), hasOutsiders(moment) && OUTSIDERS_NOTE])

export const commentRules = ({ moment, role, userName, calledOn, maySpeak }: CommentScene): string => {
  const isNamed = userName !== '用户'
  const address = isNamed ? '称呼 TA 用名字' : '对 TA 说话就用“你”'
  const asAuthor = moment.authorId === role.id ? '这是你自己发的动态，别人来评论了，你可以回应、护自己、或回怼。' : ''
  // Who it is hidden from must not be named here, or the role would tell.
  const others = moment.hiddenFromIds.length ? '已经在评论区里的人，不要 @ 别人' : '其他角色'
  return linesOf([
    `你在 Vemo 的朋友圈评论区。「${userName}」是真人本尊、是你最在意的那个人（${address}，别叫"用户"）。像真人一样说话：一句话、口语化、带情绪、保持你的人设。${asAuthor}`,
    !moment.likes.includes(role.id) &&
      '- 如果你喜欢/认同这条动态，可以给它点个赞：在回复最前面单独写 [赞]。可以只点赞（只输出 [赞]），也可以点赞的同时再评论（[赞] 后面接上你的评论）。点不点赞完全看你心情和人设。',
    maySpeak &&
      '- 你还可以用**语音**回这一条：在回复最前面单独写 [语音]，后面接上要说的话，系统会用你自己的声音发出去。留给情绪比较满、想让人听见语气的时候；日常搭话用文字就好。这条动态下你的语音机会有限，用掉就没了（除非用户又来评论），所以别急着用。',
    `- 如果「${userName}」本人在评论区说了话（尤其是对你说、或者提到你），优先回应 TA，别冷落真人去顾着跟别的 AI 吵。`,
    TOLD_BEFORE,
    '- 如果评论区有别的角色（尤其在暗示或明抢跟用户的关系）让你不爽，你可以直接怼回去、争风吃醋、阴阳怪气，符合你人设就大胆说。',
    `- 你可以在评论里 @ 某个人来点名（写成"@名字"，可以是${isNamed ? ` ${userName} 或` : ''}${others}），被你 @ 的人多半会回你。想回复评论区某个人时，就直接在开头 @ TA 的名字。`,
    '- 先看一眼自己已经发过的评论；如果已经表达过同一个意思，就别换词或标点重复再发。',
    '- 实在没什么想接、也不想点赞的时候，才输出 PASS 这四个字母。',
    calledOn && '- 注意：刚才有人点名 @ 了你或在回复你，除非实在无话可说，否则请回应一句，不要 PASS。',
    '- 直接说评论内容，不要加引号，不要加自己的名字前缀，不要替别人说话。人设里要求的状态栏只写在单聊里，这里不写。',
  ])
}

const pictureNote = (count: number): string => {
  if (count === 1) return '（还配了一张图片，如果你能看到就自然评论图片里的内容，看不到就顺着文字回应）'
  return count ? `（还配了 ${count} 张图片，附上第一张，如果你能看到就自然评论图里的内容，看不到就顺着文字回应）` : ''
}

const voiceNote = ({ voice, content }: Moment): string =>
  voice
    ? `（这是一条**语音**动态，TA 是用声音发的；语音里说的是：「${cutText(voice.text || content, 200)}」。可以像听到了一样回应语气和情绪，但不要说"我听不了语音"）`
    : ''

export const commentQuestion = (scene: CommentScene): string => {
  const { moment, role, roleName, userName, authorName, calledOn, now } = scene
  const inPerson = moment.authorId === 'user' ? '(本人)' : ''
  const line = ({ authorId, authorName, replyToName, content }: MomentComment) =>
    `${authorName}${authorId === 'user' ? '(本人)' : ''}${replyToName ? `（回复${replyToName}）` : ''}: ${content}`
  const post = `「${authorName}」${inPerson}发了朋友圈：${moment.content}${pictureNote(picturesOf(moment).length)}${voiceNote(moment)}`
  const ofUser = latestUserComment(moment)
  const last = moment.comments[moment.comments.length - 1]
  return linesOf([
    `现在是${weekdayStamp(now)}。`,
    ...linesByDay([moment], now, () => post),
    moment.comments.length > 0 && '评论区（从上到下）：',
    ...linesByDay(moment.comments, moment.createdAt, line),
    ofUser && `注意：${userName} 本人刚刚说了「${ofUser.content}」，优先回应 TA。`,
    calledOn ? '有人刚点名 @ 了你，记得回应。' : last?.authorId === role.id && CUES.self,
    `轮到你（${roleName}）：接一条评论，或输出 PASS。`,
  ])
}
