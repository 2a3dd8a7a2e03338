import { html, nothing } from 'lit-html'
import { icon } from '#src/ui/icons/icon'
import { pages } from '#src/ui/pages'
import { formatPlayTime } from '#src/voice/music/song-card-rules'
import type { SongCard } from '#src/voice/types'

/** A song that the user shared, or one moment of it. */
export const songCardHtml = (song: SongCard, caption: string) => {
  const moment = song.seconds === null ? '一句歌词' : formatPlayTime(song.seconds)
  const kind = song.kind === 'mark' ? `标记 ${moment}` : '一起听 · 歌曲分享'
  const told = caption && !caption.startsWith('分享歌曲《')
  return html`
    <button class="listen-card" data-listen-track=${song.trackId} @click=${() => pages.openListenTogether(song.trackId)}>
      <span class="listen-card-cover">${song.cover ? html`<img src=${song.cover} alt="封面" />` : icon('music')}</span>
      <span class="listen-card-text">
        <span class="small">${kind}</span>
        <b class="cut">${song.title}</b>
        <span class="small cut">${song.artist || '分享给你的歌'}${song.lyrics ? ' · 已附歌词' : ''}</span>
      </span>
    </button>
    ${told ? html`<p class="listen-card-caption bubble tail">${caption}</p>` : nothing}
    ${
      song.link
        ? html`<a class="small" href=${song.link} target="_blank" rel="noopener noreferrer">打开原歌曲 ↗</a>`
        : nothing
    }
  `
}
