import { agent } from '#src/ui/agent'
import { selectElement, writeAttribute } from '#src/ui/elements'
import { phone } from '#src/ui/phone'
import { afterReady } from '#src/ui/ready'
import { continueFromChip } from '../actions/reply-versions'
import { goOnTyping } from './input'

export const setContinueChipVisible = (visible: boolean): void =>
  writeAttribute(selectElement('#continue-chip')!, 'hidden', visible ? null : '')

const syncContinueChip = (): void => setContinueChipVisible(agent().getSettings().continueChipEnabled)

export const startContinueChip = (): void => {
  selectElement('#continue-chip-btn')!.addEventListener('click', continueFromChip)
  selectElement('#missing-reply-retry')!.addEventListener('click', () => {
    void continueFromChip()
    goOnTyping()
  })
  phone().events.on('morvik-profile-changed', syncContinueChip)
  afterReady(syncContinueChip)
}
