import { hasJournalIntent } from '#src/agent/history/history-window-rules'
import { displayTime, inputSchema, type LocalTool } from '#src/agent/tools/local-tool-rules'
import { cutText } from '#src/runtime/basics/text-rules'
import { textOf } from '#src/runtime/basics/value-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { Note } from '#src/runtime/types'
import { writeNote } from './write-note'

/** Few say "note": they have a list, a number or a sentence kept, or ask for a favour. 记得 and 忘记 keep nothing. */
const NOTE_WORDS =
  /(?:^|[^忘书])记(?![得性忆者仇]|不得)|[帮替]我|存(?!在)|[抄攒添]|(?:^|[^起])码|留[个着]|列(?!车)|[清账书菜名]单|单子|备忘|便签|本子|待办|计划|整理|要[买带]|写[下进点过的]|[几那这]篇|写.?页|[加那这第].?条|加[个一点]|[划勾去]掉|[做干]完|来着|还差|note|todo|list(?!en)/i

const SHARED_JOURNAL =
  'TA 说起你们共同的手账时，用 notes_create 写，kind 填 diary；工具保存成功了，才能说写好了。它和你私下的心痕不是一回事。给 TA 的日记留言用 replyTo，绝不覆盖 TA 的原文。能不能贴贴纸，看这一轮有没有那样的工具。'

const REPLY_TO = {
  type: 'string',
  description: '在共同手账里给某篇日记留言时，填 notes_list 返回的那篇日记的 id；用户的原文不会改动',
}

const BEGINNING = 200
/** Of the newest pages: asked about yesterday, a role has yesterday's page. */
const MOST_LISTED = 2000
/** Of the pages that a search finds: what a tool answers goes along with every further request of the reply. */
const MOST_SEARCHED = 10_000

/** The pages that fit into that length together as they are, the others by their beginnings. */
const withinLength = (notes: Note[], most: number): (Note & { length?: number })[] => {
  let room = most
  return notes.map((note) => {
    const { length } = note.content
    if (length > room && length > BEGINNING) {
      return { ...note, content: `${cutText(note.content, BEGINNING)}…`, length }
    }
    room -= length
    return note
  })
}

const wordsOf = ({ title, content }: Note): string => `${title}\n${content}`.toLowerCase()

/** Chinese leaves no blanks between its words, and most have two characters. */
const partsOf = (query: string): string[] =>
  (query.match(/[!-~]+|[^!-~\s]+/g) ?? []).flatMap((word) =>
    word.length < 3 || /^[!-~]/.test(word) ? word : Array.from(word.slice(1), (_, at) => word.slice(at, at + 2)),
  )

const NOT_FOUND = '没有一篇里原样写着这些词。下面是最接近或者最新的几篇，不一定是要找的。'
const MOST_CLOSE = 5
const MOST_FOUND = 20

/** Those with most of the words first, then the newest. */
const closestPages = (pages: Note[], query: string): Note[] => {
  const parts = partsOf(query)
  const hitsIn = (text: string): number => parts.filter((part) => text.includes(part)).length
  return pages
    .map((page) => ({ page, hits: hitsIn(wordsOf(page)) }))
    .sort((one, other) => other.hits - one.hits || other.page.createdAt - one.page.createdAt)
    .slice(0, MOST_CLOSE)
    .map(({ page }) => page)
}

