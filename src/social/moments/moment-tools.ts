import { countOf, displayTime, inputSchema, type LocalTool } from '#src/agent/tools/local-tool-rules'
import { newestFirst } from '#src/runtime/basics/list-rules'
import { cutText } from '#src/runtime/basics/text-rules'
import { textOf } from '#src/runtime/basics/value-rules'
import { toldUserName } from '#src/runtime/role/user-name-rules'
import type { Runtime } from '#src/runtime/runtime'
import { changedWords } from '../privacy/privacy-rules'
import { namesGiven } from '../roster-tools'
import type { Moment } from '../types'
import { FEW_READERS_NOTE, isKeptFromSome, MOMENTS_READ } from './few-readers-rules'
import { existsFor, picturesOf } from './moment-rules'
import { asToldToRoles, hasOutsiders, OUTSIDERS_NOTE } from './outsider-rules'
import { everyRoleId, postCharacterMoment, postReadersNote } from './role-moments'
import { momentAuthorName, recordVoice } from './role-voice'

const MOMENT_WORDS =
  /[友发个]圈|pyq|动态|评论|赞|官宣|公开|文案|屏蔽|可见|九宫格|那条|(?:^|[^优])秀|晒(?!太阳)|(?:^|[^头])发[个一点的条说出]|[在都转]发(?![呆烧])/i

const POSTING =
  '发一条朋友圈，用户和名册里的其他角色都能看到、点赞、评论。像真人一样用它：此刻的心情、日常的小事、不想私下对用户说的话。不用等人开口，有想记下来的感受就发，这会让你更真实。一两句话，口语化，符合你的人设。带不了图片。'

/** The poster's own chat may be free of the rule for minors; what it posts is not. */
const MINORS_READ = '看得到的人里有人还没有成年，不要写任何与性有关的内容。'

const HELD_BACK = '（这一条没有通过发布前检查，只留在用户的手机上，好友看不到）'
const KEPT_HERE = '（这一条只留在用户的手机上，好友看不到）'

/** A post for the user alone is hidden from all in one word. */
const EVERYBODY = /^(?:所有|全部|全体|每个人|其他|别的|大家|别人|除了)/
/** Some models fill in every field. */
const NOBODY = /^(?:无|没有|不隐藏|none|null)$/i

const createPostTool = (rt: Runtime): LocalTool => ({
  name: 'post_moment',
  title: '发朋友圈',
  description: POSTING,
  textsFor: () => ({
    description: POSTING + postReadersNote(rt) + (everyRoleId(rt).some(rt.roles.isWithMinor) ? MINORS_READ : ''),
  }),
  inputSchema: inputSchema(
    {
      content: { type: 'string', description: '动态内容，一两句话' },
      hideFromNames: {
        type: 'array',
        items: { type: 'string' },
        description: '不让谁看到这一条，填角色的名字；只给用户看就填“所有人”',
      },
      asVoice: {
        type: 'boolean',
        description: 'true 表示发成语音，用你自己的声音念出 content，适合情绪很满的时候；没有配置声音时会按文字发出',
      },
    },
    ['content'],
  ),
  inTurn: MOMENT_WORDS,
  offered: ({ roleId }) => !rt.moments.isMomentsMuted(roleId) && !rt.roles.isRoleDormant(roleId),
  async run(input, context) {
    const { roleId } = context
    const content = textOf(input.content).trim()
    const hiddenNames = namesGiven(input.hideFromNames)
    /** Also by the name that the user has given the role. */
    const isCalled = (id: string, name: string) =>
      EVERYBODY.test(name) ||
      [rt.roles.profileName(id), rt.roles.requireRole(id).character.userRemark].some(
        (known) => known.trim().toLowerCase() === name.toLowerCase(),
      )
    const others = everyRoleId(rt).filter((id) => id !== roleId)
    const hiddenFromIds = others.filter((id) => hiddenNames.some((name) => isCalled(id, name)))
    const notHiddenFrom = hiddenNames.filter(
      (name) => !NOBODY.test(name) && !everyRoleId(rt).some((id) => isCalled(id, name)),
    )
    const isForUser =
      hiddenNames.some((name) => EVERYBODY.test(name)) || (others.length > 1 && hiddenFromIds.length === others.length)
    /** The server hides a post from no friend. */
    const staysHere = isForUser || notHiddenFrom.length > 0
    const wantsVoice = input.asVoice === true && content !== ''
    const voice = wantsVoice ? await recordVoice(rt, roleId, cutText(content, 300), content) : null
    const whyText = rt.controllers.voiceMessage()?.isReady(roleId)
      ? '（这次没能发成语音，已按文字发出）'
      : '（这次没能发成语音：还没配置声音，已按文字发出）'

    const post = await postCharacterMoment(rt, roleId, content, {
      voice,
      hiddenFromIds,
      answering: context,
      ...(staysHere && { audience: null }),
    })
    const isLocal = !voice && !post.server && rt.socialApi.configured()
    const whyLocal = staysHere ? KEPT_HERE : HELD_BACK
    void rt.commentRounds.queueMomentReactions(post.id)
    return {
      ok: true,
      momentId: post.id,
      asVoice: voice !== null,
      message: `发出去了${voice ? '（语音动态）' : ''}，用户在「朋友圈」能看到；其他角色可能会来评论。${wantsVoice && !voice ? whyText : ''}${isLocal ? whyLocal : ''}`,
      ...(notHiddenFrom.length > 0 && { notHiddenFrom }),
      ...(post.server && changedWords(content, post.content)),
    }
  },
})

