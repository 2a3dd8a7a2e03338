import { agent } from '#src/ui/agent'
import { isOverlayShown } from '#src/ui/overlays/overlays'
import { pages } from '#src/ui/pages'
import { userIsOnThePhone } from '#src/ui/talk-state'
import type { EmotionChange } from '../../types'

interface Changed {
  profileId: string
  changes: EmotionChange[]
}

/** When something has moved the role one is with, its card shows itself once; but not over a call. */
export const startEmotionChanges = (): void =>
  window.addEventListener('morvik-emotion-changed', ({ detail }: CustomEventInit<Changed>) => {
    const isHere = detail?.profileId === agent().getSettings().activeProfileId
    if (userIsOnThePhone()) return
    if (isHere && detail.changes.length && !isOverlayShown('ov-emotion')) void pages.openEmotionCard(detail.changes)
  })
