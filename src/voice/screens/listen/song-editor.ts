/*
 * Builds the song form, shows it in the shared sheet, and saves, shares or deletes the song. Text
 * lives in the form's fields and chosen files in a local object; readTrack combines both with the
 * original track only on saving. Saving and deleting go through work(), which blocks a second task
 * and reports failures, and reload the library before the player or the library sheet is updated.
 */
import { html, nothing, render } from 'lit-html'
import { shortText } from '#src/runtime/basics/value-rules'
import { takeChosenFile } from '#src/ui/controls/files'
import { ask } from '#src/ui/overlays/dialog'
import { firstHttpUrl, LYRICS_MAX_CHARS, NAME_MAX_CHARS } from '../../music/song-card-rules'
import type { ListenTrack } from '../../types'
import type { Listening } from './listening'
import { deleteTrack, makeSongCover, newTrack, readLyricsFile, requireAudioFits, saveTrack } from './song-library'

/**
 * These names must match the name attributes in draw(), because field() finds the inputs by them.
 */
const FIELDS = ['link', 'title', 'artist', 'lyrics'] as const

interface WaysOn {
  showSongLibrary(): void
  /** Shares the current track. */
  share(): Promise<void>
}

/** Edits a song of the library, or makes a new one. */
export const showSongEditor = (listening: Listening, edited: ListenTrack | undefined, ways: WaysOn): void => {
  const { player, state } = listening
  const track = edited ?? newTrack()
  const form = document.createElement('form')
  const chosen: { cover?: File; audio?: File } = {}
  let busy = false
  let status = ''

  const field = (name: (typeof FIELDS)[number]) => form.querySelector<HTMLInputElement>(`[name="${name}"]`)!
  // One string of the four values, so that two states of the form can be compared directly.
  const typed = () => JSON.stringify(FIELDS.map((name) => field(name).value))

  /** One thing at a time; a failure stands in the status line. */
  const work = async (task: () => Promise<unknown>): Promise<void> => {
    // A task started while another runs is dropped, not queued.
    if (busy) return
    busy = true
    status = ''
    // Drawn before the task to disable the save button and clear the old message, and again
    // afterwards to undo that.
    draw()
    try {
      await task()
    } catch (error) {
      status = (error as Error).message || '操作失败，请再试一次'
    }
    busy = false
    draw()
    if (status) form.querySelector('[role="status"]')!.scrollIntoView({ block: 'nearest' })
  }

  const readPastedLink = (): void => {
    const pasted = field('link').value
    // Fills a blank title from the text between 《 and 》, so a pasted message with 《晴天》 gives 晴天. A
    // title already typed is kept.
    if (!field('title').value.trim())
      field('title').value = shortText(pasted.match(/《([^》]*)》/)?.[1], NAME_MAX_CHARS)
    // Share text is cut down to its address. If none is found, the text stays so that the user can
    // correct it.
    field('link').value = firstHttpUrl(pasted) || pasted
  }

  const readTrack = async (): Promise<ListenTrack> => {
    const { cover, audio } = chosen
    const link = firstHttpUrl(field('link').value)
    // An empty link is fine, but text without a usable address is refused.
    if (!link && field('link').value.trim()) throw new Error('请粘贴 http 或 https 歌曲分享链接')
    if (audio) requireAudioFits(audio)
    // Starts from the original, so the id and existing audio are kept. audio and filename are
    // added only when a new file was chosen; setting them to undefined would wipe the old sound.
    const read = {
      ...track,
      link,
      title: shortText(field('title').value, NAME_MAX_CHARS),
      artist: shortText(field('artist').value, NAME_MAX_CHARS),
      lyrics: shortText(field('lyrics').value, LYRICS_MAX_CHARS),
      cover: cover ? await makeSongCover(cover) : track.cover,
      ...(audio && { audio, filename: audio.name }),
    }
    if (!read.title) throw new Error('请填写歌名')
    return read
  }

  const save = async (thenShare: boolean): Promise<unknown> => {
    // Taken before the first await. If listening ends meanwhile, the song is still saved, but the
    // sheet and player are not touched.
    const counts = listening.watch()
    const saved = await readTrack()
    await saveTrack(saved)
    await player.reloadLibrary()
    if (!counts()) return
    const current = player.current()
    if (thenShare) {
      listening.closeSheet()
      // Sharing sends the current track, so the saved song has to be on the record first.
      player.loadTrack(saved)
      // Not awaited: the form's task ends here, and act puts a failed share in the reply line, as
      // the sheet is already closed.
      return void listening.act(ways.share)
    }
    listening.say('已保存。点分享图标就能把歌曲和附带的歌词发给 TA。')
    // With another song on the record, that song keeps playing and the library is shown instead.
    if (current && current.id !== saved.id) return ways.showSongLibrary()
    listening.closeSheet()
    // Editing words or cover of the current song must not interrupt it, so show() is enough. New
    // audio, or an empty record, needs loadTrack.
    if (current && !chosen.audio) player.show(saved)
    else player.loadTrack(saved)
  }

  const remove = async (): Promise<void> => {
    const title = `从本机歌库删除《${track.title}》？`
    if (!(await ask({ title, note: '已分享的聊天卡片仍会保留。', yes: '删除', no: '取消', danger: true }))) return
    await deleteTrack(track.id)
    await player.reloadLibrary()
    if (player.current()?.id === track.id) {
      // Set before loading, because it is what the screen shows if the library is now empty and
      // tracks()[0] is undefined.
      state.noSong = { title: '选一首歌，继续一起听', subtitle: '' }
      player.loadTrack(player.tracks()[0])
    }
    ways.showSongLibrary()
  }

  const takeLyrics = (file: File) =>
    work(async () => {
      // Written straight into the field, so it counts as a change and can still be edited before
      // saving.
      field('lyrics').value = await readLyricsFile(file, '歌词文件太大，请选小于 200 KB 的文本')
    })

  const keep = (kind: keyof typeof chosen) => (file: File) => {
    // Nothing is read or stored yet. The redraw puts the file's name on the button.
    chosen[kind] = file
    draw()
  }

  const fileButtonHtml = (label: string, accept: string, take: (file: File) => unknown, file?: File) => html`
    <label class="chip ${file ? 'on' : ''}">
      <span class="cut">${file?.name ?? label}</span>
      <input type="file" accept=${accept} aria-label=${label} @change=${(event: Event) => takeChosenFile(event.target as HTMLInputElement, take)} />
    </label>
  `

  const draw = (): void => {
    // The fields are bound to track, which never changes here. lit-html skips a binding whose
    // value is the same as last time, so redraws leave typed text alone. Binding with live() would
    // reset it.
    const fields = html`
      <label class="field">
        <span class="label">歌曲链接</span>
        <input class="input" name="link" .value=${track.link} placeholder="粘贴网易云等平台的分享链接或分享文字" @change=${readPastedLink} />
      </label>
      <p class="help">链接用于打开原歌曲；不会读取网易云的实时播放。歌名和歌词可在这里补上。</p>
      <div class="pair">
        <label class="field">
          <span class="label">歌名</span>
          <input class="input" name="title" .value=${track.title} required maxlength=${NAME_MAX_CHARS} placeholder="这首歌叫什么" />
        </label>
        <label class="field">
          <span class="label">歌手</span>
          <input class="input" name="artist" .value=${track.artist} maxlength=${NAME_MAX_CHARS} placeholder="选填" />
        </label>
      </div>
      <div class="listen-files">
        ${fileButtonHtml('＋ 封面', 'image/*', keep('cover'), chosen.cover)}
        ${fileButtonHtml('＋ 音频', 'audio/*,.mp3,.m4a,.wav', keep('audio'), chosen.audio)}
        ${fileButtonHtml('＋ LRC / TXT', '.lrc,.txt', takeLyrics)}
      </div>
      <label class="field">
        <span class="label">歌词 · 只随歌曲发送给 TA</span>
        <textarea class="input voice" name="lyrics" .value=${track.lyrics} rows="7" maxlength=${LYRICS_MAX_CHARS} placeholder="粘贴歌词，或上面选择歌词文件。带时间轴的 LRC 可自动对上这一句。"></textarea>
      </label>
      <p class="told" role="status">${status}</p>
      <div class="listen-ways">
        <button class="button" ?disabled=${busy}>保存并分享给 TA</button>
        <button class="button quiet" type="button" @click=${() => work(() => save(false))}>只保存到歌库</button>
      </div>
      ${edited ? html`<button class="button danger wide" type="button" @click=${() => work(remove)}>从歌库删除</button>` : nothing}
    `
    render(fields, form)
  }

  form.className = 'listen-editor'
  // Turns off the browser's own check of the required title, so that readTrack's message appears
  // in the status line instead.
  form.noValidate = true
  form.autocomplete = 'off'
  form.addEventListener('submit', (event) => {
    event.preventDefault()
    void work(() => save(true))
  })
  draw()
  // Must follow the first draw, as the fields do not exist before it. Reading the fields rather
  // than the track also avoids a false change where a textarea normalises line breaks.
  const unchanged = typed()
  const hasChanges = () => typed() !== unchanged || Boolean(chosen.cover || chosen.audio)
  listening.showSheet(edited ? '歌曲信息' : '分享一首歌', form, hasChanges)
}
