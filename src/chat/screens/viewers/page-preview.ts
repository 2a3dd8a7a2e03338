import { selectElement } from '#src/ui/elements'
import { addMarkup } from '#src/ui/late-screen'
import { showOverlay } from '#src/ui/overlays/overlays'
import markup from './page-preview.html?raw'
import './page-preview.css'

/** Runs a page that a role has written, in a frame that reaches nothing of the app. */
export const installPagePreview = () => {
  addMarkup(markup)
  const frame = selectElement<HTMLIFrameElement>('#html-preview iframe')!

  return {
    open(source: string) {
      frame.srcdoc = source
      showOverlay('html-preview', { hidden: () => frame.removeAttribute('srcdoc') })
    },
  }
}
