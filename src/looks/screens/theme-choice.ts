import { html, render } from 'lit-html'
import { selectElement } from '../../ui/elements'
import { phone } from '../../ui/phone'
import { CHAT_THEMES, type ChatThemeId, isOffered, pageThemeOf } from '../theme-rules'

/** Every theme as a small page that wears it. */
export const drawThemeChoice = (worn: string, choose: (id: ChatThemeId) => void): void => {
  const place = selectElement('#home-theme-choice')
  if (!place) return
  const ids = (Object.keys(CHAT_THEMES) as ChatThemeId[]).filter((id) => isOffered(id, phone().platform))
  const chips = ids.map(
    (id) => html`
      <button
        class="home-theme-chip ${id === worn ? 'on' : ''}"
        data-home-theme=${id}
        aria-pressed=${id === worn}
        @click=${() => choose(id)}
      >
        <span class="theme-sample" data-theme=${pageThemeOf(id)} data-chat-theme=${id} aria-hidden="true"><i></i><i></i></span>
        ${CHAT_THEMES[id].label}
      </button>`,
  )
  render(chips, place)
}
