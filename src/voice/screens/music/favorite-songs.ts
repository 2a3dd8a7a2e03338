import { html, nothing, render } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { agent } from '#src/ui/agent'
import { attempt } from '#src/ui/attempt'
import { selectElement } from '#src/ui/elements'
import { icon } from '#src/ui/icons/icon'
import { showPassingOverlay } from '#src/ui/overlays/passing-overlay'
import { showToast } from '#src/ui/overlays/toast'
import { isIos } from '#src/ui/web-view/platform'
import type { FavoriteSong } from '../../types'
import { enableSongSwipeDelete } from './song-swipe'
import './favorite-songs.css'

/** The hub's list of songs that the user likes. */
export const createFavoriteSongs = () => {
  const list = selectElement('#settings-hub-song-list')!
  if (isIos()) enableSongSwipeDelete(list)

  const change = async (work: () => Promise<unknown>): Promise<void> => {
    await attempt(work, '保存失败')
    renderFavoriteSongs()
  }

  const songHtml = ({ id, title, artist }: FavoriteSong) => html`
    <li class="settings-hub-song-item row">
      <span class="settings-hub-song-ic sign">♪${icon('music')}</span>
      <span class="text"><span class="voice cut">${title}</span>${artist ? html`<span class="small cut">${artist}</span>` : nothing}</span>
      <button
        class=${isIos() ? 'ios-song-swipe-del' : 'note reach'}
        data-song-del=${id}
        @click=${() => change(() => agent().deleteFavoriteSong(id))}
      >删除</button>
    </li>
  `

  const renderFavoriteSongs = (): void => {
    const songs = agent().getFavoriteSongs()
    const empty = html`<li class="row note">还没有添加喜欢的歌</li>`
    render(
      html`<ul class="home-group group">${songs.length ? repeat(songs, ({ id }) => id, songHtml) : empty}</ul>`,
      list,
    )
  }

  const openFavoriteSongForm = (): void => {
    let added = false
    const add = (event: SubmitEvent) => {
      event.preventDefault()
      const [title = '', artist] = [...new FormData(event.target as HTMLFormElement).values()].map(String)
      if (!title.trim()) return showToast('歌名不能为空')
      if (added) return
      added = true
      close()
      void change(() => agent().addFavoriteSong({ title, artist }))
    }
    const close = showPassingOverlay(html`
      <div class="sheet" id="ov-hub-song" role="dialog" aria-modal="true" aria-label="添加喜欢的歌">
        <form class="panel hub-song-form" @submit=${add}>
          <p class="title">添加喜欢的歌</p>
          <input class="input" name="song" maxlength="60" placeholder="歌名" aria-label="歌名" autocomplete="off" />
          <input class="input" name="artist" maxlength="40" placeholder="歌手（可不填）" aria-label="歌手" autocomplete="off" />
          <div class="actions">
            <button class="button quiet" type="button" data-close>取消</button>
            <button class="button">添加</button>
          </div>
        </form>
      </div>
    `)
    setTimeout(() => selectElement('#ov-hub-song:focus input')?.focus({ preventScroll: true }), 80)
  }

  return { renderFavoriteSongs, openFavoriteSongForm }
}
