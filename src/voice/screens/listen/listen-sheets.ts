/*
 * Fills the shared sheet of the listening screen with the song library or the lyric picker, passes
 * on to the song editor, and takes in files through two file inputs. Choosing a song loads it into
 * the player, while choosing a lyric line shares it by its index. File work runs across awaits, so
 * it holds a check from listening.watch() and leaves the player alone once that check fails. After
 * files are taken in, the library is reloaded before the player is given a track from it.
 */
import { html, nothing } from 'lit-html'
import { onFileChosen } from '#src/ui/controls/files'
import { selectElement } from '#src/ui/elements'
import { icon } from '#src/ui/icons/icon'
import { currentLyricIndex } from '../../music/lyrics-rules'
import { formatPlayTime } from '../../music/song-card-rules'
import type { ListenTrack, SongCard } from '../../types'
import type { Listening } from './listening'
import { showSongEditor } from './song-editor'
import { attachTrackAudio, importSongFiles } from './song-library'

export const coverHtml = (track: ListenTrack | undefined, alt = '') =>
  track?.cover ? html`<img src=${track.cover} alt=${alt} />` : icon('music')

/** The library with its pickers, the lyrics, and the way to the editor. */
export const createSheets = (
  listening: Listening,
  share: (kind: SongCard['kind'], lineIndex?: number) => Promise<void>,
) => {
  const { player, say, act, closeSheet } = listening
  const importPicker = selectElement<HTMLInputElement>('#listen-import')!
  const audioPicker = selectElement<HTMLInputElement>('#listen-attach')!
  // Guards both the import button and the picker's change handler, so a second import cannot start
  // while one is running.
  let importing = false
  // The song the audio picker was last opened for, with the check taken at that moment. A file
  // input reports only files, so the song has to be remembered here.
  let waitsForAudio: { id: string; counts(): boolean } | undefined

  const openSongEditor = (track?: ListenTrack): void =>
    showSongEditor(listening, track, { showSongLibrary, share: () => share('share') })

  const trackHtml = (track: ListenTrack) => {
    const source = track.artist || (track.audio ? '本地歌曲' : '歌曲链接')
    const choose = () => {
      closeSheet()
      // Asks for autoplay, but the player starts only a track that has audio. A link song is just
      // put on the record.
      player.loadTrack(track, true)
    }
    return html`
      <li class="listen-track" aria-current=${track.id === player.current()?.id}>
        <button class="row" @click=${choose}>
          <span class="listen-card-cover">${coverHtml(track)}</span>
          <span class="text">
            <b class="voice cut">${track.title}</b>
            <span class="small cut">${source} · ${track.lyrics ? '已附歌词' : '待补歌词'}</span>
          </span>
        </button>
        <button class="icon-button sign" aria-label="编辑 ${track.title}" @click=${() => openSongEditor(track)}>•••${icon('more')}</button>
      </li>
    `
  }

  const showSongLibrary = (summary = ''): void => {
    const tracks = player.tracks()
    listening.showSheet(
      '你们的歌库',
      html`
        <div class="listen-ways">
          <button class="button" @click=${() => importing || importPicker.click()}>＋ 导入歌曲 / 歌词</button>
          <button class="button quiet" @click=${() => openSongEditor()}>粘贴歌曲链接</button>
        </div>
        <p class="told">${summary}</p>
        <p class="help">音频与同名 LRC 可一次选入。歌曲保存在本机，下次直接听。</p>
        ${
          tracks.length
            ? html`<ul class="listen-tracks">${tracks.map(trackHtml)}</ul>`
            : html`<div class="empty-state"><p class="say">第一首歌，想和 TA 听什么？</p><p class="note">导入歌曲，也可以先分享一条链接。</p></div>`
        }
      `,
    )
  }

  // Needs a song with lyric lines. Without a song it opens the library, and for a song without
  // lines it opens the editor so that lyrics can be added.
  const showLyricPicker = (): unknown => {
    const track = player.current()
    const lyrics = player.lyrics()
    if (!track) return showSongLibrary()
    if (!lyrics.lines.length) return openSongEditor(track)
    const sung = currentLyricIndex(lyrics, player.seconds())
    const pick = (at: number) => {
      closeSheet()
      void act(() => share('mark', at))
    }
    listening.showSheet(
      '选一句，和 TA 说',
      html`
        <p class="note">${lyrics.timed ? '播放时点「这句」会自动标记。也可以选下面任意一句。' : '这是没有时间轴的歌词，点一句即可标记给 TA。'}</p>
        <div class="listen-lines">
          ${lyrics.lines.map(
            ({ time, text }, at) => html`
              <button aria-current=${at === sung} @click=${() => pick(at)}>
                ${time === null ? nothing : html`<time class="small figures">${formatPlayTime(time)}</time>`}<span>${text}</span>
              </button>
            `,
          )}
        </div>
        <button class="button quiet wide" @click=${() => openSongEditor(player.current())}>编辑歌词与歌曲信息</button>
      `,
    )
    // The sheet is still sliding in: scrollIntoView would move the whole page after it.
    const line = selectElement('.listen-lines [aria-current="true"]')
    const body = selectElement('#listen-sheet-body')!
    // Puts the middle of the line at the middle of the sheet. With offsetTop 600, a 40 px line and
    // a 400 px body, scrollTop is 600 - 180 = 420, so both middles lie at 620. A negative result
    // near the top is clamped to 0 by the browser.
    if (line) body.scrollTop = line.offsetTop - (body.clientHeight - line.offsetHeight) / 2
  }

  const importFiles = async (files: File[]): Promise<void> => {
    // Taken before the first await, so that ending the session or changing role during the import
    // is noticed.
    const counts = listening.watch()
    say('正在把歌曲放进歌库…')
    const summary = await importSongFiles(files, player.current()?.id)
    await player.reloadLibrary()
    if (!counts()) return
    // The current song is looked up again because the reload replaced the list while the player
    // still holds the old object. show() takes its new words and cover without interrupting the
    // sound; loadTrack() would start it over.
    if (player.current()) player.show(player.find(player.current()?.id))
    else player.loadTrack(player.tracks()[0])
    // Opening the library would replace a form with unsaved changes, so then the summary stands in
    // the reply line alone.
    if (!listening.isBeingEdited()) showSongLibrary(summary)
    say(summary)
  }

  importPicker.addEventListener('change', async () => {
    // Copied into an array first, because clearing the value below empties the input's file list.
    // Without the clearing, choosing the same files again would raise no change event.
    const files = [...(importPicker.files ?? [])]
    importPicker.value = ''
    if (importing || !files.length) return
    importing = true
    await act(() => importFiles(files))
    importing = false
  })

  onFileChosen(audioPicker, async (file) => {
    const track = player.find(waitsForAudio?.id)
    if (!track || !waitsForAudio) return
    // Kept apart from waitsForAudio, which another pickAudioFor call may replace while the file is
    // being attached.
    const { counts } = waitsForAudio
    try {
      const attached = await attachTrackAudio(track, file)
      await player.reloadLibrary()
      // If another song is on the record by now, it stays there and keeps playing.
      if (!counts() || player.current()?.id !== track.id) return
      player.loadTrack(attached)
      say('音频已添加，点播放就能听。')
    } catch (error) {
      if (counts()) say((error as Error).message || '添加音频失败')
    }
  })

  const pickAudioFor = ({ id }: ListenTrack): void => {
    waitsForAudio = { id, counts: listening.watch() }
    audioPicker.click()
  }

  return { showSongLibrary, showLyricPicker, openSongEditor, pickAudioFor }
}
