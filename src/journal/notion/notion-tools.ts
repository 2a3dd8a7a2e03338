import { BY_OTHERS, displayTime, inputSchema, type LocalTool } from '#src/agent/tools/local-tool-rules'
import type { Runtime } from '#src/runtime/runtime'

const inTurn = /notion|知识库|工作区页面|(?:保存|写)到.*页面/i

const NOTHING_FOUND =
  '没有搜到匹配的 Notion 页面。你只看得到用户在 Notion 里明确连接给这个应用的集成的页面，所以那一页很可能是存在的。' +
  '请如实告诉用户怎么连接：在 Notion 里打开那一页，点右上角的 ⋯ →「连接」，选中同一个集成；父页面连一次，子页面就都能看到。' +
  '「我的 → 备份聊天记录 → 归档到 Notion」里的「测试连接」会显示现在能读到几个页面。'

export const createNotionTools = (rt: Runtime): LocalTool[] => [
  {
    name: 'notion_search',
    title: '搜索 Notion 页面',
    description:
      '按标题搜索用户分享给本应用集成的 Notion 页面。只返回标题、链接和 id，正文要用 notion_read_page 读。用的是「备份聊天记录」里保存的 Notion 连接。',
    inputSchema: inputSchema({
      query: { type: 'string', description: '标题里的词；留空就列出最近编辑过的页面' },
      limit: { type: 'integer', minimum: 1, maximum: 20, description: '最多返回几个，默认 10' },
    }),
    inTurn,
    async run({ query, limit }) {
      const found = await rt.backup.notionSearchPages(query, limit)
      const pages = found.map((page) => ({ time: displayTime(Date.parse(page.lastEditedAt)), ...page }))
      if (!pages.length) return { ok: true, pages, message: NOTHING_FOUND }
      return { ok: true, pages, message: `找到 ${pages.length} 个 Notion 页面`, ...BY_OTHERS }
    },
  },
  {
    name: 'notion_read_page',
    title: '读取 Notion 页面',
    description: '读一个 Notion 页面的标题和前 100 个内容块。pageId 可以来自 notion_search，也可以是用户给的页面链接。',
    inputSchema: inputSchema({ pageId: { type: 'string', description: 'Notion 页面的 id 或完整链接' } }, ['pageId']),
    inTurn,
    run: async ({ pageId }) => ({ ok: true, ...(await rt.backup.notionReadPage(pageId)), ...BY_OTHERS }),
  },
  {
    name: 'notion_create_page',
    title: '新建 Notion 页面',
    description:
      '在用户设置的 Notion 父页面下新建一个普通子页面并写入正文。这是对外部服务的写入，执行前会请用户确认；用户没有要求存到 Notion 时不要调用。',
    inputSchema: inputSchema(
      {
        title: { type: 'string', maxLength: 120, description: '页面标题' },
        content: { type: 'string', maxLength: 20_000, description: '页面正文' },
      },
      ['title', 'content'],
    ),
    inTurn,
    run: async (page) => ({ ok: true, ...(await rt.backup.notionCreatePage(page)) }),
  },
]
