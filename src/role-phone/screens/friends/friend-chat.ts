/*
 * Runs one private chat on a role's phone, in one of three modes: reading, writing as the role, or
 * choosing lines to delete. The messages belong to the agent; refresh reads them all again, draws
 * the newest ones and scrolls to the end. The module remembers which chat is open, and chats that
 * were left check this before they touch the shared place. Sends are tracked per friendship
 * outside the chat, so closing and reopening it still shows one that is under way.
 */
import { html, nothing, render } from 'lit-html'
import { agent, findRole } from '#src/ui/agent'
import { attempt } from '#src/ui/attempt'
import { layOnTop } from '#src/ui/back'
import { isEnter } from '#src/ui/controls/keys'
import { icon } from '#src/ui/icons/icon'
import { chooseAction, type SheetAction } from '#src/ui/overlays/action-sheet'
import { ask } from '#src/ui/overlays/dialog'
import { phone } from '#src/ui/phone'
import { MAX_WRITTEN_CHARS } from '../../friends/friendship-rules'
import type { AiFriendRow, PrivateLine } from '../../types'
import type { PhoneView } from '../page/phone-view'
import { linesHtml, type Thread } from './chat-lines'

const LINES_AT_ONCE = 24
/**
 * In pixels: up to this distance from the bottom, the user counts as following the chat.
 */
const NEAR_END = 80

/** The friendships in which the user's words wait for an answer. A send outlives the chat that began it. */
const sending = new Set<string>()
/**
 * Compared by identity to tell whether a chat is still the open one. Its refresh also lets a send
 * that finishes late reach a newer chat of the same friendship.
 */
let openChat: { friendshipId: string; refresh(): void } | undefined

