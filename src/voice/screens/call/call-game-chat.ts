import { html, render } from 'lit-html'
import { isEnter } from '#src/ui/controls/keys'
import { nextFrame, selectElement } from '#src/ui/elements'
import { hideOverlay, isOverlayShown, showOverlay } from '#src/ui/overlays/overlays'
import { gameInCall } from '#src/ui/talk-state'
import { isAndroid } from '#src/ui/web-view/platform'
import { linesHtml, scrollToEnd, type Talk } from './parts'

const SHEET = 'call-game-chat'

/** Over a game on Android: the lines of the talk, and a field for typing instead of speaking. */
export const createCallGameChat = (talk: Talk) => {
  const sheet = selectElement(`#${SHEET}`)!
  const input = () => selectElement<HTMLTextAreaElement>('#call-game-chat-input')!
  const { state } = talk
  let status = ''
  let isSending = false

  const tell = (text: string): void => {
    status = text
    draw()
  }

  const sendCallGameChat = async (event: Event): Promise<void> => {
    event.preventDefault()
    const text = input().value.trim()
    if (!text || !gameInCall()) return
    const sent = talk.sendTyped(text)
    if (!sent) return tell('TA 还在回应，等他说完再发送')
    input().value = ''
    isSending = true
    tell('正在发送到这段通话…')
    await sent
    isSending = false
    tell('已进入同一段对话，语音聆听仍暂停')
    if (isOverlayShown(SHEET)) input().focus()
  }

  const emptyHtml = html`<p class="note">这里会同步本次通话里的文字。<br />你也可以直接打字和 TA 继续聊。</p>`

  const sheetHtml = () => html`
    <button id="call-game-chat-scrim" aria-label="关闭通话聊天室" tabindex="-1" data-close></button>
    <div class="panel">
      <header>
        <div class="text">
          <p class="title">通话聊天室</p>
          <p class="small" id="call-game-chat-status" role="status">${status}</p>
        </div>
        <button class="button slim quiet" id="call-game-chat-close" data-close>完成</button>
      </header>
      <div class="talk-log" id="call-game-chat-log" role="log">${state.lines.length ? linesHtml(state.lines) : emptyHtml}</div>
      <form @submit=${sendCallGameChat}>
        <textarea
          class="input"
          id="call-game-chat-input"
          rows="1"
          maxlength="2000"
          placeholder="在通话里打字……"
          aria-label="输入聊天内容"
          @keydown=${(event: KeyboardEvent) => isEnter(event) && sendCallGameChat(event)}
        ></textarea>
        <button class="button" id="call-game-chat-send" ?disabled=${isSending}>发送</button>
      </form>
    </div>
  `

  const draw = (): void => {
    if (!isOverlayShown(SHEET)) return
    if (!state.typingPaused || !gameInCall()) return void hideOverlay(SHEET)
    render(sheetHtml(), sheet)
    scrollToEnd(selectElement('#call-game-chat-log'))
  }

  const closeCallGameChat = (): void => {
    input().blur()
    talk.setTypingPaused(false)
  }

  return {
    draw,
    openCallGameChat(): void {
      if (!isAndroid() || !gameInCall()) return
      talk.setTypingPaused(true)
      render(sheetHtml(), sheet)
      showOverlay(SHEET, { hidden: closeCallGameChat })
      tell('打字时语音聆听会暂停，关闭后自动继续')
      void nextFrame().then(() => input().focus({ preventScroll: true }))
    },
  }
}
