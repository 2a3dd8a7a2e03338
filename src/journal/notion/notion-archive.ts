import { listOf, messageOf, recordOf, textOf } from '#src/runtime/basics/value-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { ArchiveMemory, ArchiveThread, ChatArchive } from '../backup/archive-rules'
import {
  memoryProperties,
  memoryTextOf,
  NOTION_CHAT_DB,
  NOTION_MEMORY_DB,
  notionText,
  resultsOf,
  threadBlocks,
  threadIdOf,
  threadProperties,
} from './block-rules'
import type { NotionObject, NotionRequest } from './notion-client'

export interface ArchiveProgress {
  phase: 'read' | 'database' | 'write' | 'done'
  label: string
  done?: number
  total?: number
}

export interface ArchiveResult {
  written: number
  skipped: number
  memories: number
  failures: string[]
  summary: string
  counts: ChatArchive['counts']
}

interface Database {
  databaseId: string
  dataSourceId: string
}

const isGone = (error: unknown): boolean => [400, 404].includes(Number(recordOf(error).status))

const idsOf = (database: NotionObject): Database => ({
  databaseId: textOf(database.id),
  dataSourceId: textOf(recordOf(listOf(database.data_sources)[0]).id),
})

/** A passing error must not start a second archive: only a database that is gone is made anew. */
const ensureNotionDatabase = async (
  request: NotionRequest,
  parent: string,
  { title, properties }: { title: string; properties: object },
  stored: Database,
): Promise<Database & { created: boolean }> => {
  if (stored.databaseId && stored.dataSourceId) {
    const found = await request(`/databases/${stored.databaseId}`).catch((error) => {
      if (!isGone(error)) throw error
    })
    if (found && !found.in_trash && idsOf(found).dataSourceId) return { ...idsOf(found), created: false }
  }
  const body = {
    parent: { type: 'page_id', page_id: parent },
    title: notionText(title),
    initial_data_source: { properties },
  }
  const made = idsOf(await request('/databases', { method: 'POST', body }))
  if (!made.dataSourceId) throw new Error('Notion 建库成功但没返回 data source，无法继续')
  return { ...made, created: true }
}

const listPages = async (request: NotionRequest, dataSourceId: string): Promise<NotionObject[]> => {
  const pages: NotionObject[] = []
  const cursors = new Set<string>()
  for (let cursor = ''; !cursors.has(cursor); ) {
    cursors.add(cursor)
    const body = { page_size: 100, ...(cursor && { start_cursor: cursor }) }
    const answer = await request(`/data_sources/${dataSourceId}/query`, { method: 'POST', body })
    pages.push(...resultsOf(answer))
    if (answer.has_more) cursor = textOf(answer.next_cursor)
  }
  return pages
}

const createPage = async (request: NotionRequest, dataSourceId: string, page: object): Promise<string> => {
  const parent = { type: 'data_source_id', data_source_id: dataSourceId }
  return textOf((await request('/pages', { method: 'POST', body: { parent, ...page } })).id)
}

/** False when the page may still be there. */
const trashNotionPage = (request: NotionRequest, id: string): Promise<boolean> =>
  request(`/pages/${id}`, { method: 'PATCH', body: { in_trash: true } }).then(() => true, isGone)

const writeNotionThreadPage = async (
  request: NotionRequest,
  dataSourceId: string,
  thread: ArchiveThread,
  onAppended: (share: number) => void,
): Promise<string> => {
  const [first, ...rest] = threadBlocks(thread)
  const id = await createPage(request, dataSourceId, { properties: threadProperties(thread), children: first })
  try {
    for (const [at, children] of rest.entries()) {
      onAppended((at + 1) / (rest.length + 1))
      await request(`/blocks/${id}/children`, { method: 'PATCH', body: { children } })
    }
  } catch (error) {
    await trashNotionPage(request, id)
    throw error
  }
  return id
}

