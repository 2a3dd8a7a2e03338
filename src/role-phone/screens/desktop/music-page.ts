/*
 * Lists the tracks stored for the phone's owner, imports new ones and plays one at a time. A
 * single audio element lives as long as the page: choosing a track swaps its source, and its play
 * and pause events redraw the page. An import is saved first and the whole list is then loaded
 * again from the store.
 */
import { html } from 'lit-html'
import { twoDigits } from '#src/runtime/basics/date-rules'
import { icon } from '#src/ui/icons/icon'
import { playAlone, stopSound } from '#src/ui/one-sound'
import { pickerHtml } from '../page/parts'
import { listPhoneTracks, type PhoneMusicTrack, savePhoneTrack } from './music-store'
import type { AppPage } from './types'

export const showMusic = (page: AppPage): void => {
  const { ownerId } = page.phone
  // Made once outside the template, so redraws put the same element back and playback goes on. It
  // stays hidden until a track is chosen.
  const player = Object.assign(document.createElement('audio'), { controls: true, hidden: true })
  let tracks: PhoneMusicTrack[] = []
  let chosenId = ''

  const stop = () => {
    stopSound(player)
    // An object URL keeps its file reachable until revoked. It has to be read from the player
    // before the attribute is removed.
    URL.revokeObjectURL(player.src)
    player.removeAttribute('src')
  }

  const play = async ({ id, file }: PhoneMusicTrack) => {
    stop()
    chosenId = id
    player.src = URL.createObjectURL(file)
    player.hidden = false
    page.tell('')
    draw()
    await player.play().catch(({ name }: Error) => {
      // An abort only says that another track or the pause came first.
      if (name === 'AbortError') return
      page.tell(name === 'NotSupportedError' ? '这个音频播放不了' : '点播放器的播放键继续')
    })
  }

  const load = async () => {
    // The page has no content until this finishes; a failure ends up in the status line through
    // attempt.
    tracks = await listPhoneTracks(ownerId)
    draw()
  }

  const add = (file: File) =>
    page.attempt(async () => {
      await savePhoneTrack(ownerId, file)
      page.tell('')
      await load()
    })

  const trackHtml = (track: PhoneMusicTrack, at: number) => html`
    <button class="row ph-track" aria-current=${track.id === chosenId} @click=${() => play(track)}>
      <span class="voice figures">${twoDigits(at + 1)}</span>
      <span class="text cut">${track.title}</span>
      <span class="sign">▷${icon('play')}</span>
    </button>
  `

  const draw = () =>
    page.draw(html`
      <div class="ph-album ${player.paused ? '' : 'playing'}">
        <span class="ph-record"></span>
        <span class="ph-sleeve">A SOUND OF YOUR OWN</span>
      </div>
      <div class="row">
        <span class="text"><h2 class="say">他的歌单</h2><span class="note">${tracks.length} 首 · 独立保存在这部手机</span></span>
        ${pickerHtml('icon-button raised', html`<span class="sign" role="img" aria-label="导入音乐">＋${icon('plus')}</span>`, 'audio/*', add)}
      </div>
      ${tracks.length ? html`<div class="group">${tracks.map(trackHtml)}</div>` : html`<p class="ph-no-tracks voice">导入一首音频，让这里有自己的声音。</p>`}
      ${player}
    `)

  // The album's class depends on player.paused, which also changes through the player's own
  // controls.
  for (const change of ['play', 'pause']) player.addEventListener(change, draw)
  player.addEventListener('play', playAlone)
  page.onLeave(stop)
  void page.attempt(load)
}
