import { attempt } from '../../../ui/attempt'
import { selectElement } from '../../../ui/elements'
import { showOverlay } from '../../../ui/overlays'
import { pages } from '../../../ui/pages'
import { isAndroid } from '../../../ui/web-view/platform'
import { closeHomePanels } from '../navigation/navigation'
import { openRosterPage } from './tabs'

const openRelationships = () => attempt(pages.openRelationships, '关系网打开失败')

const openGuide = () => {
  closeHomePanels()
  showOverlay('ov-guide')
}

/** What each cell of the home opens. A cell without a line here goes: none leads nowhere. */
const HOME_CELLS: Record<string, () => unknown> = {
  'home-roster-entry': openRosterPage,
  'home-user-affection': () => pages.openUserAffection(),
  'home-gomoku': () => pages.openGomoku(),
  'home-imprint': () => pages.openImprint(),
  'home-detail-imprint': () => pages.openImprint(),
  'home-memory': () => pages.openMemoryList(),
  'home-detail-memory': () => pages.openMemoryList(),
  'home-user-profile': () => pages.openUserProfileEditor(),
  'home-relationships': openRelationships,
  'home-shared-memory': () => pages.openSharedMemory(),
  'home-detail-remarks': () => pages.openRemarks(),
  'home-detail-relations': openRelationships,
  'home-about-vemo': () => showOverlay('ov-about-vemo'),
  'home-agent-config': () => pages.openRoleConfig(),
  'home-tools': () => pages.openToolConfig(),
  'home-pinned-notes': () => pages.openPinnedNotes(),
}

const ANDROID_CELLS: typeof HOME_CELLS = {
  'home-guide': openGuide,
  'home-guide-settings': openGuide,
  'home-star-map': () => pages.openStarMap(),
  'home-star-map-touch': () => pages.openStarMap(),
}

const CELLS = '#home-user-profile, .home-moments-card, .home-quick, .home-more-tile, .home-cell[id^="home-"]'

export const startHomeCells = (): void => {
  const cells = isAndroid() ? { ...HOME_CELLS, ...ANDROID_CELLS } : HOME_CELLS
  for (const cell of document.querySelectorAll(CELLS)) {
    const open = cells[cell.id]
    if (open) cell.addEventListener('click', () => attempt(open, '暂时打不开'))
    else cell.remove()
  }
  for (const second of document.querySelectorAll<HTMLElement>('[data-presses]')) {
    const cell = selectElement(`#${second.dataset.presses}`)
    if (cell) second.addEventListener('click', () => cell.click())
    else second.remove()
  }
  for (const part of document.querySelectorAll('.home-group, .home-part, #vemo-home .ledger')) {
    if (!part.querySelector('button, input, dl')) part.remove()
  }
}
