// biome-ignore-all lint/suspicious/noExplicitAny: the service reads whatever its clients send.
import { randomUUID } from 'node:crypto'
import { type PracticeService, refusal, type ServiceRoutes, startPracticeService } from '../practice-service'

export const NOTION_TOKEN = 'ntn_practice'
const HOME_ID = '0a1b2c3d-0000-4000-8000-000000000001'
export const NOTION_PAGE_LINK = `https://www.notion.so/Archive-2026-${HOME_ID.replace(/-/g, '')}`

export interface NotionPage {
  id: string
  /** A page or a data source. */
  parent: string
  properties: Record<string, any>
  blocks: any[]
  in_trash: boolean
}

interface Database {
  id: string
  sourceId: string
  title: string
  properties: Record<string, object>
  in_trash: boolean
}

export interface Workspace {
  pages: NotionPage[]
  databases: Database[]
  /** The pages of all databases with that title, without those in the trash. */
  rows(title: string): NotionPage[]
}

const invalid = (message: string) => refusal(400, 'validation_error', message)

export const plain = (items: any[]): string => items.map(({ text }) => text.content).join('')

export const titleOf = ({ properties }: NotionPage): string =>
  plain(Object.values(properties).find(({ title }) => title).title)

const checkTexts = (items: any[] = []) => {
  for (const { text } of items) {
    if (text.content.length > 2000) throw invalid('text.content.length should be ≤ 2000')
    if (/\p{Surrogate}/u.test(text.content)) throw invalid('text.content should be valid Unicode')
  }
}

const checkBlocks = (blocks: any[] = []) => {
  if (blocks.length > 100) throw invalid('body.children.length should be ≤ 100')
  for (const block of blocks) checkTexts(block[block.type].rich_text)
  return blocks
}

const checkProperties = (properties: Record<string, any>, schema: Record<string, object>) => {
  for (const [name, value] of Object.entries(properties)) {
    if (!(Object.keys(value)[0]! in (schema[name] ?? {}))) throw invalid(`${name} is not a property of that type`)
    checkTexts(value.title ?? value.rich_text)
    if (value.select?.name.includes(',')) throw invalid('Invalid select option, commas not allowed')
    if (value.select?.name.length > 100) throw invalid('select.name.length should be ≤ 100')
  }
}

/** Of a time the minute is kept, and written in a form of its own. */
const keptProperties = (properties: Record<string, any>) =>
  Object.fromEntries(
    Object.entries(properties).map(([name, value]) => {
      const start = value.date?.start.replace(/:\d\d\.\d{3}Z$/, ':00.000+00:00')
      return [name, start ? { date: { start } } : value]
    }),
  )

const paged = <Item>(all: Item[], size = 100, cursor = '0') => {
  if (size > 100) throw invalid('page_size should be ≤ 100')
  const end = Number(cursor) + size
  const has_more = end < all.length
  return { results: all.slice(Number(cursor), end), has_more, next_cursor: has_more ? `${end}` : null }
}

const written = (id: string, title: string, lines: string[]): NotionPage => ({
  id,
  parent: '',
  properties: { title: { title: [{ text: { content: title } }] } },
  blocks: lines.map((content) => ({ type: 'to_do', to_do: { checked: false, rich_text: [{ text: { content } }] } })),
  in_trash: false,
})

