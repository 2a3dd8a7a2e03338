import type { FeatureScreens } from '#src/ui/feature-screens'
import { lateScreen } from '#src/ui/late-screen'
import { pages } from '#src/ui/pages'
import { phone } from '#src/ui/phone'
import { afterReady } from '#src/ui/ready'
import { isNativeApp } from '#src/ui/web-view/platform'
import type { JournalBook, StickerTarget } from '../types'
import { showAnniversaryBanner } from './anniversaries/anniversaries'
import { homeMayReadEvents, loadComingEvents } from './coming-events'

const readComingEvents = async (): Promise<void> => {
  await loadComingEvents('暂无约定').catch((error) => console.warn('[home-calendar]', error))
}

const startJournal = (): void => {
  afterReady(() => {
    void showAnniversaryBanner()
    phone().events.on('morvik-profile-changed', showAnniversaryBanner)
    // The app may have lain in the background over midnight.
    document.addEventListener('visibilitychange', showAnniversaryBanner)
  })
  // Whoever let a role write into the phone's calendar has allowed the app to read it.
  phone().events.on('vemo-calendar-changed', readComingEvents)
  if (!isNativeApp()) return
  window.VemoJournal = { open: pages.openJournal, openTarget: pages.openJournalTarget }
  phone().events.on('vemo-role-deleted', async ({ roleId }) => (await import('./drafts')).forgetDrafts(roleId))
}

export const createJournalScreens = () => {
  const journal = lateScreen(() => import('./book/journal').then((m) => m.createJournal()))
  const diaryPage = lateScreen(() => import('./plain/diary-page').then((m) => m.createDiaryPage()))
  const calendarPage = lateScreen(() => import('./plain/calendar-page').then((m) => m.createCalendarPage()))
  const moodSheet = lateScreen(() => import('./mood/mood-sheet').then((m) => m.createMoodSheet()))
  const anniversarySheet = lateScreen(() =>
    import('./anniversaries/anniversary-sheet').then((m) => m.createAnniversarySheet()),
  )

  /** The plain page is the web's, and stands in on a phone when the book cannot be loaded. */
  const bookOr = (kind: JournalBook, plainPage: typeof diaryPage) => async () => {
    const book = isNativeApp() && (await journal().catch(() => null))
    return book ? book.open(kind) : (await plainPage())()
  }
  const openDiary = bookOr('shared', diaryPage)
  const openCalendar = bookOr('calendar', calendarPage)
  const openAnniversaries = async () => (await anniversarySheet())()

  return {
    start: startJournal,
    pages: {
      async refreshCalendarCard() {
        if (homeMayReadEvents()) await readComingEvents()
      },
      openJournal: async (book: JournalBook, owner?: string) => (await journal()).open(book, owner),
      openJournalTarget: async (target: StickerTarget, owner?: string) => (await journal()).openTarget(target, owner),
    },
    cells: {
      'home-mood': async () => (await moodSheet())(),
      'home-diary': openDiary,
      'home-diary-settings': openDiary,
      'home-detail-diary': openDiary,
      'home-calendar': openCalendar,
      'home-calendar-settings': openCalendar,
      'home-anniv': openAnniversaries,
      'home-detail-anniv': openAnniversaries,
    },
  } satisfies FeatureScreens
}
