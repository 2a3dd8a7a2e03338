import { selectElement, writeAttribute } from '../../../ui/elements'
import { pickDocument, pickImage } from './attach-file'
import { setEmbodiedCollapsed } from './embodied-panel'
import { hideEmojiPanel, openEmojiPanel } from './stickers'
import { openTransferSheet } from './transfer-sheet'

const ACTIONS: Record<string, () => void> = {
  'plus-emoji': openEmojiPanel,
  'plus-image': pickImage,
  'plus-file': pickDocument,
  'plus-transfer': openTransferSheet,
  'plus-embodied': () => setEmbodiedCollapsed(false),
}

/** What can go into a message beside words. */
export const startPlusPanel = (): void => {
  const panel = selectElement('#plus-panel')!
  selectElement('#btn-attach')!.addEventListener('click', () => {
    hideEmojiPanel()
    writeAttribute(panel, 'hidden', panel.hidden ? null : '')
  })
  for (const [id, run] of Object.entries(ACTIONS)) {
    selectElement(`#${id}`)!.addEventListener('click', () => {
      writeAttribute(panel, 'hidden', '')
      run()
    })
  }
}
