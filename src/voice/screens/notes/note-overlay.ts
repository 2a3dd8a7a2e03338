import { html, render } from 'lit-html'
import { selectElement, writeAttribute, writeClass } from '#src/ui/elements'
import { formatPlayTime } from '../../music/song-card-rules'
import { type NoteView, VOICE_NOTE_LIMITS } from './note-recorder'
import './voice-note.css'

const BARS = 28
const COUNT_DOWN_FROM = 10

const waveHtml = Array.from({ length: BARS }, (_, at) => html`<i style="--at: ${(at / BARS).toFixed(3)}"></i>`)

const textsOf = ({ state, seconds }: NoteView) => {
  if (state === 'listening') return { time: '正在听…', hint: 'TA 马上就能听到', label: '正在听你的语音' }
  if (state === 'cancel') return { time: '松开取消', hint: '手指移回来继续录', label: '松开取消' }
  const left = VOICE_NOTE_LIMITS.longestSeconds - seconds
  return {
    time: formatPlayTime(seconds),
    hint: left <= COUNT_DOWN_FROM ? `还能录 ${left} 秒` : '‹ 上滑取消',
    label: '正在录音，松开发送，上滑取消',
  }
}

/** Stands in the place of the text box while a note is recorded or listened to. */
export const createNoteOverlay = (button: HTMLElement): ((view: NoteView | null) => void) => {
  const overlay = document.createElement('div')
  overlay.setAttribute('role', 'status')
  overlay.setAttribute('aria-live', 'polite')

  return (view) => {
    const isHeld = view !== null && view.state !== 'listening'
    if (isHeld && !button.classList.contains('vn-holding')) navigator.vibrate?.(10)
    writeClass(document.body, 'vn-recording', isHeld)
    writeClass(button, 'vn-holding', isHeld)
    writeClass(button, 'vn-cancel', view?.state === 'cancel')
    if (!view) return overlay.remove()

    const { time, hint, label } = textsOf(view)
    writeAttribute(overlay, 'class', `voice-note-overlay ${view.state} in-composer`)
    writeAttribute(overlay, 'aria-label', label)
    render(
      html`<i class="vn-dot"></i><b class="vn-time figures">${time}</b><span class="vn-wave" aria-hidden="true">${waveHtml}</span><span class="vn-hint">${hint}</span>`,
      overlay,
    )
    if (overlay.isConnected) return
    getSelection()?.removeAllRanges()
    selectElement('#input')!.before(overlay)
  }
}
