import { html, nothing, render, svg } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { textOf } from '#src/runtime/basics/value-rules'
import { agent } from '#src/ui/agent'
import { fitHeight } from '#src/ui/controls/growing-field'
import { selectElement, writeText } from '#src/ui/elements'
import { addMarkup } from '#src/ui/late-screen'
import { ask, dialogs } from '#src/ui/overlays/dialog'
import { askToLeave } from '#src/ui/overlays/form-overlay'
import { isOverlayShown, isWrittenIn, showOverlay } from '#src/ui/overlays/overlays'
import { phone } from '#src/ui/phone'
import { homeAvatarHtml } from '#src/ui/pictures/avatar'
import { drawingHtml } from '#src/ui/pictures/drawing'
import { draftPlace } from '#src/ui/stored/drafts'
import { slashedDay } from '#src/ui/text/dates'
import { isAndroid, isIos } from '#src/ui/web-view/platform'
import { isByRole, MOST_LOOKS_BACK, roomAmong, withoutOldLooksBack } from '../../memory/memory-rules'
import type { MemoryEntry } from '../../types'
import { startMemoryImport } from './import-control'
import markup from './memory-list.html?raw'
import './memory-list.css'

const OVERLAY = 'ov-memory'

const notebook = drawingHtml(
  128,
  svg`<path fill="var(--t-lamp)" opacity=".7" d="M214 31v34l6-5 6 5V32z" />`,
  svg`
    <path d="M1 116h348" />
    <path d="M100 112V34c24-9 54-9 75 3 21-12 51-12 75-3v78c-24-8-54-7-75 4-21-11-51-12-75-4zM175 37v79" />
    <path d="M115 52c15-4 31-4 46 1M115 68c15-4 31-4 46 1M115 84c9-2 18-3 27-2" />
    <path d="m262 116 32-62 7 4-32 58M294 54l3-9 4 13" />
  `,
)

/** What a role has written for itself stays when a memory goes, and it reads that too. Says where the user finds it. */
const alsoWritten = (roleId: string): string => {
  if (!agent().getSettings().aiPhoneEnabled) return ''
  const places = [
    agent().getPhoneMemos(roleId).length && '「心痕」',
    !isIos() && agent().getPhoneDiary(roleId).length && (isAndroid() ? '「设置 → 查看旧私人日记」' : '「日记本」'),
  ].filter(Boolean)
  return places.length ? `TA 的小手机里可能也写着这件事，要到那里的${places.join('和')}另外删。` : ''
}

