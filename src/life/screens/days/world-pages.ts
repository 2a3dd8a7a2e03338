import { addMarkup } from '#src/ui/late-screen'
import { createArchivePage } from './archive-page'
import { createSettingsPage } from './settings-page'
import markup from './world-pages.html?raw'
import './world-pages.css'

/** Two pages that lead to one another: how a role lives, and its days. */
export const createWorldPages = () => {
  addMarkup(markup)
  const archive = createArchivePage()
  const settings = createSettingsPage(archive.turnToToday)
  return {
    openSettings: settings.open,
    openArchive: archive.open,
    draw() {
      settings.draw()
      archive.draw()
    },
  }
}