export const createNoteTools = (rt: Runtime): LocalTool[] => {
  const onPhone = rt.phone.platform !== 'web'
  const inTurn: LocalTool['inTurn'] = (words, messages) =>
    NOTE_WORDS.test(words) || (onPhone && hasJournalIntent(messages))
  const hasNotes = () => rt.records.db().notes.some(({ kind }) => kind !== 'diary')
  /** In the phone apps every role shares a journal of its own with the user. */
  const isReadable = ({ kind, characterId }: Note, roleId: string) =>
    !onPhone || kind !== 'diary' || characterId === roleId

  return [
    {
      name: 'notes_create',
      title: '创建笔记或日记',
      description:
        '在用户的本地空间新建一条普通笔记，或者写一篇带日期的日记。普通笔记没有页面，用户自己看不到，也删不了，只能让你查：要给用户看的内容，同时写在回复里。',
      inputSchema: inputSchema(
        {
          title: { type: 'string', description: '标题' },
          content: { type: 'string', description: '正文' },
          kind: { type: 'string', enum: ['note', 'diary'], description: 'note 是普通笔记，diary 是日记' },
          date: { type: 'string', description: '日记的日期，YYYY-MM-DD；普通笔记可以不填' },
          id: {
            type: 'string',
            description:
              '只在改你自己写过的日记时填：notes_list 返回的那一篇的 id。正文会整篇换掉，日期不变；不填就是另写一篇',
          },
          ...(onPhone && { replyTo: REPLY_TO }),
        },
        ['content'],
      ),
      needs: ['content'],
      ability: onPhone ? SHARED_JOURNAL : '',
      inTurn,
      async run(input, context) {
        if (onPhone) rt.conversations.requireSameRole(context)
        const { roleId } = context
        const replyTo = onPhone && input.kind === 'diary' ? textOf(input.replyTo) : ''
        const isAnswered = ({ id, kind, characterId }: Note) =>
          id === replyTo && kind === 'diary' && characterId === roleId
        if (replyTo && !rt.records.db().notes.some(isAnswered)) throw new Error('找不到这篇共同手账')
        const authorName = rt.roles.profileName(roleId)
        const written = await writeNote(rt, input, { author: 'character', authorName, characterId: roleId, replyTo })
        const message = textOf(input.id) && !written.updated && '没有这个 id 的日记，已经另写了一篇'
        return { ok: true, ...written, ...(message && { message }) }
      },
    },
    {
      name: 'notes_list',
      title: '查找笔记',
      description:
        '列出或搜索用户在这台设备上的笔记和日记；TA 问起让你记过的东西，先来这里查。带 length 的只给了开头，想看全文，就填它的 id。',
      inputSchema: inputSchema({
        query: { type: 'string', description: '搜索词' },
        id: { type: 'string', description: '只看这一篇，给出全文' },
        kind: { type: 'string', enum: ['note', 'diary'], description: '不填就都看' },
      }),
      // A number that was noted is asked for weeks later in words that name no note, and notes have no page.
      inTurn: (...turn) => hasNotes() || inTurn(...turn),
      async run(input, context) {
        if (onPhone) rt.conversations.requireSameRole(context)
        const query = textOf(input.query).toLowerCase()
        const wantedId = textOf(input.id)
        const isWanted = ({ id, kind = 'note' }: Note) =>
          (!wantedId || id === wantedId) && (!['note', 'diary'].includes(textOf(input.kind)) || kind === input.kind)
        const pages = rt.records.db().notes.filter((note) => isWanted(note) && isReadable(note, context.roleId))
        const found = wantedId ? pages : pages.filter((page) => wordsOf(page).includes(query))
        const listed = (notes: Note[], most: number) =>
          withinLength(notes, most).map((note) => ({ time: displayTime(note.createdAt), ...note }))
        if (pages.length && !found.length) {
          return { message: NOT_FOUND, notes: listed(closestPages(pages, query), MOST_LISTED) }
        }
        const notes = listed(
          found.slice(-MOST_FOUND).reverse(),
          wantedId ? Infinity : query ? MOST_SEARCHED : MOST_LISTED,
        )
        if (found.length <= MOST_FOUND) return notes
        // Asked for a total, a role adds up what it got.
        const message = `一共有 ${found.length} 篇，下面只是最新的 ${MOST_FOUND} 篇，别当成全部来算。更早的，用更具体的 query 搜。`
        return { message, notes }
      },
    },
  ]
}
