import { agent } from '#src/ui/agent'
import { bindSwitch } from '#src/ui/controls/switch'
import { nextFrame, selectElement, writeClass, writeText } from '#src/ui/elements'
import { homeIsShown } from '#src/ui/home-shown'
import { onOverlaysChanged } from '#src/ui/overlays/overlays'
import { pages } from '#src/ui/pages'
import { phone } from '#src/ui/phone'
import { afterReady, dressBeforeShown } from '#src/ui/ready'
import { readReadMarks } from '#src/ui/stored/read-marks'
import { toLocalDate } from '#src/ui/text/dates'
import { isIos } from '#src/ui/web-view/platform'
import { closeHomePanels, openHomePanel } from '../navigation/navigation'
import { startHomeCells } from './cells'
import { homeChats, refreshConversationList } from './lists/chat-list'
import { renderRoleDetail, startRoleDetail } from './lists/role-detail'
import { modelLine, renderRoster, startRoster } from './lists/roster'
import { showUnread } from './lists/unread-badges'
import { refreshSettingsHub, renderTokenStats } from './settings-hub'
import { startHomeTabs } from './tabs'
import { babyName, refreshDiaryCard, refreshMoodCard, renderAtmosphereCard, renderTodayCards } from './today/cards'
import { showUser } from './today/greeting'

export const refreshUnreadBadges = (): void => {
  const marks = readReadMarks()
  const unread = agent().getUnreadSummary(marks)
  showUnread(unread, agent().getUnreadByRole(marks))
  const counts = { ...unread.conversations, ...unread.groups }
  pages.showUnreadOnWidgets(unread)
  pages.showBackCount(Object.fromEntries(homeChats().map(({ id }) => [id, counts[id] ?? 0])))
}

declare global {
  interface Window {
    /** For scripts beside the page's own, after they have changed a role or the user. */
    refreshVemoHome(): void
  }
}

/** All of the home that follows from the roles and from who the user is. */
export const refreshVemoHome = (): void => {
  const settings = agent().getSettings()
  const active = settings.profiles.find(({ id }) => id === settings.activeProfileId) ?? settings.profiles[0]
  if (!active) return
  renderRoster(settings)
  renderRoleDetail(settings, active, modelLine(active))
  showUser()
  writeText('home-baby-status', babyName() || '未创建')
  renderAtmosphereCard()
  writeText('home-provider-label', active.provider.apiKey ? active.provider.model || '尚未绑定模型' : '未配置')
  writeText('home-relationships-count', `${settings.relationships.length} 条`)
  void refreshConversationList()
  void refreshSettingsHub()
}

/** The home as it stands now, part by part. */
export const refreshHomeParts = (): void => {
  refreshVemoHome()
  void refreshMoodCard()
  renderTodayCards()
  void refreshDiaryCard()
  void pages.refreshCalendarCard()
  pages.refreshWidgets('calendar', 'anniversary', 'gomoku')
}

const ATMOSPHERE_MS = 30_000

/** A home that was left in the evening does not say good evening the next morning, nor show yesterday's date. */
const followTheClock = (): void => {
  let day = toLocalDate()
  const follow = () => {
    if (document.hidden || !homeIsShown()) return
    if (day !== toLocalDate()) {
      day = toLocalDate()
      return refreshHomeParts()
    }
    showUser()
    renderTodayCards()
    renderAtmosphereCard()
  }
  setInterval(follow, ATMOSPHERE_MS)
  document.addEventListener('visibilitychange', follow)
  // Whoever comes back from a role's room has just seen what it is doing.
  onOverlaysChanged(follow)
}

const recoverAfterProfileChange = (): void => {
  // Only that panel is about one role. Whoever called, the others stay.
  writeClass(selectElement('#home-role-detail')!, 'open', false)
  pages.refreshHomeBgLayers()
  pages.drawLookSettings()
  void pages.reloadVoiceSource()
  try {
    refreshHomeParts()
  } catch (error) {
    console.warn('[profile-change-recovery]', error)
  }
}

const press = (id: string, run: () => unknown): void => selectElement(`#${id}`)?.addEventListener('click', run)

export const openFullSettings = (unfolded?: 'appearance'): void => {
  renderTokenStats()
  selectElement<HTMLInputElement>('#token-saver-toggle')!.checked = agent().getSettings().tokenSaverMode
  openHomePanel('home-settings-full')
  if (!unfolded) return
  const [panel, fold] = [selectElement('#home-settings-full')!, selectElement<HTMLDetailsElement>('#home-appearance')!]
  fold.open = true
  // Not `scrollIntoView`: the panel is still beside the screen, and the whole page would go after it.
  panel.scrollTop = fold.getBoundingClientRect().top - panel.querySelector('.bar')!.getBoundingClientRect().bottom - 16
}

export const startHome = (): void => {
  window.refreshVemoHome = refreshVemoHome
  if (isIos())
    dressBeforeShown(
      import('./ios-home').then((m) => m.startIosHome()),
      '[ios-ui-refactor]',
    )
  else for (const part of document.querySelectorAll('#vemo-home [data-ios-only]')) part.remove()
  startHomeTabs(async () => {
    // First the page itself is painted.
    await nextFrame()
    await nextFrame()
    renderAtmosphereCard()
    void refreshSettingsHub()
  })
  startHomeCells()
  startRoster()
  startRoleDetail()
  bindSwitch('token-saver-toggle', {
    isOn: () => agent().getSettings().tokenSaverMode,
    save: (tokenSaverMode) => agent().saveSettings({ tokenSaverMode }),
    told: (on) => (on ? '省 Token 模式已打开' : '省 Token 模式已关闭'),
  })
  press('home-new-chat', () => pages.newChat())
  press('home-settings-gear', () => openFullSettings())
  press('home-settings-full-back', closeHomePanels)
  press('home-detail-back', closeHomePanels)
  press('home-detail-new', () => pages.newChat())
  press('home-detail-chat', () => pages.continueChat())
  selectElement('#home-token-stats')?.addEventListener('toggle', renderTokenStats)

  phone().events.on('morvik-profile-changed', recoverAfterProfileChange)
  afterReady(() => {
    refreshHomeParts()
    followTheClock()
  })
}
