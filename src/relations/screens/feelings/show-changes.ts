import { agent } from '#src/ui/agent'
import { isOverlayShown } from '#src/ui/overlays/overlays'
import { pages } from '#src/ui/pages'
import { phone } from '#src/ui/phone'
import { userIsOnThePhone } from '#src/ui/talk-state'
import { isWriting } from '#src/ui/web-view/app-height'

/** When something has moved the role one is with, its card shows itself once; but not over a call, nor while one writes. */
export const startEmotionChanges = (): void =>
  void phone().events.on('morvik-emotion-changed', ({ profileId, changes }) => {
    const isHere = profileId === agent().getSettings().activeProfileId
    if (userIsOnThePhone() || isWriting()) return
    if (isHere && changes.length && !isOverlayShown('ov-emotion')) void pages.openEmotionCard(changes)
  })
