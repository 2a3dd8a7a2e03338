import { addMarkup } from '#src/ui/late-screen'
import { hideOverlay, isOverlayShown, showOverlay } from '#src/ui/overlays/overlays'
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

/** They show the role that was active when they were opened. */
const OF_ONE_ROLE = ['ov-affection-log', 'ov-ai-affection', 'ov-ai-blocked', 'ov-emotion', 'ov-desire']

const opener = (id: string, renderPanel: () => void) => () => {
  renderPanel()
  showOverlay(id)
}

export const createFeelingsPanels = (): FeelingsPanels => {
  addMarkup(markup)
  phone().events.on('morvik-affection-changed', ({ kind }) => {
    if (kind === 'user' && isOverlayShown('ov-user-affection')) renderUserAffectionList()
    if (isOverlayShown('ov-ai-affection')) renderAiAffectionPanel()
  })
  phone().events.on('morvik-profile-changed', () => OF_ONE_ROLE.forEach(hideOverlay))
  return {
    openAiAffection: opener('ov-ai-affection', renderAiAffectionPanel),
    openBlockedCharacters: opener('ov-ai-blocked', renderBlockedCharacters),
    openUserAffection: opener('ov-user-affection', () => {
      renderUserAffectionList()
      // A score that was typed and never saved would pass for the stored one.
      for (const form of document.querySelectorAll<HTMLFormElement>('#user-affection-list form')) form.reset()
    }),
    openEmotionCard: showEmotionCard,
    openDesirePanel: opener('ov-desire', renderDesirePanel),
  }
}