/** One chat as its role sees it. The user reads, and with another role may also write and delete. */
export const phoneOpenChat = (view: PhoneView, friend: AiFriendRow, showList: () => void): void => {
  const { ownerId, place } = view
  const { friendshipId, isUser } = friend
  const character = findRole(ownerId)?.character
  const owner = { id: ownerId, name: character?.name.trim() || 'TA', avatar: character?.avatar ?? '' }
  let lines: PrivateLine[] = []
  // How many of the newest lines are drawn. It grows while the user scrolls up, and by one for a
  // line that arrives while they read back.
  let shown = LINES_AT_ONCE
  let mode: 'reading' | 'writing' | 'choosing' = 'reading'
  const chosen = new Set<string>()

  const isOpen = () => openChat === chat
  const scroller = () => place.querySelector<HTMLElement>('.ph-chat-lines')!
  const field = () => place.querySelector('input')
  const scrollToEnd = () => scroller().scrollTo(0, scroller().scrollHeight)

  const setMode = (next: typeof mode) => {
    mode = next
    chosen.clear()
    // The input exists only in writing mode, so it has to be drawn before it can get the focus.
    draw()
    if (mode !== 'writing') return
    field()?.focus()
    scrollToEnd()
  }

  const thread: Thread = {
    owner,
    friend,
    chosen,
    choose(lineId) {
      if (mode !== 'choosing') return
      // delete returns false if the line was not ticked, so this one statement toggles it.
      if (!chosen.delete(lineId)) chosen.add(lineId)
      draw()
    },
  }

  const showEarlier = () => {
    // The list may have gone before it is told that it was scrolled.
    if (!isOpen()) return
    const { scrollTop, scrollHeight, clientHeight } = scroller()
    // Nothing to do once all lines are drawn, or while the top is more than half a screen away.
    if (shown >= lines.length || scrollTop > clientHeight / 2) return
    shown += LINES_AT_ONCE
    draw()
    // Keeps the same line in view. If the content grows from 1000 to 1800 pixels while scrollTop
    // was 100, it becomes 900.
    scroller().scrollTop = scrollTop + scroller().scrollHeight - scrollHeight
  }

  const send = async () => {
    const text = field()?.value.trim()
    // Enter does not pass through the disabled button, so a second send for the friendship has to
    // be stopped here.
    if (!text || sending.has(friendshipId)) return
    sending.add(friendshipId)
    draw()
    await attempt(async () => {
      await agent().sendAsAiFriend(ownerId, friendshipId, text)
      // Reached only on success; after a failure the writing mode and its text remain for another
      // try. The check keeps a user who has meanwhile begun choosing lines in that mode.
      if (mode === 'writing') mode = 'reading'
    }, '发送失败')
    sending.delete(friendshipId)
    // The chat that began the send may be gone, so the refresh goes to whichever chat of this
    // friendship is open now.
    if (openChat?.friendshipId === friendshipId) openChat.refresh()
  }

  const removeChosen = async () => {
    // Copied before the question is asked, so the number shown and the lines deleted are the same.
    const ids = [...chosen]
    if (!(await ask({ title: `删除选中的 ${ids.length} 条消息？`, yes: '删除', no: '取消', danger: true }))) return
    await attempt(async () => {
      await agent().deleteAiPrivateChatMessages(friendshipId, ids)
      // The deletion stands even if the chat was left meanwhile; there is just nothing to redraw.
      if (!isOpen()) return
      setMode('reading')
      chat.refresh()
    }, '删除失败')
  }

  // In a chat with the user, the menu offers only the way out of the phone.
  const openMenu = () => {
    const changes: SheetAction[] = [
      { icon: 'pen', label: '代 TA 发一条', run: () => setMode('writing') },
      { icon: 'bin', label: '清理聊天记录', run: () => setMode('choosing') },
    ]
    chooseAction('更多操作', [
      ...(isUser ? [] : changes),
      { icon: 'mobile', label: '退出小手机', run: view.closePhone },
    ])
  }

  const feet = {
    reading: () =>
      html`<p class="small">${
        isUser
          ? '浏览模式：这段对话只能看，不能代替 TA 发消息'
          : '浏览模式：这段对话只能看。想替 TA 说一句，用右上角 ⋯ 菜单'
      }</p>`,
    writing: () => {
      const waits = sending.has(friendshipId)
      return html`
        <input class="input" placeholder="以TA的身份说…" aria-label="消息" maxlength=${MAX_WRITTEN_CHARS} autocomplete="off"
          enterkeyhint="send" ?readonly=${waits} @keydown=${(event: KeyboardEvent) => isEnter(event) && send()} />
        <button class="button slim" ?disabled=${waits} @click=${send}>${waits ? '发送中…' : '发送'}</button>
      `
    },
    choosing: () => html`
      <button class="button slim quiet" @click=${() => setMode('reading')}>取消</button>
      <p class="note" role="status">已选 ${chosen.size} 条</p>
      <button class="button slim danger" ?disabled=${!chosen.size} @click=${removeChosen}>删除</button>
    `,
  }

  const bannerHtml = () => html`
    <div class="ph-chat-banner">
      <p>正在以「${owner.name}」的身份给 TA 的好友发消息，对方看到的发言人是 TA</p>
      <button class="button slim plain" @click=${() => setMode('reading')}>退出</button>
    </div>
  `

  const draw = () => {
    // The place is shared with the friend list, so a chat that was left must not render into it.
    if (!isOpen()) return
    render(
      html`
        <div class="ph-chat" data-mode=${mode}>
          <header class="ph-chat-head">
            <button class="icon-button" aria-label="返回消息列表" @click=${goBack}>${icon('back')}</button>
            <div>
              <h2 class="cut">${friend.otherName || '私聊'}</h2>
              <p class="small cut">${owner.name} 的手机 · 浏览模式</p>
            </div>
            <button class="icon-button" aria-label="更多操作" @click=${openMenu}>${icon('more')}</button>
          </header>
          ${mode === 'writing' ? bannerHtml() : nothing}
          <div class="ph-chat-lines" role="log" @scroll=${showEarlier}>${linesHtml(lines.slice(-shown), thread)}</div>
          <footer class="ph-chat-foot">${feet[mode]()}</footer>
        </div>
      `,
      place,
    )
  }

  const chat = {
    friendshipId,
    refresh() {
      lines = agent().getAiPrivateChatMessages(ownerId, friendshipId)
      draw()
      scrollToEnd()
    },
  }

  // Going back steps out of writing or choosing first, and leaves the chat only from reading.
  const leaveTop = layOnTop(() => (mode === 'reading' ? goBack() : setMode('reading')))
  const leave = () => {
    leaveTop()
    stopListening()
    // The check keeps a late call from closing a chat that was opened after this one.
    if (isOpen()) openChat = undefined
  }
  const goBack = () => {
    leave()
    showList()
  }

  const stopListening = phone().events.on('vemo-private-line-added', (added) => {
    if (added.friendshipId !== friendshipId || !isOpen()) return
    // Measured before the redraw, because refresh scrolls to the end. With a height of 2000, a
    // view of 600 and scrollTop 1300, 100 pixels remain below, which counts as reading back.
    const { scrollTop, scrollHeight, clientHeight } = scroller()
    const isReadingBack = scrollHeight - clientHeight - scrollTop > NEAR_END
    // The new line must push none out at the top.
    if (isReadingBack) shown += 1
    chat.refresh()
    // Undoes the jump to the end made by refresh.
    if (isReadingBack) scroller().scrollTop = scrollTop
  })

  view.onLeave(leave)
  view.showPhoneView('chat')
  // Must come before the first refresh, since draw does nothing for a chat that is not the open
  // one.
  openChat = chat
  chat.refresh()
}
