/*
 * Opens the sheets over a role's room and carries out what is done in them: writing notes, talking
 * about them in the chat, hanging a photo, changing the style or leaving for another page. A
 * touched object finds its sheet through a table. Work that takes time runs under the space's busy
 * state and checks after waiting whether the visit is still current, so nothing pops up over a
 * room already left. Most sheet bodies here are finished templates, so a change shows by opening
 * the sheet again.
 */
import { html, nothing } from 'lit-html'
import { agent } from '#src/ui/agent'
import { attempt } from '#src/ui/attempt'
import { readPicture, takeChosenFile } from '#src/ui/controls/files'
import { pages } from '#src/ui/pages'
import type { LifeRoom } from '../../types'
import { renderLifeJournal } from '../journal/day-cards'
import { LIFE_ROOM_STYLES, ROOM_NOTE_TITLES, type RoomNote, type RoomObject } from './room-styles'
import type { RoomVisit } from './room-visit'

/**
 * That is 12,582,912 bytes, measured on the chosen file before it is made smaller.
 */
const PHOTO_BYTES = 12 * 1024 * 1024
const NOTE_START = 35

/** What the form's one field holds. */
const wordsIn = (form: HTMLFormElement): string => String(new FormData(form).get('words'))

const submittedWords = (event: Event): string => {
  event.preventDefault()
  return wordsIn(event.target as HTMLFormElement)
}

/**
 * Takes two calls: the first binds the visit and the destination, the second, usually the click,
 * closes the room and then opens the page.
 */
const leaveFor =
  ({ space }: RoomVisit, open: () => unknown) =>
  () => {
    space.close()
    void attempt(open, '暂时打不开')
  }

/**
 * The call at the end makes this leave at once, whereas goToLifeSettings returns a handler for
 * later.
 */
const goToTown = (visit: RoomVisit, view?: 'invitations') =>
  leaveFor(visit, () => pages.openTown({ characterId: visit.roleId, view }))()

/** Keeps the note as it is written now, and speaks of it in the chat with the role. Leaving the room takes that back. */
const askAboutRoomObject = (visit: RoomVisit, note: RoomNote, title: string, written: string) =>
  visit.space.whileBusy(async () => {
    // The message is built from the words the save returns, not from the text field.
    const { [note]: words } = await agent().saveLifeRoom!(visit.roleId, { [note]: written })
    if (!visit.isCurrent()) return
    // Thrown after saving, so the note is kept. The chat call below is given no role, so going on
    // could address the wrong one.
    if (!visit.isOfActiveRole()) throw new Error('记录已保存。角色已切换，请回到原角色后再和他聊')
    const question = new AbortController()
    // Leaving the room aborts the question while the reply is awaited; the listener goes after
    // firing once.
    visit.space.host.addEventListener('spaceclose', () => question.abort(), { once: true })
    const message = `想和你聊聊${title}。${words ? `我在你的房间记下了：${words}` : '你最近有什么想分享的吗？'}`
    const { reply } = await pages.sayInChat({ message, waiting: '和他聊', signal: question.signal })
    // The reply can take long, so the visit is checked again before a sheet is opened.
    if (!visit.isCurrent()) return
    visit.space.sheet(
      '他的话',
      html`<p class="is-words voice">${reply || '回复已保存在你们的聊天里。'}</p><p class="small">已保存到你们的聊天。</p>`,
    )
  })

/**
 * The title can differ from the note: the bar and the tea table both open the project note under
 * titles of their own.
 */
const showRoomNote = (visit: RoomVisit, note: RoomNote, title: string = ROOM_NOTE_TITLES[note]) => {
  const words = visit.room()[note]
  const save = (event: Event) => visit.save({ [note]: submittedWords(event) })
  // Sends what stands in the field, saved or not. The button holds only text, so the click's
  // target is the button itself; an element inside it would be the target instead and have no
  // form.
  const ask = ({ target }: Event) =>
    askAboutRoomObject(visit, note, title, wordsIn((target as HTMLButtonElement).form!))
  // The text is set as a property, because a textarea takes no value attribute. The journal may
  // run to 2000 characters, the other notes to 500.
  visit.space.sheet(
    title,
    html`
      <p class="is-words ${words ? 'voice' : 'note'}">${words || '这里还没有留下内容。记下一件想延续的小事，下次回来还能接着看。'}</p>
      <form @submit=${save}>
        <label class="field">
          <span class="label">留在这间房里的记录</span>
          <textarea
            class="input"
            name="words"
            maxlength=${note === 'journal' ? 2000 : 500}
            placeholder="写下书名、进度，或下次想继续的事"
            .value=${words}
          ></textarea>
        </label>
        <div class="actions">
          <button class="button quiet" type="button" @click=${ask}>和他聊聊</button>
          <button class="button">保存记录</button>
        </div>
      </form>
      <p class="small">只有点击「和他聊聊」才会发送聊天并使用模型。</p>
    `,
  )
}

