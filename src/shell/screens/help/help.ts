import { addMarkup } from '#src/ui/late-screen'
import { showOverlay } from '#src/ui/overlays/overlays'
import { closeHomePanels } from '../navigation/navigation'
import aboutMarkup from './about.html?raw'
import guideMarkup from './guide.html?raw'
import './help.css'

/** What the app says about itself. */
export const createHelp = () => {
  addMarkup(aboutMarkup + guideMarkup)
  return {
    openAbout: () => showOverlay('ov-about-vemo'),
    openGuide() {
      closeHomePanels()
      showOverlay('ov-guide')
    },
  }
}
