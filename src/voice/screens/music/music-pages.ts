import { agent } from '#src/ui/agent'
import { attempt } from '#src/ui/attempt'
import { selectElement } from '#src/ui/elements'
import type { FeatureScreens } from '#src/ui/feature-screens'
import { lateScreen } from '#src/ui/late-screen'
import { dialogs } from '#src/ui/overlays/dialog'
import { isIos } from '#src/ui/web-view/platform'
import type { ListenTogether } from '../listen/listen-together'

declare global {
  interface Window {
    /** On the iPhone: listening to songs together with the active role. */
    VemoListen?: { open(trackId?: string): Promise<void> }
  }
}

/** All that the first script knows of songs: what leads to them. */
export const createMusicPages = () => {
  const favorites = lateScreen(async () => (await import('./favorite-songs')).createFavoriteSongs())
  const screen = lateScreen(async () => {
    const [{ initListenTogether }] = await Promise.all([import('../listen/listen-together'), agent().ready])
    return initListenTogether()
  })

  const enter = async (go: (loaded: ListenTogether) => Promise<void>): Promise<void> => {
    try {
      await go(await screen())
    } catch (error) {
      console.error('[一起听]', error)
      await dialogs.alert((error as Error).message || '操作失败，请再试一次')
    }
  }
  const openListenTogether = (trackId?: string) => enter(({ open }) => open(trackId))

  return {
    pages: {
      openListenTogether,
      shareNewSong: () => enter(({ shareNewSong }) => shareNewSong()),
      renderFavoriteSongs: () => attempt(async () => (await favorites()).renderFavoriteSongs(), '暂时打不开'),
    },
    cells: { ...(isIos() && { 'home-listen': () => openListenTogether() }) },
    start() {
      selectElement('#settings-hub-song-add')!.addEventListener('click', () =>
        attempt(async () => (await favorites()).openFavoriteSongForm(), '暂时打不开'),
      )
      if (isIos()) window.VemoListen = { open: async (trackId) => (await screen()).open(trackId) }
    },
  } satisfies FeatureScreens
}
