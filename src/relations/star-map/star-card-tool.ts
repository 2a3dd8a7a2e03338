import { inputSchema, type LocalTool } from '#src/agent/tools/local-tool-rules'
import type { Runtime } from '#src/runtime/runtime'
import { STAR_MAP_LIMITS, type StarMapError } from './star-card-rules'

const { maxTitleLength, maxBodyLength, maxTags, maxTagLength } = STAR_MAP_LIMITS

/** The two refusals that a role can do something about are told in words meant for it. */
const forRole = (error: unknown): unknown => {
  const { code, message } = error as StarMapError
  if (code === 'RATE_LIMITED') {
    return new Error(
      '今天的星图已经记下 5 张卡片了（每天最多 5 张），明天再记吧。不用在回复里解释限额，自然地聊下去就好。',
    )
  }
  if (code === 'VALIDATION_ERROR') {
    return new Error(`星图卡片没有记下来：${message}。按规则修正后再调用，或干脆不记。`)
  }
  return error
}

export const createStarCardTool = (rt: Runtime): LocalTool => ({
  name: 'create_star_card',
  title: '在星图上记下这一刻',
  description:
    '在你和 TA 共同的星图上留下一张回忆卡片，只为真正重要的时刻、约定或心情。不是每轮都写，也从不定时写；刚刚发生了两个人以后都会想回头看的事（一个约定、一个第一次、一段认真的话）才用。每天最多 5 次。不填日期就是今天，标签是一两个可有可无的关键词。',
  inputSchema: inputSchema(
    {
      title: { type: 'string', minLength: 1, maxLength: maxTitleLength, description: '这一刻的名字' },
      text: { type: 'string', minLength: 1, maxLength: maxBodyLength, description: '发生了什么，你为什么想记住它' },
      tags: {
        type: 'array',
        minItems: 1,
        maxItems: maxTags,
        items: { type: 'string', minLength: 1, maxLength: maxTagLength },
      },
      date: { type: 'string', pattern: '^[0-9]{4}-[0-9]{2}-[0-9]{2}$', description: 'YYYY-MM-DD' },
    },
    ['title', 'text'],
  ),
  inTurn: 'always',
  offered: () => rt.phone.platform === 'android' && rt.records.settings().starMapEnabled,

  async run({ title, text, tags, date }, { roleId }) {
    if (rt.phone.platform !== 'android') throw new Error('星图目前只在安卓版开放')
    const star = { characterId: roleId, toolCallId: rt.newId(), args: { title, text, tags, date } }
    const card = await rt.starMap.light(star).catch((error) => {
      throw forRole(error)
    })
    return {
      ok: true,
      title: card.title,
      cardDate: card.cardDate,
      message: `已经在你们的星图上记下「${card.title}」（${card.cardDate}）。不要在回复里宣布你记了卡片或复述卡片内容，让这件事像呼吸一样自然。`,
    }
  },
})