const createWorkspace = (): Workspace & { routes: ServiceRoutes<true> } => {
  const pages = [written(HOME_ID, 'vemo 备份', []), written(randomUUID(), '周末想做的事', ['去河边走走', '把书还了'])]
  const databases: Database[] = []

  const find = <Item>(items: Item[], test: (item: Item) => boolean): Item => {
    const found = items.find(test)
    if (!found)
      throw refusal(404, 'object_not_found', 'Could not find it. Make sure it is shared with your integration.')
    return found
  }
  const pageOf = (id?: string) => find(pages, (page) => page.id === id)
  const sourceOf = (id?: string) => find(databases, ({ sourceId, in_trash }) => sourceId === id && !in_trash)
  const rowsOf = ({ sourceId }: Database) => pages.filter(({ parent, in_trash }) => parent === sourceId && !in_trash)
  const shown = ({ id, properties, in_trash }: NotionPage) => {
    const url = `https://www.notion.so/${id.replace(/-/g, '')}`
    return { object: 'page', id, properties, in_trash, url, last_edited_time: '2026-03-01T02:00:00.000Z' }
  }
  const shownDatabase = ({ id, sourceId, in_trash }: Database) => ({ id, in_trash, data_sources: [{ id: sourceId }] })

  return {
    pages,
    databases,
    rows: (title) => databases.filter((one) => one.title === title && !one.in_trash).flatMap(rowsOf),
    routes: {
      'GET /v1/pages/:id': ({ ids }) => shown(pageOf(ids[0])),
      'PATCH /v1/pages/:id': ({ ids, body }) => {
        if (pageOf(ids[0]).in_trash) throw invalid("Can't edit block that is archived.")
        return shown(Object.assign(pageOf(ids[0]), { in_trash: body.in_trash }))
      },
      'POST /v1/pages': ({ body: { parent, properties, children } }) => {
        const source = parent.type === 'data_source_id' ? sourceOf(parent.data_source_id) : undefined
        checkProperties(properties, source?.properties ?? { title: { title: {} } })
        const under = source?.sourceId ?? pageOf(parent.page_id).id
        pages.push({
          id: randomUUID(),
          parent: under,
          properties: keptProperties(properties),
          blocks: checkBlocks(children),
          in_trash: false,
        })
        return shown(pages.at(-1)!)
      },
      'GET /v1/blocks/:id/children': ({ ids, query }) =>
        paged(pageOf(ids[0]).blocks, Number(query.get('page_size') ?? 100)),
      'PATCH /v1/blocks/:id/children': ({ ids, body }) => {
        pageOf(ids[0]).blocks.push(...checkBlocks(body.children))
        return { results: body.children }
      },
      'GET /v1/databases/:id': ({ ids }) => shownDatabase(find(databases, ({ id }) => id === ids[0])),
      'POST /v1/databases': ({ body: { parent, title, initial_data_source } }) => {
        pageOf(parent.page_id)
        const { properties } = initial_data_source
        databases.push({ id: randomUUID(), sourceId: randomUUID(), title: plain(title), properties, in_trash: false })
        return shownDatabase(databases.at(-1)!)
      },
      'POST /v1/data_sources/:id/query': ({ ids, body }) =>
        paged(rowsOf(sourceOf(ids[0])).map(shown), body.page_size, body.start_cursor),
      'POST /v1/search': ({ body: { query = '', page_size, start_cursor } }) => {
        const found = pages.filter((page) => !page.in_trash && titleOf(page).includes(query))
        return paged(found.reverse().map(shown), page_size, start_cursor)
      },
    },
  }
}

/** A workspace with two pages. It refuses what Notion is documented to refuse; `now` is the clock of its rate limit. */
export const startNotion = async (now: () => number = Date.now): Promise<PracticeService & Workspace> => {
  const { routes, ...workspace } = createWorkspace()
  let lastSecond: number[] = []
  const limited =
    (run: ServiceRoutes<true>[string]): typeof run =>
    (request) => {
      lastSecond = lastSecond.filter((at) => now() - at < 1000)
      if (lastSecond.length >= 3) {
        return Response.json({ message: 'Rate limited' }, { status: 429, headers: { 'retry-after': '1' } })
      }
      lastSecond.push(now())
      if (Buffer.byteLength(JSON.stringify(request.body ?? '')) > 500_000) throw invalid('Request body too large')
      return run(request)
    }
  const service = await startPracticeService<true>({
    // The app knows no other address for it, so this one stands in for the real one.
    address: 'https://api.notion.com',
    identify: (token) => token === NOTION_TOKEN || undefined,
    wordRefusal: (message) => ({ object: 'error', message }),
    routes: Object.fromEntries(Object.entries(routes).map(([route, run]) => [route, limited(run)])),
  })
  return { ...service, ...workspace }
}