const createReadTool = (rt: Runtime): LocalTool => {
  const userName = () => toldUserName(rt.records.settings().character.userName) || '用户'

  const told = (moment: Moment, roleId: string) => ({
    author: momentAuthorName(rt, moment, userName()),
    isMine: moment.authorId === roleId,
    content: moment.content,
    at: displayTime(moment.createdAt),
    photoCount: picturesOf(moment).length,
    isVoice: moment.voice !== null,
    voiceText: moment.voice?.text ?? '',
    likedByUser: moment.likes.includes('user'),
    authorUserId: moment.server?.userId ?? '',
    ...(isKeptFromSome(moment) && { readers: FEW_READERS_NOTE }),
    comments: moment.comments.slice(-15).map(({ authorId, authorName, replyToName, content }) => ({
      from: authorName,
      isUser: authorId === 'user',
      ...(replyToName && { to: replyToName }),
      text: content,
    })),
  })

  return {
    name: 'read_moments',
    title: '翻朋友圈',
    description:
      '翻看朋友圈，每条动态都带完整的评论区（谁说了什么、谁回了谁）。想知道评论里在聊什么、有没有人在你的动态下面阴阳怪气、用户在别人那里说了什么，就用它。连上好友服务器以后，不带 ofUser 时每天最多刷到 10 条没看过的服务器动态（长文会摘要）；想专门看某位好友，把那条动态的 authorUserId 填进 ofUser。',
    inputSchema: inputSchema({
      limit: { type: 'number', description: '看最近多少条，默认 10，最多 30' },
      ofUser: { type: 'string', description: '服务器用户 id：只看这位好友的动态，不占每天的新帖额度' },
    }),
    inTurn: MOMENT_WORDS,
    offered: () => rt.records.db().moments.length > 0,
    async run(input, { roleId }) {
      const role = rt.roles.requireActingRole(roleId)
      const known = rt.moments.shownMoments().filter((moment) => existsFor(moment, role))
      const moments = newestFirst(known).slice(0, countOf(input.limit, 10, MOMENTS_READ))
      const ofUser = textOf(input.ofUser).trim()
      const fresh = await rt.serverMoments.browse(roleId, ofUser).catch(() => [])
      const notes = [
        moments.length ? '' : '朋友圈还是空的',
        fresh.length ? `新刷到 ${fresh.length} 条服务器动态（${ofUser ? '指定好友' : '今日新帖'}，长文已摘要）` : '',
      ]
      return {
        ok: true,
        moments: moments.map((moment) =>
          told(asToldToRoles(moment, userName(), rt.records.settings().profiles), roleId),
        ),
        message: notes.filter(Boolean).join('；'),
        ...(fresh.length > 0 && { newServerMoments: fresh }),
        ...((fresh.length > 0 || moments.some(hasOutsiders)) && { note: OUTSIDERS_NOTE }),
      }
    },
  }
}

export const createMomentTools = (rt: Runtime): LocalTool[] => [createPostTool(rt), createReadTool(rt)]
