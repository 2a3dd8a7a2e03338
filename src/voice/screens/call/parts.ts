import { html } from 'lit-html'
import { agent } from '#src/ui/agent'
import { icon } from '#src/ui/icons/icon'
import type { TalkLine } from '../../call/talk-rules'

export type Talk = Awaited<ReturnType<typeof window.MorvikAgent.createTalk>>

/** Whoever is shown, it is the active role that speaks. */
export const speakerName = (): string => agent().getSettings().character.name.trim() || 'TA'

export const linesHtml = (lines: TalkLine[]) => lines.map(({ kind, text }) => html`<p class="wl ${kind}">${text}</p>`)

export const scrollToEnd = (log: Element | null): void => {
  if (log) log.scrollTop = log.scrollHeight
}

export const holdButtonHtml = (talk: Talk, id: string, offered = true) => {
  const press = (event: Event) => {
    event.preventDefault()
    talk.holdToTalkStart()
  }
  const release = (event: Event) => {
    if (event.cancelable) event.preventDefault()
    talk.holdToTalkEnd()
  }
  const withSpace = (act: typeof press) => (event: KeyboardEvent) => event.key === ' ' && !event.repeat && act(event)
  return html`<button
    class="hold-to-talk ${talk.isRecording() ? 'rec' : ''} ${offered ? '' : 'away'}"
    id=${id}
    @touchstart=${{ handleEvent: press, passive: false }}
    @mousedown=${press}
    @keydown=${withSpace(press)}
    @touchend=${release}
    @touchcancel=${release}
    @mouseup=${release}
    @mouseleave=${release}
    @keyup=${withSpace(release)}
    @blur=${release}
  >${icon('mic')}<span>按住说话</span></button>`
}
