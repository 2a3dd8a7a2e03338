import { agent } from '#src/ui/agent'
import { attempt } from '#src/ui/attempt'
import { selectElement } from '#src/ui/elements'
import { addMarkup } from '#src/ui/late-screen'
import { hideOverlay, showOverlay } from '#src/ui/overlays/overlays'
import { showToast } from '#src/ui/overlays/toast'
import { frequencyIn } from '../switches/switch-rules'
import { showAndroidProactiveStatus } from './android-proactive-status'
import markup from './proactive-frequency.html?raw'

const OVERLAY = 'ov-proactive-settings'

/** How often roles write first and post moments. */
export const createProactiveFrequency = (): (() => void) => {
  addMarkup(markup)
  const shortest = selectElement<HTMLInputElement>('#proactive-min-hours')!
  const longest = selectElement<HTMLInputElement>('#proactive-max-hours')!
  const moments = selectElement<HTMLSelectElement>('#proactive-moments-mode')!

  const save = async () => {
    await agent().saveSettings({
      proactive: { ...frequencyIn(shortest.value, longest.value), momentsMode: moments.value || 'daily' },
      // The next return to the app draws a time that suits the new hours.
      character: { nextProactiveAt: 0 },
    })
    hideOverlay(OVERLAY)
    showToast('主动频率已保存')
  }
  selectElement('#proactive-save')!.addEventListener('click', () => attempt(save, '保存失败'))

  return () => {
    const { messageMinHours, messageMaxHours, momentsMode } = agent().getSettings().proactive
    shortest.value = String(messageMinHours || 4)
    longest.value = String(messageMaxHours || 8)
    moments.value = momentsMode || 'daily'
    void showAndroidProactiveStatus(selectElement('#proactive-android')!)
    showOverlay(OVERLAY)
  }
}
