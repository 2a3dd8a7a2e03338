import { countOf } from '#src/agent/tools/local-tool-rules'
import { cutText } from '#src/runtime/basics/text-rules'
import { shortText, textOf } from '#src/runtime/basics/value-rules'
import { createQueue } from '#src/runtime/queue'
import type { Runtime } from '#src/runtime/runtime'
import { type BackupConfig, notionLogin, parseNotionId } from '../backup/config-rules'
import { isOfArchive, notionBlockText, notionPageTitle, notionText, paragraphsOf, resultsOf } from './block-rules'
import { type ArchiveProgress, type ArchiveResult, runArchive } from './notion-archive'
import { createNotionClient, type NotionObject } from './notion-client'

interface NotionPage {
  id: string
  title: string
  url: string
}

/** The user's own Notion workspace: an archive of the chats, and pages for the roles to read and write. */
export interface Notion {
  /** `visiblePages` counts up to 20; null when the search failed. */
  testNotion(config: BackupConfig): Promise<{ ok: true; pageTitle: string; visiblePages: number | null }>
  backupToNotion(options?: { onProgress?(progress: ArchiveProgress): void }): Promise<ArchiveResult>
  notionSearchPages(query?: unknown, limit?: unknown): Promise<(NotionPage & { lastEditedAt: string })[]>
  notionReadPage(idOrLink: unknown): Promise<NotionPage & { content: string; truncated: boolean }>
  notionCreatePage(page: { title?: unknown; content?: unknown }): Promise<NotionPage & { message: string }>
}

const NO_TOKEN = '还没填 Notion 集成密钥'
const NOT_CONFIGURED =
  'Notion 还没配置好：请先到「我的 → 备份聊天记录 → 归档到 Notion」填写集成密钥和页面链接，并测试连接'
const PAGES_ONLY = { property: 'object', value: 'page' }
const CONTENT_CHARS = 20_000
const SEARCH_REQUESTS = 5

export const createNotion = (rt: Runtime): Notion => {
  const askWith = createNotionClient(rt)
  const inTurn = createQueue()

  const connect = (config: BackupConfig, noToken: string, noPage: string) => {
    const { token, parent } = notionLogin(config)
    if (!token) throw new Error(noToken)
    if (!parent) throw new Error(noPage)
    return { request: askWith(token), parent }
  }
  const requireNotionConfig = async () => connect(await rt.backup.loadBackupConfig(), NOT_CONFIGURED, NOT_CONFIGURED)

  return {
    async testNotion(config) {
      const { request, parent } = connect(config, NO_TOKEN, '还没填 Notion 页面链接，或者链接里认不出页面 ID')
      const pageTitle = notionPageTitle(await request(`/pages/${parent}`))
      const visiblePages = await request('/search', {
        method: 'POST',
        body: { filter: PAGES_ONLY, page_size: 20 },
      }).then(
        (answer) => resultsOf(answer).length,
        () => null,
      )
      return { ok: true, pageTitle, visiblePages }
    },

    backupToNotion: ({ onProgress = () => {} } = {}) =>
      inTurn('', async () => {
        const { request, parent } = connect(await rt.backup.loadBackupConfig(), NO_TOKEN, '还没填 Notion 页面链接')
        return runArchive(rt, request, parent, onProgress)
      }),

    async notionSearchPages(query, limit) {
      const { request } = await requireNotionConfig()
      const wanted = countOf(limit, 10, 20)
      const sort = { direction: 'descending', timestamp: 'last_edited_time' }
      const search = { query: shortText(query, 200), filter: PAGES_ONLY, sort, page_size: 100 }
      const found: NotionObject[] = []
      // The archive holds what the user told the other roles; right after a run all newest pages are its own.
      let cursor = ''
      let asked = 0
      do {
        const body = { ...search, ...(cursor && { start_cursor: cursor }) }
        const answer = await request('/search', { method: 'POST', body })
        found.push(...resultsOf(answer).filter((page) => !isOfArchive(page)))
        cursor = answer.has_more ? textOf(answer.next_cursor) : ''
        asked += 1
      } while (cursor && asked < SEARCH_REQUESTS && found.length < wanted)
      return found.slice(0, wanted).map((page) => ({
        id: textOf(page.id),
        title: notionPageTitle(page),
        url: textOf(page.url),
        lastEditedAt: textOf(page.last_edited_time),
      }))
    },

    async notionReadPage(idOrLink) {
      const { request } = await requireNotionConfig()
      const id = parseNotionId(textOf(idOrLink))
      if (!id) throw new Error('Notion 页面 ID 或链接无效')
      const [page, blocks] = await Promise.all([
        request(`/pages/${id}`),
        request(`/blocks/${id}/children?page_size=100`),
      ])
      if (isOfArchive(page)) throw new Error('这一页是聊天记录的归档，角色不能读')
      const content = cutText(resultsOf(blocks).map(notionBlockText).filter(Boolean).join('\n'), CONTENT_CHARS)
      return { id, title: notionPageTitle(page), url: textOf(page.url), content, truncated: blocks.has_more === true }
    },

    async notionCreatePage(given) {
      const { request, parent } = await requireNotionConfig()
      const title = shortText(given.title, 120)
      const content = shortText(given.content, CONTENT_CHARS)
      if (!title) throw new Error('Notion 页面标题不能为空')
      if (!content) throw new Error('Notion 页面正文不能为空')
      const body = {
        parent: { type: 'page_id', page_id: parent },
        properties: { title: { title: notionText(title) } },
        children: paragraphsOf(content),
      }
      const { id, url } = await request('/pages', { method: 'POST', body })
      return { id: textOf(id), title, url: textOf(url), message: `已经在 Notion 新建「${title}」` }
    },
  }
}
