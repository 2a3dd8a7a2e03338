import { localToday } from '#src/runtime/basics/date-rules'
import { shortText } from '#src/runtime/basics/value-rules'
import type { Runtime } from '#src/runtime/runtime'
import { inputSchema, type LocalTool } from '../tools/local-tool-rules'

const WEB_SEARCH_DAILY_LIMIT = 20

const takeWebSearchUse = async (rt: Runtime): Promise<void> => {
  const settings = rt.records.settings()
  const date = localToday(rt.phone.clock.now())
  const { count } = settings.webSearchQuota.date === date ? settings.webSearchQuota : { count: 0 }
  if (count >= WEB_SEARCH_DAILY_LIMIT) {
    throw new Error(
      `今天的联网搜索次数已经用完了（每天最多 ${WEB_SEARCH_DAILY_LIMIT} 次），明天会自动恢复，现在没法再搜。`,
    )
  }
  settings.webSearchQuota = { date, count: count + 1 }
  await rt.records.persistSettings()
}

/** No search service is connected yet. */
const runWebSearch = (): never => {
  throw new Error('联网搜索还没配置好（缺少 Key），请联系开发者')
}

export const createWebSearchTool = (rt: Runtime): LocalTool => ({
  name: 'web_search',
  title: '联网搜索',
  description:
    '搜索公开网页，获取最新信息（新闻、实时数据、你不知道的事实）。只有真的需要外部信息、上下文又答不上来时才用，不要为了显得什么都懂而搜。每天有次数上限；用完时结果会说明，那就直接告诉用户今天的搜索次数用完了，绝不编造结果。',
  inputSchema: inputSchema({ query: { type: 'string', description: '要查什么，用自然的话写' } }, ['query']),
  inTurn: /搜索|查资料|联网查|搜一下|上网查|最新消息|新闻|web\s*search/i,
  async run(input) {
    if (!shortText(input.query, 200)) throw new Error('缺少搜索关键词')
    await takeWebSearchUse(rt)
    return runWebSearch()
  },
})
