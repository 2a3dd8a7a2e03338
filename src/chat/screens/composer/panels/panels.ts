import { layOnTop } from '#src/ui/back'
import { selectElement, writeAttribute } from '#src/ui/elements'

type Panel = 'plus-panel' | 'emoji-panel'

let open: { panel: Panel; leaveTop(): void } | undefined

export const isPanelOpen = (panel: Panel): boolean => open?.panel === panel

export const closePanel = (): void => {
  if (!open) return
  writeAttribute(selectElement(`#${open.panel}`)!, 'hidden', '')
  open.leaveTop()
  open = undefined
}

/** The composer shows one panel at a time; a step back closes it before it leaves the chat. */
export const openPanel = (panel: Panel): void => {
  closePanel()
  writeAttribute(selectElement(`#${panel}`)!, 'hidden', null)
  open = { panel, leaveTop: layOnTop(closePanel) }
}
