import { selectElement } from '../../../ui/elements'
import { showOverlay } from '../../../ui/overlays'

/** Runs a page that a role has written, in a frame that reaches nothing of the app. */
export const installPagePreview = () => {
  const frame = selectElement<HTMLIFrameElement>('#html-preview iframe')!
  selectElement('#html-preview [data-close]')!.addEventListener('click', () => frame.removeAttribute('srcdoc'))

  return {
    open(source: string) {
      frame.srcdoc = source
      showOverlay('html-preview')
    },
  }
}
