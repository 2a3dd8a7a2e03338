import { selectElement } from '#src/ui/elements'

export const lookSettingsAreShown = (): boolean => selectElement('.home-panel.open #home-appearance[open]') !== null

const drawers: (() => unknown)[] = []

export const drawLookSettings = (): void => {
  if (lookSettingsAreShown()) for (const draw of drawers) draw()
}

/** Runs whenever 外观 comes into sight, and when the theme changes while it is. */
export const onLookSettingsShown = (draw: () => unknown): void => void drawers.push(draw)
