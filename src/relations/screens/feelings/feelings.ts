import { addMarkup } from '#src/ui/late-screen'
import { isOverlayShown, type OverlayOptions, onOverlaysChanged, showOverlay } from '#src/ui/overlays/overlays'
import { phone } from '#src/ui/phone'
import type { EmotionChange } from '../../types'
import { renderDesirePanel } from './desire-panel'
import { showEmotionCard } from './emotion-card'
import markup from './feelings.html?raw'
import { renderAiAffectionPanel, renderBlockedCharacters } from './role-scores'
import { renderUserAffectionList } from './user-scores'
import './feelings.css'

/** What the active role feels and thinks of others, and what the user thinks of the roles. */
export interface FeelingsPanels {
  openAiAffection(): void
  openBlockedCharacters(): void
  openUserAffection(): void
  openEmotionCard(changes?: EmotionChange[]): Promise<void>
  openDesirePanel(): void
}

const opener = (id: string, renderPanel: () => void, options?: OverlayOptions) => () => {
  renderPanel()
  showOverlay(id, options)
}

export const createFeelingsPanels = (): FeelingsPanels => {
  addMarkup(markup)
  phone().events.on('morvik-affection-changed', ({ kind }) => {
    if (kind === 'user' && isOverlayShown('ov-user-affection')) renderUserAffectionList()
    if (isOverlayShown('ov-ai-affection')) renderAiAffectionPanel()
  })
  // What had closed it may have been mended on a page above.
  onOverlaysChanged(() => isOverlayShown('ov-desire') && renderDesirePanel())
  return {
    openAiAffection: opener('ov-ai-affection', renderAiAffectionPanel, { ofRole: 'always' }),
    openBlockedCharacters: opener('ov-ai-blocked', renderBlockedCharacters, { ofRole: 'always' }),
    openUserAffection: opener('ov-user-affection', () => {
      renderUserAffectionList()
      // A score that was typed and never saved would pass for the stored one.
      for (const form of document.querySelectorAll<HTMLFormElement>('#user-affection-list form')) form.reset()
    }),
    openEmotionCard: showEmotionCard,
    openDesirePanel: opener('ov-desire', renderDesirePanel, { ofRole: 'always' }),
  }
}
