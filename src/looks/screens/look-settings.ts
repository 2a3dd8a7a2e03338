import { selectElement } from '../../ui/elements'

/** Runs whenever 外观 comes into sight: when it is unfolded, and when the settings open with it unfolded. */
export const onLookSettingsShown = (draw: () => unknown): void => {
  const fold = selectElement<HTMLDetailsElement>('#home-appearance')
  const drawIfOpen = () => {
    if (fold?.open) draw()
  }
  fold?.addEventListener('toggle', drawIfOpen)
  window.addEventListener('vemo-full-settings-opened', drawIfOpen)
}