export const showRoomNotes = (visit: RoomVisit) => {
  const room = visit.room()
  const notes = Object.entries(ROOM_NOTE_TITLES) as [RoomNote, string][]
  // Each row shows the first 35 characters of its note, so one of 50 loses its last 15 here; the
  // note's own sheet shows it in full.
  visit.space.sheet(
    '最近的小事',
    html`
      <div class="is-notes">
        ${notes.map(
          ([note, title]) => html`
            <button class="row opens" @click=${() => showRoomNote(visit, note)}>
              <span class="text">${title}<span class="sign"> · </span><span class="note cut">${room[note].slice(0, NOTE_START) || '还没有记录'}</span></span>
            </button>
          `,
        )}
      </div>
    `,
  )
}

export const goToLifeSettings = (visit: RoomVisit) => leaveFor(visit, () => pages.openWorldPage())

const showToday = (visit: RoomVisit) =>
  visit.space.sheet('他的今天', () => {
    // It may still be in the making.
    const day = agent().getWorldTimeline({ characterId: visit.roleId })
    // Without a day the journal gets an empty list, and UTC merely fills the timezone it asks for.
    return html`
      <p class="note">${visit.name}的日常片段。点开可查看生活安排与已发生的互动。</p>
      ${renderLifeJournal(day ? agent().getDayWithDates!(day) : [], day?.timezone ?? 'UTC')}
      <button class="button wide" @click=${leaveFor(visit, () => pages.openWorldArchive())}>查看其他日期与今日想说</button>
      <div class="actions">
        <button class="button quiet" @click=${goToLifeSettings(visit)}>生活设置</button>
        <button class="button quiet" @click=${() => goToTown(visit, 'invitations')}>查看小城邀约</button>
      </div>
    `
  })

const showRest = (visit: RoomVisit) =>
  visit.space.sheet(
    '休息一会儿',
    html`
      <p class="is-words">这里是${visit.name}的${visit.inItsWords('双人床')}。</p>
      <p class="note">是否正在休息，以他的生活日程为准。</p>
      <div class="actions"><button class="button" @click=${() => showToday(visit)}>看看他的安排</button></div>
    `,
  )

/**
 * Must stay below the sheets: showRest and showToday are read while the module loads. Three
 * objects, project, bar and tea, share one stored note, so writing at one changes what the others
 * show.
 */
const OBJECTS: Record<RoomObject, (visit: RoomVisit) => unknown> = {
  reading: (visit) => showRoomNote(visit, 'reading'),
  music: (visit) => showRoomNote(visit, 'music'),
  project: (visit) => showRoomNote(visit, 'project'),
  journal: (visit) => showRoomNote(visit, 'journal'),
  bar: (visit) => showRoomNote(visit, 'project', '吧台边的小事'),
  tea: (visit) => showRoomNote(visit, 'project', '窗边的茶时光'),
  rest: showRest,
  schedule: showToday,
  window: (visit) => goToTown(visit),
}

export const touchRoomObject = (visit: RoomVisit, object: RoomObject) => OBJECTS[object](visit)

const hangPhoto = (visit: RoomVisit, file: File) =>
  visit.space.whileBusy(async () => {
    // Checked before reading, so that a huge file is not decoded first. Throwing leaves the stored
    // photo as it was.
    if (file.size > PHOTO_BYTES) throw new Error('请选择12MB以内的照片')
    const photo = await readPicture(file, { maxSide: 640, quality: 0.8 })
    // Leaving while the picture is being read drops it unsaved; leaving during the save below only
    // skips closing the sheet.
    if (!visit.isCurrent()) return
    await agent().saveLifeRoom!(visit.roleId, { photo })
    if (visit.isCurrent()) visit.space.closeSheet()
  })

export const showRoomSettings = (visit: RoomVisit): void => {
  const room = visit.room()
  // The sheet's body is fixed when it opens, so after a new style or a removed photo it is opened
  // again to show the right button pressed. Saving the name has no such follow-up and closes the
  // sheet.
  const again = () => showRoomSettings(visit)
  const styles = Object.entries(LIFE_ROOM_STYLES) as [LifeRoom['style'], (typeof LIFE_ROOM_STYLES)[LifeRoom['style']]][]
  visit.space.sheet(
    '布置他的房间',
    html`
      <div class="is-styles">
        ${styles.map(
          ([style, { name, picture }]) => html`
            <button aria-pressed=${style === room.style} @click=${() => visit.save({ style }, again)}>
              <img src=${picture} alt="" />${name}
            </button>
          `,
        )}
      </div>
      <form class="is-name" @submit=${(event: Event) => visit.save({ title: submittedWords(event) })}>
        <label class="field">
          <span class="label">房间名称</span>
          <input class="input" name="words" maxlength="40" placeholder="${visit.name}的房间" autocomplete="off" .value=${room.title} />
        </label>
        <button class="button quiet">保存名称</button>
      </form>
      <div class="actions">
        <label class="button quiet">
          摆一张照片
          <input
            type="file"
            accept="image/jpeg,image/png,image/webp"
            @change=${({ target }: Event) => takeChosenFile(target as HTMLInputElement, (file) => hangPhoto(visit, file))}
          />
        </label>
        ${room.photo ? html`<button class="button quiet" @click=${() => visit.save({ photo: '' }, again)}>收起照片</button>` : nothing}
      </div>
      <p class="small">每位角色独立保存房间风格、照片和记录。点击房内物件可展开内容。</p>
    `,
  )
}
