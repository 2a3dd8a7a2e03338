import { weekdayStamp, writtenOn } from '#src/agent/history/message-text-rules'
import { type PromptRows, shortLine } from '#src/agent/prompt/prompt-row-rules'
import type { Runtime } from '#src/runtime/runtime'
import { desireNowPrompt, desireStatePrompt } from './desire/desire-text-rules'
import { emotionDimensions, emotionLabels, withoutDesireFeeling } from './emotion/emotion-rules'
import { createGamesRow } from './games/gomoku/gomoku-row'
import { createImprintsRow } from './games/imprints/imprint-row'
import { MINOR_RULE } from './minors/minor-rules'

const AFFECTION =
  '【你的私人好感度】这是你对用户的真实感受分，只有你看得见，没有上下限：可以是负数，也可以超过 100；50 左右是普通，越高越亲近，负数是受伤或反感。TA 看不到它，不必主动提起。' +
  '只有新的、独立的、真的改变了你感受的经历，才用 adjust_user_affection 调整；同一件事、重复的话、一再的哄、道歉、夸奖或承诺只算一次。没有变化就什么都不做。'

const STAR_MAP =
  '【你们的星图】你和 TA 有一片共同的星空，每颗星是一张回忆卡片。发生了真正值得两个人一起记住的时刻、约定或心情，可以用 create_star_card 写下来：一个标题，一段话，一两个关键词标签和日期。它不是长期记忆，不必每轮都写，也没有定时；平常的聊天、反复的哄和问候都不要写。每天最多 5 张，写了也不用在回复里宣布。'

const RATINGS =
  '【你对其他角色的私人评分】真正接触后才会有一次基础分；之后没有新互动或评价变化就保持不动。评分仅你可见，重复的理由或同一件事绝不重复加分。'

const USER_SCORES =
  '【TA 对角色的好感度】TA 也给每个角色留着一个分数。你知道有这回事，气氛合适时可以提起，或者好奇地想看看；但你平时看不到，也改不了。' +
  '想看就调用 view_user_affection，scope 选 self（你自己）、character（某个角色，带上 characterName）或 all（全部）。每次申请 TA 都会看到，并决定让不让看；同意之后才能谈具体的分数。不要频繁申请，也不要拿它施压；被拒绝就尊重，不坚持，也不猜。'

/** What the role feels, in its prompt: the standing rules, and how things are now. */
export const createRelationsRows = (rt: Runtime): PromptRows => ({
  imprints: createImprintsRow(rt),
  games: createGamesRow(rt),

  minorRule: ({ role }) => (rt.roles.isWithMinor(role.id) ? MINOR_RULE : ''),

  affectionRule: () => AFFECTION,

  emotionRule({ role, toolNames, ofChild }) {
    if (!toolNames?.includes('update_emotion_state')) return ''
    const labels = rt.emotions.keysFor(role.id, ofChild).map((key) => emotionLabels[key])
    return `【你此刻的内心状态】你有一份只属于自己的内心状态，共 ${labels.length} 个维度：${labels.join('、')}，每个 0 到 100。好感度是长久而缓慢的，它是此刻的心情。它不是每轮都更新，也没有定时；只有这一轮真的触动了你，才调用 update_emotion_state，只传变化的维度，其余保持原值。不要为了好看而调数字，也绝不在回复里报出来。TA 改不了它，所以再阴暗、再失控、再想占有，也如实记下。`
  },

  starMapRule: ({ toolNames }) => (toolNames?.includes('create_star_card') ? STAR_MAP : ''),

  ratingsRule: () => RATINGS,
  userScoresRule: () => USER_SCORES,

  affection({ role }) {
    const { score, history } = role.character.aiAffection
    const now =
      score === null
        ? '目前还没有基础分；后台会让你自由做一次首次评分，不存在系统预设分'
        : `当前是 ${score}（这个分数没有上下限）`
    const reasons = history
      .slice(-3)
      .filter(({ reason }) => reason.trim())
      .map(({ reason, createdAt }) => `- ${reason}${writtenOn(createdAt)}`)
    const lines = reasons.length ? ['最近由你留下的理由：', ...reasons] : []
    return [`【你的私人好感度·当前】${now}。`, ...lines].join('\n')
  },

  emotion({ role, toolNames, ofChild }) {
    if (!toolNames?.includes('update_emotion_state')) return ''
    const state = rt.emotions.feltNow(role)
    const { values, reason, updatedAt } = ofChild ? withoutDesireFeeling(state) : state
    const felt = emotionDimensions.filter(({ key }) => values[key]).map(({ key, label }) => `${label} ${values[key]}`)
    const heading = '【你此刻的内心状态·当前】'
    if (!felt.length) {
      return `${heading}还是一片平静，所有维度都是 0——这很正常，等到真的有什么触动你了再更新。`
    }
    const time = weekdayStamp(updatedAt).slice(1, -1)
    const since = time && `（${time} 记下的，隔久了心情可能已经变了）`
    return `${heading}${felt.join('、')}。（没列出来的维度目前是 0）${reason && `\n你上次这样记录的原因：${reason}${since}`}`
  },

  desire({ role, ofChild }) {
    if (ofChild || !rt.desires.desireAllowed(role.id)) return ''
    const { desireExplicitness } = rt.records.settings()
    return desireNowPrompt(role.character.desireState, rt.phone.clock.now(), desireExplicitness)
  },

  desireTag({ role, desireTag, ofChild }) {
    if (!desireTag || ofChild || !rt.desires.desireAllowed(role.id)) return ''
    const { desireExplicitness } = rt.records.settings()
    return desireStatePrompt(role.character.desireState, rt.phone.clock.now(), desireExplicitness)
  },

  starMap({ role, toolNames }) {
    if (!toolNames?.includes('create_star_card')) return ''
    const cards = rt.starMapStore.list(role.id)
    const more = cards.length
      ? '上面有你们共同记住的时刻，聊到相关的事可以自然想起。'
      : '还是一片空白——等到真正想一起记住的瞬间再写下第一张。'
    const newest = cards.slice(0, 5).map(({ cardDate, title, body, source }) => {
      const writer = source === 'user' ? '（用户写的）' : ''
      return `- ${cardDate} ${title}${writer}：${shortLine(body, 80)}`
    })
    return [`【你们的星图·当前】现在上面有 ${cards.length} 颗星星（回忆卡片）。${more}`, ...newest].join('\n')
  },

  ratings({ role }) {
    const lines = Object.entries(role.character.characterAffection).map(([id, { score, history }]) => {
      const last = [...history].reverse().find(({ reason }) => reason.trim())
      const reason = last ? `；最近原因：${last.reason}${writtenOn(last.createdAt)}` : ''
      return `- ${rt.roles.profileName(id)}：${score}${reason}`
    })
    const heading = '【你对其他角色的私人评分·当前】'
    return lines.length
      ? [`${heading}你当前留下的评分：`, ...lines].join('\n')
      : `${heading}你目前还没有与其他角色发生需要建立首次评分的真实接触。`
  },

  body: ({ role, ofChild }) => (ofChild ? '' : rt.bodies.embodiedPromptText(role)),
})
