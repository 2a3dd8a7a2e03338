/*
 * Sets up the listening screen once and connects player, sheets, sharing and templates through one
 * set of actions. State changes come back through refreshListenPlayer, which redraws both the full
 * screen and the mini bar. Closing the screen keeps the session, with the mini bar in its place,
 * while ending it or switching role starts anew and drops pending work.
 */
import { render } from 'lit-html'
import { agent } from '#src/ui/agent'
import { selectElement, writeAttribute, writeClass, writeStyle } from '#src/ui/elements'
import { hideOverlay, isOverlayShown, showOverlay } from '#src/ui/overlays/overlays'
import { pages } from '#src/ui/pages'
import { phone } from '#src/ui/phone'
import { userFaceHtml } from '#src/ui/pictures/avatar'
import type { SongCard } from '../../types'
import { clearFloatingLines, createSharing } from './listen-share'
import { createSheets } from './listen-sheets'
import { type ListenActions, listenScreenHtml, miniBarHtml, type People, personOf } from './listen-view'
import { createListening, SCREEN } from './listening'
import './listen.css'

export interface ListenTogether {
  /** At that track, where one is named. */
  open(trackId?: string): Promise<void>
  shareNewSong(): Promise<void>
}

const readPeople = (): People & { roleId: string } => {
  const { userProfile, character, activeProfileId } = agent().getSettings()
  return {
    roleId: activeProfileId,
    user: { name: userProfile.name || character.userName || '你', face: userFaceHtml() },
    role: personOf(character.name || 'TA', character.avatar),
  }
}

/** With the keyboard up, an iPhone shows only a part of the page, and not always its top. */
const fitToViewport = (): void => {
  // Runs on each resize and viewport scroll, so it returns early while the screen is closed.
  // Without visualViewport the top is 0 and the height is that of the window.
  if (!isOverlayShown(SCREEN)) return
  const host = selectElement('#listen-host')!
  const view = window.visualViewport
  writeStyle(host, '--listen-top', `${view?.offsetTop ?? 0}px`)
  writeStyle(host, '--listen-height', `${view?.height ?? window.innerHeight}px`)
  host.querySelector('.listen-compose input:focus, .input:focus')?.scrollIntoView({ block: 'nearest' })
}

export const initListenTogether = (): ListenTogether => {
  let people = readPeople()

  const refreshListenPlayer = (): void => {
    const isShown = isOverlayShown(SCREEN)
    const mini = selectElement('#vemo-listen-mini')!
    render(listenScreenHtml(listening, people, actions), selectElement(`#${SCREEN}`)!)
    render(miniBarHtml(player, actions), mini)
    // The mini bar shows only while a song is loaded and the full screen is closed.
    writeAttribute(mini, 'hidden', isShown || !player.current() ? '' : null)
    writeClass(document.body, 'vemo-listen-open', isShown)
    writeClass(document.body, 'vemo-listening', Boolean(player.current()))
  }

  // The callback reads listening, player and actions, which are assigned later in this function,
  // so no redraw may happen before the setup has finished.
  const listening = createListening(refreshListenPlayer)
  const { player, act } = listening
  // The name is passed as a function because people is replaced when settings change.
  const share = createSharing(listening, () => people.role.name)
  const sheets = createSheets(listening, share)

  const shareSongMoment = (kind: SongCard['kind']): unknown => {
    if (listening.state.sending) return
    const { timed, lines } = player.lyrics()
    if (!player.current()) return sheets.showSongLibrary()
    // Lyrics without times cannot tell which line is being sung, so marking lets the user pick
    // one. Timed lyrics, or none, go straight to share.
    return kind === 'mark' && !timed && lines.length ? sheets.showLyricPicker() : share(kind)
  }

  const open = async (trackId?: string): Promise<void> => {
    await player.reloadLibrary()
    followSettings()
    // The screen has to be shown before a sheet can be, since showSheet does nothing while it is
    // hidden.
    showOverlay(SCREEN, { isPlace: true, hidden: refreshListenPlayer })
    fitToViewport()
    const wanted = player.find(trackId)
    // A wanted song that is already on the record is not loaded again, so it plays on from where
    // it is.
    if (wanted && wanted.id !== player.current()?.id) player.loadTrack(wanted)
    if (!player.current()) player.loadTrack(player.tracks()[0])
    if (trackId !== undefined && !wanted) listening.say('这张卡片的音频不在本机歌库中。可以从歌库重新导入。')
    refreshListenPlayer()
    selectElement(`#${SCREEN} [data-close]`)!.focus({ preventScroll: true })
    if (!player.current()) sheets.showSongLibrary()
  }

  const leave = (reply: string): void => {
    listening.startAnew(reply)
    clearFloatingLines()
    listening.closeSheet()
    hideOverlay(SCREEN)
  }

  const followSettings = (): void => {
    // The old role is remembered before people is replaced. Only a different role pauses the song
    // and starts anew; a changed name or picture just redraws. The song itself stays on the
    // record.
    const { roleId } = people
    people = readPeople()
    if (people.roleId !== roleId) {
      player.pause()
      leave('已切换角色，选好歌后可以继续分享。')
    }
    refreshListenPlayer()
  }

  const actions: ListenActions = {
    open: () => pages.openListenTogether(),
    end() {
      // Emptying the record first also makes the mini bar disappear when leave() redraws.
      player.loadTrack(undefined)
      leave('这次一起听已结束，歌曲仍保存在歌库。')
    },
    share: (kind) => act(() => shareSongMoment(kind)),
    showLibrary: () => sheets.showSongLibrary(),
    showLyrics: sheets.showLyricPicker,
    addAudio: sheets.pickAudioFor,
    openLink: (url) => act(() => phone().plugins.Browser.open({ url })),
  }

  phone().events.on('morvik-settings-changed', followSettings)
  window.addEventListener('resize', fitToViewport)
  window.visualViewport?.addEventListener('resize', fitToViewport)
  window.visualViewport?.addEventListener('scroll', fitToViewport)

  return {
    open,
    async shareNewSong() {
      // Waits until the screen is open, as the editor's sheet needs it. The editor then takes the
      // place of the library sheet that open() shows when there is no song.
      await open()
      sheets.openSongEditor()
    },
  }
}