/** What already stands there stays: a run that broke off goes on where it stopped. */
const writeNotionMemoryPages = async (
  request: NotionRequest,
  { dataSourceId, created }: Database & { created: boolean },
  memories: ArchiveMemory[],
  step: (label: string) => void,
): Promise<void> => {
  const listed = created ? [] : await listPages(request, dataSourceId)
  const old = listed.map(({ id, properties }) => ({ id: textOf(id), text: memoryTextOf(properties) }))
  for (const memory of memories) {
    const properties = memoryProperties(memory)
    const text = memoryTextOf(properties)
    const at = old.findIndex((page) => page.text === text)
    if (at >= 0) old.splice(at, 1)
    else await createPage(request, dataSourceId, { properties })
    step('正在备份长期记忆…')
  }
  for (const { id } of old) await trashNotionPage(request, id)
}

/** A new page is whole before the old one goes, and what is done is noted at once: the run may end anywhere. */
export const runArchive = async (
  { backup, phone }: Runtime,
  request: NotionRequest,
  parent: string,
  report: (progress: ArchiveProgress) => void,
): Promise<ArchiveResult> => {
  report({ phase: 'read', label: '正在读取本地数据…' })
  const { threads, memories, counts } = backup.buildArchive(await backup.readAppData())

  report({ phase: 'database', label: '正在准备 Notion 数据库…' })
  const config = await backup.loadBackupConfig()
  const chats = await ensureNotionDatabase(request, parent, NOTION_CHAT_DB, {
    databaseId: config.notionDatabaseId,
    dataSourceId: config.notionDataSourceId,
  })
  const notionPages = chats.created ? {} : config.notionPages
  await backup.saveBackupConfig({
    notionDatabaseId: chats.databaseId,
    notionDataSourceId: chats.dataSourceId,
    notionPages,
  })
  const kept = await ensureNotionDatabase(request, parent, NOTION_MEMORY_DB, {
    databaseId: config.notionMemoryDatabaseId,
    dataSourceId: config.notionMemoryDataSourceId,
  })
  await backup.saveBackupConfig({
    notionMemoryDatabaseId: kept.databaseId,
    notionMemoryDataSourceId: kept.dataSourceId,
  })

  const hasChanged = ({ id, sig }: ArchiveThread) => notionPages[id]?.sig !== sig
  // Notion is asked what is there: a run that broke off leaves pages whose ids never came back.
  const present = !chats.created && threads.some(hasChanged) ? await listPages(request, chats.dataSourceId) : []

  const total = threads.length + memories.length
  const failures: string[] = []
  let [done, written, skipped] = [0, 0, 0]
  const tell = (label: string) => report({ phase: 'write', done, total, label })
  const step = (label: string) => {
    done += 1
    tell(label)
  }

  const replacePage = async (thread: ArchiveThread) => {
    const { id, title, sig, updatedAt } = thread
    const listed = present.filter((page) => threadIdOf(page) === id).map((page) => textOf(page.id))
    const old = new Set([...listed, notionPages[id]?.pageId ?? ''].filter(Boolean))
    const pageId = await writeNotionThreadPage(request, chats.dataSourceId, thread, (share) =>
      tell(`正在备份：${title}（${Math.round(share * 100)}%）`),
    )
    let isAlone = true
    for (const page of old) if (!(await trashNotionPage(request, page))) isAlone = false
    // Without its sig the thread comes up again in the next run, which takes the other page away.
    notionPages[id] = { pageId, sig: isAlone ? sig : '', updatedAt }
    await backup.saveBackupConfig({ notionPages })
  }

  for (const thread of threads) {
    if (!hasChanged(thread)) {
      skipped += 1
      step(`跳过（没变化）：${thread.title}`)
      continue
    }
    try {
      await replacePage(thread)
      written += 1
      step(`已备份：${thread.title}`)
    } catch (error) {
      failures.push(`${thread.title}：${messageOf(error)}`)
      step(`失败：${thread.title}`)
    }
  }

  try {
    if (memories.length) await writeNotionMemoryPages(request, kept, memories, step)
  } catch (error) {
    failures.push(`长期记忆：${messageOf(error)}`)
  }

  const failed = failures.length ? ` · ${failures.length} 段失败` : ''
  const summary = `${written} 段新备份 · ${skipped} 段没变化 · ${memories.length} 条记忆${failed}`
  await backup.saveBackupConfig({ lastNotionBackupAt: phone.clock.now(), lastNotionSummary: summary })
  report({ phase: 'done', done: total, total, label: summary })
  return { written, skipped, memories: memories.length, failures, summary, counts }
}
