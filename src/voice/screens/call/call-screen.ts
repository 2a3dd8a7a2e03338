import { html, nothing, render } from 'lit-html'
import { agent, findRole } from '#src/ui/agent'
import { attempt } from '#src/ui/attempt'
import { selectElement, writeAttribute, writeClass } from '#src/ui/elements'
import { icon } from '#src/ui/icons/icon'
import type { IconName } from '#src/ui/icons/names'
import { lateScreen } from '#src/ui/late-screen'
import { hideOverlay, isOverlayShown, showOverlay } from '#src/ui/overlays/overlays'
import { pages } from '#src/ui/pages'
import { phone } from '#src/ui/phone'
import { homeAvatarHtml } from '#src/ui/pictures/avatar'
import { gameInCall } from '#src/ui/talk-state'
import { isAndroid, isIos, isNativeApp } from '#src/ui/web-view/platform'
import { callClockText, inviteText, isActive, subtitleText } from '../../call/call-rules'
import type { VoiceCall } from '../../call/talk-rules'
import { applyCallBackground } from '../call-background/painter'
import { makeDraggable } from './call-bubble'
import { holdButtonHtml, scrollToEnd, speakerName, type Talk } from './parts'
import './call.css'

const SCREEN = 'ov-call'
const WAVE = [8, 14, 26, 18, 44, 70, 48, 86, 100, 62, 80, 42, 56, 24, 30, 14, 8]

const editor = lateScreen(() => import('../call-background/editor').then((m) => m.createCallBgEditor()))
const openCallBgEditor = async () => (await editor())()

const MENU: { id: string; sign: string; icon: IconName; label: string; open(): unknown }[] = [
  { id: 'call-menu-gomoku', sign: '⚫', icon: 'board', label: '下五子棋', open: () => pages.openGomoku(true) },
  { id: 'call-menu-imprint', sign: '◎', icon: 'print', label: '关系印记', open: () => pages.openImprint(true) },
  { id: 'call-menu-bg', sign: '🖼', icon: 'image', label: '通话背景', open: openCallBgEditor },
]

/** How the user has arranged one call. */
const newView = (call: VoiceCall | null) => {
  const { name = '', avatar = '' } = findRole(call?.characterId)?.character ?? {}
  return {
    call,
    name: name.trim(),
    avatar,
    isOver: false,
    pipped: false,
    menuOpen: false,
    subtitlesOn: true,
    subtitlesExpanded: false,
    lastSubtitleText: '',
    linesInChat: 0,
  }
}

interface RoundButton {
  look?: string
  pressed?: boolean
  disabled?: boolean
}

const roundButtonHtml = (id: string, sign: IconName, label: string, act: () => void, how: RoundButton = {}) => html`
  <button class="call-button ${how.look ?? ''}" id=${id} aria-pressed=${how.pressed ?? nothing} ?disabled=${how.disabled} @click=${() => act()}>
    ${icon(sign)}<span>${label}</span>
  </button>
`

