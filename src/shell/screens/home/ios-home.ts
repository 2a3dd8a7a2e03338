import { attempt } from '#src/ui/attempt'
import { bindClassSwitch } from '#src/ui/controls/switch'
import { selectElement, writeClass, writeText } from '#src/ui/elements'
import { homeIsShown } from '#src/ui/home-shown'
import { pages } from '#src/ui/pages'
import { closeHomePanels } from '../navigation/navigation'
import { isScrolled, refreshTopMask } from './tabs'
import './ios-home.css'

const TOP_MASK = 'vemo_ios_top_mask_v1'

const followScrolling = ({ target }: Event): void => {
  const page = target as Element
  if (page.matches('.home-panel')) writeClass(page, 'ios-scrolled', isScrolled(page))
  else if (page.matches('.home-page')) refreshTopMask()
}

const ATMOS_HANDLERS: Record<string, () => unknown> = {
  chat: () => pages.continueChat(),
  async voice() {
    await pages.continueChat()
    if (!homeIsShown()) await pages.callActiveRole()
  },
  touch: () => pages.openImprint(),
}

/** What only the iPhone's home has. */
export const startIosHome = (): void => {
  bindClassSwitch('ios-top-mask-toggle', TOP_MASK, 'ios-top-mask-on')
  selectElement('#vemo-home')!.addEventListener('scroll', followScrolling, { capture: true, passive: true })
  selectElement('#ios-recent-all')!.addEventListener('click', () => pages.openRecentChats())
  selectElement('#ios-recent-back')!.addEventListener('click', closeHomePanels)
  for (const button of document.querySelectorAll<HTMLElement>('[data-atmos-action]')) {
    button.addEventListener('click', () => attempt(ATMOS_HANDLERS[button.dataset.atmosAction!]!, '暂时打不开'))
  }
  if (selectElement('#home-calendar-copy')?.textContent === '暂无约定') writeText('home-calendar-copy', '还没有约定')
}