export const createMemoryList = () => {
  addMarkup(markup)
  const list = selectElement('#memory-list')!
  const field = selectElement<HTMLTextAreaElement>('#memory-new')!
  /** The line that is being changed, and its new text. */
  let editing = ''
  let draft = ''
  /** The ids of the lines that the role is not told. */
  let leftOut = new Set<string>()
  /** Whose memory is shown. */
  let roleId = ''

  /** The line that is being added. */
  const unsaved = () => draftPlace(roleId, 'memory')
  const typed = () => {
    fitHeight(field)
    unsaved().keep(field.value)
  }
  const write = (text: string) => {
    field.value = text
    typed()
  }

  const attempt = async (change: () => Promise<unknown>, otherwise: string) => {
    try {
      // Another role may have called while the user was writing.
      await agent().switchProfile(roleId)
      await change()
      renderMemoryList()
    } catch (error) {
      await dialogs.alert((error as Error).message || otherwise)
    }
  }

  const edit = async ({ id, content }: MemoryEntry) => {
    const before = agent()
      .listMemoryEntries()
      .find((one) => one.id === editing)
    if (before && draft !== before.content && !(await askToLeave())) return
    editing = id
    draft = content
    renderMemoryList()
    const editor = list.querySelector('textarea')!
    fitHeight(editor)
    editor.focus()
    editor.setSelectionRange(content.length, content.length)
  }
  const save = (id: string) =>
    attempt(async () => {
      await (draft.trim() ? agent().updateMemoryEntry(id, draft) : agent().deleteMemoryEntry(id))
      editing = ''
    }, '保存失败')
  const cancel = () => {
    editing = ''
    renderMemoryList()
  }
  const remove = async (id: string) => {
    const question = { title: '删除这条记忆？', note: alsoWritten(roleId), yes: '删除', no: '取消', danger: true }
    if (!(await ask(question))) return
    await attempt(() => agent().deleteMemoryEntry(id), '保存失败')
  }

  const editorHtml = ({ id, content }: MemoryEntry) => html`
    <textarea
      class="input voice"
      maxlength="500"
      aria-label="记忆"
      .value=${content}
      @input=${({ target }: Event) => {
        draft = (target as HTMLTextAreaElement).value
        fitHeight(target as HTMLTextAreaElement)
      }}
    ></textarea>
    <div class="memory-actions">
      <button class="reach" @click=${cancel}>取消</button>
      <button class="reach memory-save" @click=${() => save(id)}>保存</button>
    </div>
  `

  const lineHtml = (line: MemoryEntry) => html`
    <article class="memory-line">
      ${
        line.id === editing
          ? editorHtml(line)
          : html`
              <p class="voice">${line.content}</p>
              <div class="memory-actions">
                <span class="figures">${slashedDay(line.createdAt)}</span>
                ${isByRole(line) ? html`<b>TA 记的</b>` : html`<span>你写的</span>`}
                ${leftOut.has(line.id) ? html`<span>没带上</span>` : nothing}
                <button class="reach" @click=${() => edit(line)}>编辑</button>
                <button class="reach" @click=${() => remove(line.id)}>删除</button>
              </div>
            `
      }
    </article>
  `

  const renderMemoryList = (): void => {
    const { activeProfileId, character } = agent().getSettings()
    if (activeProfileId !== roleId) {
      if (isWrittenIn(OVERLAY)) return
      roleId = activeProfileId
      editing = ''
      const waiting = textOf(unsaved().read())
      // The page may have ended between the save and the word of it.
      const known = agent().listMemoryEntries()
      write(known.some(({ content }) => content === waiting) ? '' : waiting)
    }
    const name = character.name.trim()
    render(homeAvatarHtml(character.avatar, name), selectElement('#memory-face')!)
    writeText('memory-say', `${name || 'TA'} 记得`)
    const lines = agent().listMemoryEntries().reverse()
    leftOut = new Set(agent().memoryEntriesLeftOut())
    const called = name || 'TA'
    writeText(
      'memory-full',
      roomAmong(lines) ? '' : `已经记满 200 条，${called} 自己记不下新的了。删掉或合并一些，${called} 才能接着记。`,
    )
    const notTold = [
      withoutOldLooksBack(lines).length < lines.length &&
        `${called} 每天的归档自述，只把最近 ${MOST_LOOKS_BACK} 篇放进对话。`,
      leftOut.size &&
        `记忆太长，${called} 的模型一次读不完：标着「没带上」的 ${leftOut.size} 条没有放进对话。删掉或合并一些，就能都带上。`,
    ]
    writeText('memory-left-out', notTold.filter(Boolean).join(''))
    render(
      lines.length
        ? html`<div class="group">${repeat(lines, ({ id }) => id, lineHtml)}</div>`
        : html`<div class="empty-state">${notebook}<p class="voice">还没有记忆。你可以在下面添加，TA 聊天时也会主动记。</p></div>`,
      list,
    )
  }

  selectElement('#memory-add')!.addEventListener('click', async () => {
    const text = field.value.trim()
    if (!text) return
    // Emptied at once: while the line is saved, a second tap finds nothing and the next line can be typed.
    field.value = ''
    fitHeight(field)
    await attempt(async () => {
      try {
        await agent().addMemoryEntry(text)
        typed()
      } catch (error) {
        write(text + field.value)
        throw error
      }
    }, '添加失败')
    selectElement(`#${OVERLAY}`)!.scrollTop = 0
  })
  field.addEventListener('input', typed)
  phone().events.on('morvik-profile-changed', () => {
    if (isOverlayShown(OVERLAY)) renderMemoryList()
  })
  startMemoryImport(renderMemoryList)

  return () => {
    renderMemoryList()
    showOverlay(OVERLAY)
  }
}
