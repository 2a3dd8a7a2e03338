import { html, nothing } from 'lit-html'
import type { VoiceMessage } from '#src/agent/types'
import { writeClass } from '#src/ui/elements'
import { icon } from '#src/ui/icons/icon'
import { playAlone } from '#src/ui/one-sound'
import { mediaSource } from '#src/ui/pictures/media-source'
import { renderMarkdownLite } from '#src/ui/text/markdown-lite'
import { foldButton } from './fold'

const durationText = (seconds = 0): string => (Math.round(seconds) > 0 ? `${Math.round(seconds)}″` : '···')

const cardOf = (event: Event): HTMLElement => (event.currentTarget as Element).closest<HTMLElement>('.voice-message')!

const playOrPause = (event: Event): void => {
  const audio = cardOf(event).querySelector('audio')!
  if (audio.paused) audio.play().catch(() => {})
  else audio.pause()
}

const showPlaying = (event: Event): void => {
  if (event.type === 'play') playAlone(event)
  writeClass(cardOf(event), 'playing', event.type === 'play')
}

const showDuration = (event: Event): void => {
  const { duration } = event.currentTarget as HTMLAudioElement
  if (!Number.isFinite(duration) || duration <= 0) return
  cardOf(event).querySelector('.voice-message-duration')!.textContent = durationText(Math.max(1, duration))
}

export const voiceMessageHtml = ({
  audioDataUrl = '',
  duration,
  transcript,
  chineseTranslation,
}: Partial<VoiceMessage>) => html`
  <div class="voice-message collapsed">
    <button class="voice-message-bar" aria-label="播放或暂停语音" @click=${playOrPause}>
      <span class="voice-message-play">${icon('play')}<i></i></span>
      <span class="voice-message-wave"><i></i><i></i><i></i><i></i><i></i><i></i><i></i></span>
      <span class="voice-message-duration figures">${durationText(duration)}</span>
    </button>
    ${foldButton({ button: 'voice-message-transcript-toggle', part: 'voice-message', labels: ['查看文字版', '收起文字版'] })}
    <div class="voice-message-transcript">
      ${renderMarkdownLite(transcript ?? '')}
      ${chineseTranslation ? html`<div class="voice-message-translation">${renderMarkdownLite(chineseTranslation)}</div>` : nothing}
    </div>
    <audio
      preload="metadata"
      src=${mediaSource(audioDataUrl)}
      @play=${showPlaying}
      @pause=${showPlaying}
      @ended=${showPlaying}
      @loadedmetadata=${showDuration}
    ></audio>
  </div>
`

/** What the role wrote beside its voice. */
export const voiceFollowupHtml = (text = '') =>
  text.trim()
    ? html`
        <div class="voice-message-copy">
          <div class="voice-message-copy-text bubble">${renderMarkdownLite(text)}</div>
          ${foldButton({ button: 'voice-message-copy-toggle', part: 'voice-message-copy', labels: ['展开文案', '收起文案'], open: true })}
        </div>
      `
    : nothing
