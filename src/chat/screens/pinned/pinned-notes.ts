import { html, nothing, render, svg } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { roleName } from '#src/runtime/role/role-rules'
import type { PinnedNote, RoleProfile } from '#src/runtime/types'
import { agent } from '#src/ui/agent'
import { attempt } from '#src/ui/attempt'
import { selectElement, writeText } from '#src/ui/elements'
import { icon } from '#src/ui/icons/icon'
import { addMarkup } from '#src/ui/late-screen'
import { hideOverlay, showOverlay } from '#src/ui/overlays/overlays'
import { showToast } from '#src/ui/overlays/toast'
import { pages } from '#src/ui/pages'
import { homeAvatarHtml } from '#src/ui/pictures/avatar'
import { drawingHtml } from '#src/ui/pictures/drawing'
import { formatDateTime } from '#src/ui/text/dates'
import { isAndroid, isNativeApp } from '#src/ui/web-view/platform'
import { plainWords } from '../../text/markdown-rules'
import { initPinnedNoteStyle } from './paper-style'
import markup from './pinned-notes.html?raw'
import './pinned-notes.css'

const ROSTER = 'ov-pinned-roster'
const DETAIL = 'ov-pinned-detail'

const pinboard = drawingHtml(
  128,
  svg`<path fill="var(--t-lamp)" opacity=".7" d="M140 34h70v62l-12 12h-58z" />`,
  svg`
    <path d="M1 122h348M62 122V12h226v110M74 24h202v86H74z" />
    <path d="M210 96h-12v12M152 54h44M152 66h44M152 78h26" />
    <path d="M175 34v8M175 34a5 5 0 1 0-.1 0z" />
    <path d="M92 46h30v34H92zM107 46v-3M232 52h26v40h-26zM245 52v-3" />
  `,
)

/** The note itself goes: its message may be gone, and a second tap must not pin it again. */
const unpin = (roleId: string, noteId: string) =>
  agent().saveSettings({
    profiles: agent()
      .getProfiles()
      .map((role) => {
        const pinnedNotes = role.character.pinnedNotes.filter(({ id }) => id !== noteId)
        return role.id === roleId ? { ...role, character: { ...role.character, pinnedNotes } } : role
      }),
  })

export const createPinnedNotesPage = () => {
  addMarkup(markup)
  const overlays = [ROSTER, DETAIL].map((id) => selectElement(`#${id}`)!)
  const unwanted = `[data-only="${isNativeApp() ? 'web' : 'phones'}"]`
  for (const overlay of overlays) for (const part of overlay.querySelectorAll(unwanted)) part.remove()
  if (isNativeApp()) initPinnedNoteStyle(overlays)

  const close = () => {
    hideOverlay(DETAIL)
    hideOverlay(ROSTER)
  }

  const jumpToPinnedMessage = ({ conversationId, messageId }: PinnedNote) => {
    // A note outlives its chat; the page of a chat that is gone would lead nowhere.
    if (!agent().getConversationPreview(conversationId)) return showToast('这条消息不存在，可能已经被删除了')
    close()
    void pages.openConversation(conversationId, { messageId })
  }

  const noteHtml = (role: RoleProfile) => (note: PinnedNote) => {
    const remove = async ({ currentTarget }: Event) => {
      const button = currentTarget as HTMLButtonElement
      button.disabled = true
      await attempt(() => unpin(role.id, note.id), '取消失败')
      button.disabled = false
      renderPinnedDetail(role.id)
      pages.reloadOpenConversation()
    }
    return html`
      <article class="pinned-note">
        ${isAndroid() ? icon('pin') : nothing}
        <p class="voice">${plainWords(note.content)}</p>
        <div class="pinned-foot">
          <span>${note.role === 'user' ? '你说的' : 'TA 说的'}</span>
          <time class="figures">${formatDateTime(note.pinnedAt)}</time>
          <span class="pinned-actions">
            <button class="reach pinned-jump" @click=${() => jumpToPinnedMessage(note)}>跳转到对话</button>
            <button class="reach" @click=${remove}>取消钉</button>
          </span>
        </div>
      </article>
    `
  }

  const renderPinnedDetail = (roleId: string) => {
    const role = agent()
      .getProfiles()
      .find(({ id }) => id === roleId)
    if (!role) return close()
    const notes = agent().getPinnedNotes(roleId)
    render(homeAvatarHtml(role.character.avatar, roleName(role)), selectElement('#pinned-detail-avatar')!)
    writeText('pinned-detail-title', `${roleName(role)} 的便签`)
    render(
      notes.length
        ? html`<div class="group">${repeat(notes, ({ id }) => id, noteHtml(role))}</div>`
        : html`<div class="empty-state">${pinboard}<p class="voice">这个角色还没有被钉过的便签</p></div>`,
      selectElement('#pinned-detail-list')!,
    )
  }

  const openPinnedDetail = (roleId: string) => {
    renderPinnedDetail(roleId)
    showOverlay(DETAIL)
  }

  const roleRow = ({ role, notes }: { role: RoleProfile; notes: PinnedNote[] }) => html`
    <button class="row opens" @click=${() => openPinnedDetail(role.id)}>
      ${homeAvatarHtml(role.character.avatar, roleName(role))}
      <span class="text"><span class="cut">${roleName(role)}</span><span class="note">${notes.length} 条便签</span></span>
    </button>
  `

  const renderPinnedRoster = () => {
    const pinned = agent()
      .getProfiles()
      .map((role) => ({ role, notes: agent().getPinnedNotes(role.id) }))
      .filter(({ notes }) => notes.length > 0)
      .sort((one, other) => other.notes[0]!.pinnedAt - one.notes[0]!.pinnedAt)
    render(
      pinned.length
        ? html`
            <p class="help">长按聊天里想留住的一条消息，选择"钉便签"就会收进这里；每个角色的便签互相不通用。</p>
            <div class="pinned-roles">${pinned.map(roleRow)}</div>
          `
        : html`
            <div class="empty-state">
              ${pinboard}
              <p class="voice">还没有钉过任何消息。长按聊天里的一条消息，选择"钉便签"就能收进这里。</p>
            </div>
          `,
      selectElement('#pinned-roster-list')!,
    )
  }

  selectElement('#pinned-detail-close')!.addEventListener('click', close)
  selectElement('#pinned-detail-back')!.addEventListener('click', () => {
    renderPinnedRoster()
    hideOverlay(DETAIL)
  })

  return () => {
    renderPinnedRoster()
    showOverlay(ROSTER)
  }
}
