import { agent } from '#src/ui/agent'
import { selectElement, writeAttribute } from '#src/ui/elements'
import { phone } from '#src/ui/phone'
import { afterReady } from '#src/ui/ready'
import { continueFromChip } from '../actions/reply-versions'

export const setContinueChipVisible = (visible: boolean): void =>
  writeAttribute(selectElement('#continue-chip')!, 'hidden', visible ? null : '')

const syncContinueChip = (): void => setContinueChipVisible(agent().getSettings().continueChipEnabled)

export const startContinueChip = (): void => {
  for (const id of ['continue-chip-btn', 'missing-reply-retry'])
    selectElement(`#${id}`)!.addEventListener('click', continueFromChip)
  phone().events.on('morvik-profile-changed', syncContinueChip)
  afterReady(syncContinueChip)
}
