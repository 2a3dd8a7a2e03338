import { attempt } from '#src/ui/attempt'
import { selectElement } from '#src/ui/elements'
import { pages } from '#src/ui/pages'
import { isIos, isNativeApp } from '#src/ui/web-view/platform'
import { pickDocument, pickImage } from '../attach-file'
import { setEmbodiedCollapsed } from './embodied-panel'
import { closePanel, isPanelOpen, openPanel } from './panels'
import { openEmojiPanel } from './stickers'
import { openTransferSheet } from './transfer-sheet'

const ACTIONS: Record<string, () => void> = {
  'plus-emoji': openEmojiPanel,
  'plus-image': pickImage,
  'plus-file': pickDocument,
  'plus-transfer': openTransferSheet,
  'plus-listen': () => pages.openListenTogether(),
  'plus-share-song': () => pages.shareNewSong(),
  'plus-embodied': () => setEmbodiedCollapsed(false),
  'plus-library': () => attempt(pages.openImageLibrary, '暂时打不开'),
}

/** What can go into a message beside words. */
export const startPlusPanel = (): void => {
  selectElement('#btn-attach')!.addEventListener('click', () => {
    if (isPanelOpen('plus-panel')) closePanel()
    else openPanel('plus-panel')
  })
  for (const [id, run] of Object.entries(ACTIONS)) {
    selectElement(`#${id}`)!.addEventListener('click', () => {
      closePanel()
      run()
    })
  }
  if (!isNativeApp()) selectElement('#plus-library')!.remove()
  if (!isIos()) for (const button of document.querySelectorAll('#plus-panel [data-ios-only]')) button.remove()
}
