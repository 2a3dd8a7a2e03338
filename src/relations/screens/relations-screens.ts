/*
 * Connects the relations features to the app: functions that open pages, handlers for home cells,
 * and work to do at start. Each screen sits behind a dynamic import wrapped by `lateScreen`, so
 * its code is asked for by an opener and not when this object is built. The cells go through the
 * shared `pages` object instead of calling these openers directly.
 */
import { attempt } from '#src/ui/attempt'
import type { FeatureScreens } from '#src/ui/feature-screens'
import { lateScreen } from '#src/ui/late-screen'
import { pages } from '#src/ui/pages'
import { phone } from '#src/ui/phone'
import { afterReady } from '#src/ui/ready'
import { isAndroid } from '#src/ui/web-view/platform'
import { startAgeBanner } from './age-banner'
import { startEmotionChanges } from './feelings/show-changes'

export const createRelationsScreens = () => {
  const feelings = lateScreen(() => import('./feelings/feelings').then((m) => m.createFeelingsPanels()))
  const starMap = lateScreen(() => import('./star-map/star-map').then((m) => m.createStarMapPage()))
  const gomoku = lateScreen(() => import('./gomoku/gomoku').then((m) => m.createGomokuPage()))
  const imprint = lateScreen(() => import('./imprint/imprint').then((m) => m.createImprintPage()))
  const memoryList = lateScreen(() => import('./memory/memory-list').then((m) => m.createMemoryList()))
  // Four openers share this one, as the people editors are created as a set.
  const people = lateScreen(() => import('./people/people').then((m) => m.createPeopleEditors()))
  // `pages.openRelationships` is looked up when a cell is used, not while this object is being
  // built. Two cells share the handler and its failure message.
  const openRelationships = () => attempt(pages.openRelationships, '关系网打开失败')
  // Off Android, `isAndroid() && ...` is false, and spreading false adds no keys, so the two star
  // map cells are absent there.
  return {
    pages: {
      openAiAffection: async () => (await feelings()).openAiAffection(),
      openBlockedCharacters: async () => (await feelings()).openBlockedCharacters(),
      openUserAffection: async () => (await feelings()).openUserAffection(),
      openEmotionCard: async (changes) => (await feelings()).openEmotionCard(changes),
      openDesirePanel: async () => (await feelings()).openDesirePanel(),
      openStarMap: async () => (await starMap()).openStarMap(),
      openGomoku: async (inCall) => (await gomoku()).openGomoku(inCall),
      openImprint: async (inCall) => (await imprint()).openImprint(inCall),
      // This factory gives back the opener itself rather than an object of openers, hence the
      // second call.
      openMemoryList: async () => (await memoryList())(),
      openUserProfileEditor: async () => (await people()).openUserProfileEditor(),
      openRelationships: async () => (await people()).openRelationships(),
      openSharedMemory: async () => (await people()).openSharedMemory(),
      openRemarks: async () => (await people()).openRemarks(),
    },
    cells: {
      'home-user-affection': () => pages.openUserAffection(),
      'home-gomoku': () => pages.openGomoku(),
      'home-imprint': () => pages.openImprint(),
      'home-detail-imprint': () => pages.openImprint(),
      'home-memory': () => pages.openMemoryList(),
      'home-detail-memory': () => pages.openMemoryList(),
      'home-user-profile': () => pages.openUserProfileEditor(),
      'home-relationships': openRelationships,
      'home-detail-relations': openRelationships,
      'home-shared-memory': () => pages.openSharedMemory(),
      'home-detail-remarks': () => pages.openRemarks(),
      ...(isAndroid() && {
        'home-star-map': () => pages.openStarMap(),
        'home-star-map-touch': () => pages.openStarMap(),
      }),
    },
    start() {
      window.__vemoDevStarMapSample = async (cards) => (await starMap()).showSample(cards)
      startEmotionChanges()
      afterReady(startAgeBanner)
      // The board store is imported by itself, so this handler does not ask for the game page.
      phone().events.on('vemo-role-deleted', async ({ roleId }) =>
        (await import('./gomoku/board-store')).forgetGomokuState(roleId),
      )
    },
  } satisfies FeatureScreens
}