export const createCallScreen = (talk: Talk) => {
  const screen = selectElement(`#${SCREEN}`)!
  const bubble = selectElement('#call-pip')!
  const { state } = talk
  let view = newView(null)

  const change = (part: Partial<typeof view>): void => {
    Object.assign(view, part)
    draw()
  }
  const closeCallMenu = () => change({ menuOpen: false })
  const collapseCallToPip = () => change({ pipped: isActive(state.activeCall), menuOpen: false })
  const restoreCallFromPip = () => change({ pipped: false })
  const toggleMute = () => talk.setCallMuted(!state.callMuted)

  const faceHtml = () => homeAvatarHtml(view.avatar, view.name || '?')
  const clockText = ({ answeredAt }: VoiceCall) => callClockText(answeredAt ? phone().clock.now() - answeredAt : 0)

  const menuHtml = () => {
    const choose = (open: () => unknown) => {
      closeCallMenu()
      void attempt(open, '暂时打不开')
    }
    return html`
      <div class=${view.menuOpen ? 'open' : ''} id="call-sheet-backdrop" @click=${closeCallMenu}></div>
      <div class="${isIos() ? 'centred' : ''} ${view.menuOpen ? 'open' : ''}" id="call-more-menu" role="menu">
        <header ?hidden=${!isIos()}>
          <p class="title">通话工具</p>
          <button class="icon-button" aria-label="关闭" @click=${closeCallMenu}>${icon('close')}</button>
        </header>
        ${MENU.map(
          (item) => html`
            <button id=${item.id} role="menuitem" @click=${() => choose(item.open)}>
              <span class="sign">${item.sign} </span>${icon(item.icon)}<span>${item.label}</span>${isIos() ? icon('next') : nothing}
            </button>
          `,
        )}
      </div>
    `
  }

  /** Why the last answer has not come, until the user speaks again: a role that is only silent seems to listen. */
  const failureText = (): string => state.lines.at(-1)?.text.match(/^⚠ .*/s)?.[0] ?? ''

  const subtitleHtml = () => html`<p
    class=${isAndroid() && !view.subtitlesExpanded ? 'clamped' : ''}
    id="call-subtitle"
    @click=${() => change({ subtitlesExpanded: !view.subtitlesExpanded })}
  >${failureText() || [html`<b>${speakerName()}</b>`, view.lastSubtitleText || '（TA 还没开口）']}</p>`

  const controlsHtml = (isConnecting: boolean) => {
    const { callMuted, speakerOn } = state
    const subtitlesOn = view.subtitlesOn && !isConnecting
    const lit = (isOn: boolean) => (isOn ? 'on' : '')
    const micLabel = isIos() && callMuted ? '已静音' : '静音'
    const subtitleLabel = isIos() ? (subtitlesOn ? '字幕开' : '字幕关') : '字幕'
    const speaker = { look: lit(!speakerOn), pressed: speakerOn, disabled: isConnecting }
    const subtitles = { look: lit(subtitlesOn), pressed: subtitlesOn, disabled: isConnecting }
    return html`
      <div class="call-row" id="call-controls">
        ${roundButtonHtml('call-mic', callMuted ? 'micoff' : 'mic', micLabel, toggleMute, { look: lit(callMuted), pressed: callMuted })}
        ${isAndroid() ? roundButtonHtml('call-speaker', 'speaker', '扬声器', talk.toggleSpeaker, speaker) : nothing}
        ${roundButtonHtml('call-subtitle-btn', 'captions', subtitleLabel, () => change({ subtitlesOn: !subtitlesOn }), subtitles)}
        ${roundButtonHtml('call-end', 'hangup', '挂断', talk.hangUpCall, { look: 'ends' })}
      </div>
    `
  }

  const talkingHtml = (call: VoiceCall) => {
    const { text, voice } = talk.voiceState()
    const isConnecting = call.state === 'connecting'
    return html`
      <div class="call-voice ${voice ?? ''}">
        <div class=${voice && isNativeApp() ? '' : 'away'} id="call-wave" aria-hidden="true">${WAVE.map((high) => html`<i style="--high: ${high}"></i>`)}</div>
        <p class="call-line" id="call-voice-state" role="status">${text}</p>
        ${isAndroid() ? holdButtonHtml(talk, 'call-hold', talk.offersHold()) : nothing}
      </div>
      <div class="call-words">
        <p id="call-heard" ?hidden=${!state.heard}><b>你</b><span>${state.heard}</span></p>
        ${(view.subtitlesOn || failureText()) && !isConnecting ? subtitleHtml() : nothing}
      </div>
      ${controlsHtml(isConnecting)} ${isNativeApp() ? menuHtml() : nothing}
    `
  }

  const screenHtml = (call: VoiceCall, isRunning: boolean) => html`
    <header class="call-top" ?hidden=${!isRunning}>
      <button class="icon-button" id="call-collapse" aria-label="收起" @click=${collapseCallToPip}>${icon('shrink')}</button>
      <button class="icon-button" id="call-more" aria-label="更多" aria-expanded=${view.menuOpen} ?hidden=${!isNativeApp()} @click=${() => change({ menuOpen: !view.menuOpen })}>${icon('more')}</button>
    </header>
    <div id="call-identity">
      <div class="call-face" id="call-avatar"><i></i><i></i><i></i>${faceHtml()}</div>
      <h1 class="say cut" id="call-name">${view.name || 'TA'}</h1>
      <time id="call-timer" ?hidden=${!isRunning || !call.answeredAt}>${clockText(call)}</time>
      <p class="call-line" id="call-invite" role="status">${inviteText(call, phone().platform)}</p>
    </div>
    ${isRunning ? talkingHtml(call) : nothing}
    <div class="call-row" id="call-actions" ?hidden=${call.state !== 'incoming'}>
      ${roundButtonHtml('call-decline', 'hangup', '拒绝', talk.declineCall, { look: 'ends' })}
      ${roundButtonHtml('call-accept', 'phone', '接听', talk.answerCall, { look: 'answers' })}
    </div>
  `

  const bubbleHtml = (call: VoiceCall) => html`
    <button class="pip-who" aria-label="回到通话">
      <span id="pip-avatar">${faceHtml()}</span>
      <span><b class="cut" id="pip-name">${view.name || '通话中'}</b><time id="pip-timer">${clockText(call)}</time></span>
    </button>
    <button class=${state.callMuted ? 'on' : ''} id="pip-mic" aria-label="静音" aria-pressed=${state.callMuted} @click=${toggleMute}>${icon(state.callMuted ? 'micoff' : 'mic')}</button>
    <button id="pip-end" aria-label="挂断" @click=${talk.hangUpCall}>${icon('hangup')}</button>
  `

  /** The way back never ends a call, nor declines one. */
  const back = (): boolean => {
    if (view.menuOpen) closeCallMenu()
    else collapseCallToPip()
    return true
  }

  /** When the app takes the screen for something else, the call goes on in its bubble. */
  const hidden = () => void Promise.resolve().then(() => isOverlayShown(SCREEN) || collapseCallToPip())

  /** A call that comes or ends does so on top of everything, and a game beside it is on its own from then on. */
  const followCall = (call: VoiceCall): void => {
    const isNew = call !== view.call
    if (!isNew && (view.isOver || call.state !== 'ended')) return
    if (isNew) {
      view = newView(call)
      applyCallBackground(call.characterId || agent().getSettings().activeProfileId)
    }
    Object.assign(view, { isOver: call.state === 'ended', pipped: false, menuOpen: false })
    hideOverlay(SCREEN)
    if (!state.liveMode) gameInCall()?.talkEnded()
  }

  /** The chat under the bubble keeps up with the call. */
  const refreshChat = (): void => {
    if (state.voiceBusy || view.linesInChat === state.lines.length) return
    view.linesInChat = state.lines.length
    pages.reloadOpenConversation()
  }

  const draw = (): void => {
    const call = state.activeCall
    if (call) followCall(call)
    // The role's last words stay until its next ones begin.
    view.lastSubtitleText = subtitleText(state.lastReplyTail) || view.lastSubtitleText
    const isRunning = isActive(state.activeCall)
    const isShown = call !== null && !view.pipped
    writeAttribute(screen, 'data-state', call?.state ?? 'off')
    writeAttribute(screen, 'aria-hidden', String(!isShown))
    writeClass(screen, 'pipped', view.pipped)
    writeClass(screen, 'call-under-game', isRunning && gameInCall() !== undefined)
    writeClass(document.body, 'call-sheet-open', isIos() && view.menuOpen)
    writeClass(document.body, 'call-shrunk', view.pipped)
    writeAttribute(bubble, 'hidden', view.pipped ? null : '')
    if (call) render(view.pipped ? bubbleHtml(call) : screenHtml(call, isRunning), view.pipped ? bubble : screen)
    if (view.pipped) refreshChat()
    if (isShown) showOverlay(SCREEN, { back, hidden, isCall: true })
    else hideOverlay(SCREEN)
    scrollToEnd(selectElement('#call-heard span'))
    scrollToEnd(selectElement('#call-subtitle:not(.clamped)'))
  }

  makeDraggable(bubble, restoreCallFromPip)
  return { draw, restoreCallFromPip }
}
