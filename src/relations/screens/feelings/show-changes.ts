import { agent } from '../../../ui/agent'
import { isOverlayShown } from '../../../ui/overlays/overlays'
import { pages } from '../../../ui/pages'
import type { EmotionChange } from '../../types'

interface Changed {
  profileId: string
  changes: EmotionChange[]
}

/** When something has moved the role one is with, its card shows itself once. */
export const startEmotionChanges = (): void =>
  window.addEventListener('morvik-emotion-changed', ({ detail }: CustomEventInit<Changed>) => {
    const isHere = detail?.profileId === agent().getSettings().activeProfileId
    if (isHere && detail.changes.length && !isOverlayShown('ov-emotion')) void pages.openEmotionCard(detail.changes)
  })
