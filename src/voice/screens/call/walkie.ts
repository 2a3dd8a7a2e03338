import { html, render } from 'lit-html'
import { agent } from '#src/ui/agent'
import { selectElement } from '#src/ui/elements'
import { icon } from '#src/ui/icons/icon'
import { dialogs } from '#src/ui/overlays/dialog'
import { hideOverlay, isOverlayShown, showOverlay } from '#src/ui/overlays/overlays'
import { pages } from '#src/ui/pages'
import { homeAvatarHtml } from '#src/ui/pictures/avatar'
import { gameInCall, isCallActive } from '#src/ui/talk-state'
import { sharedAudioContext } from '../speech/audio-context'
import { speechInput } from '../speech/page-speech'
import { speechSettings } from '../speech/speech-settings'
import { holdButtonHtml, linesHtml, scrollToEnd, speakerName, type Talk } from './parts'
import './walkie.css'

const PAGE = 'ov-walkie'

/** Talking without a call: with the button held, or hands-free. */
export const createWalkie = (talk: Talk) => {
  const page = selectElement(`#${PAGE}`)!
  const { state } = talk
  let roleId = ''

  const pageHtml = () => html`
    <header class="bar">
      <div class="text"><h1 class="cut" id="w-title"><span id="agent-name-walkie">${speakerName()}</span> · 语音</h1></div>
      <button class="button slim quiet" id="w-exit" data-close>退出对讲</button>
    </header>
    <div class="talk-log" id="w-log" role="log">
      ${state.lines.length ? linesHtml(state.lines) : homeAvatarHtml(agent().getSettings().character.avatar, speakerName(), true)}
    </div>
    <p class="note" id="w-status" role="status">${state.status}</p>
    ${holdButtonHtml(talk, 'w-hold')}
    <button class="button ${state.liveMode ? 'on' : 'quiet'}" id="w-live" aria-pressed=${state.liveMode} @click=${() => talk.setLiveMode(!state.liveMode)}>
      ${icon('waves')}${state.liveMode ? '流式通话中' : '开启流式通话'}
    </button>
    <div>
      <button class="button slim plain" id="w-imprint" @click=${() => pages.openImprint(true)}><span class="sign">◎ </span>${icon('print')}玩关系印记</button>
      <button class="button slim plain" id="w-gomoku" @click=${() => pages.openGomoku(true)}><span class="sign">⚫ </span>${icon('board')}下五子棋</button>
    </div>
  `

  const draw = (): void => {
    if (!isOverlayShown(PAGE)) return
    if (roleId !== agent().getSettings().activeProfileId) return void hideOverlay(PAGE)
    render(pageHtml(), page)
    scrollToEnd(selectElement('#w-log'))
  }

  /** A call that runs beside it goes on. */
  const hidden = (): void => {
    if (isCallActive()) return
    talk.stopTalking()
    gameInCall()?.talkEnded()
  }

  return {
    draw,
    /** False where the device cannot listen. */
    openWalkie(live = false): boolean {
      if (!speechInput().voiceInputAvailable) {
        void dialogs.alert('这台设备暂时没有可用的语音识别服务')
        return false
      }
      if (speechSettings.ttsSource === 'elevenlabs') sharedAudioContext()
      roleId = agent().getSettings().activeProfileId
      showOverlay(PAGE, { hidden })
      if (!state.liveMode) talk.setVoiceStatus('可以按住说话，也可以开启流式通话')
      if (live && !state.liveMode) talk.setLiveMode(true)
      draw()
      return true
    },
  }
}
