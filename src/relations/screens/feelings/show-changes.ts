import { agent } from '#src/ui/agent'
import { isOverlayShown } from '#src/ui/overlays/overlays'
import { pages } from '#src/ui/pages'
import { phone } from '#src/ui/phone'

/** When something has moved the role one is with, its card shows itself once. */
export const startEmotionChanges = (): void =>
  void phone().events.on('morvik-emotion-changed', ({ profileId, changes }) => {
    const isHere = profileId === agent().getSettings().activeProfileId
    if (isHere && changes.length && !isOverlayShown('ov-emotion')) void pages.openEmotionCard(changes)
  })
