/*
 * Turns the player, the shared state and the two people into lit-html templates for the full
 * screen and the mini bar. They are drawn afresh from current values on each redraw, which
 * playback events trigger many times during a song. Clicks go out through ListenActions or
 * straight to the player, and typed text goes into state.draft. A track without audio counts as a
 * link, which changes the play button, the help text and the stage.
 */
import { html, nothing } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { icon } from '#src/ui/icons/icon'
import { homeAvatarHtml } from '#src/ui/pictures/avatar'
import { currentLyricIndex } from '../../music/lyrics-rules'
import { formatPlayTime } from '../../music/song-card-rules'
import type { ListenTrack, SongCard } from '../../types'
import { coverHtml } from './listen-sheets'
import type { Listening } from './listening'
import type { Player } from './player'

interface Person {
  name: string
  /**
   * Something lit-html can render, put into the page as it is.
   */
  face: unknown
}

export interface People {
  user: Person
  role: Person
}

/**
 * What the templates ask for without knowing sheets, overlays or sharing. Some members are bound
 * directly as click listeners, so they must work without a this.
 */
export interface ListenActions {
  open(): void
  end(): void
  share(kind: SongCard['kind']): void
  showLibrary(): void
  showLyrics(): void
  addAudio(track: ListenTrack): void
  openLink(url: string): void
}

export const personOf = (name: string, avatar: string): Person => ({ name, face: homeAvatarHtml(avatar, name) })

/**
 * Like ARM below, a fixed drawing without values, so it is made once and reused by each redraw.
 */
const CORD = html`
  <svg class="icon" viewBox="0 0 120 44" aria-hidden="true">
    <path d="M0 20c14 14 30 14 44 12M120 20c-14 14-30 14-44 12" opacity=".55" />
    <path d="M60 25c-5-6-9-9-14-9a8 8 0 0 0 0 16c6 0 10-3 14-7s9-9 14-9a8 8 0 0 1 0 16c-6 0-10-3-14-7z" />
  </svg>
`

/**
 * The arm is one path stroked twice, 5.5 wide in a dark tone and then 3 wide in a light one, which
 * leaves a rim of 1.25 on either side. The order matters, as the later stroke lies on top.
 */
const ARM = html`
  <svg class="icon listen-arm" viewBox="0 0 90 220" aria-hidden="true">
    <circle cx="62" cy="34" r="21" fill="var(--t-surface)" stroke="var(--t-line)" />
    <path d="M64 8 62 34l2 96c0 16-4 26-16 38l-12 12" stroke="#9b7a45" stroke-width="5.5" />
    <path d="M64 8 62 34l2 96c0 16-4 26-16 38l-12 12" stroke="#ecd3a0" stroke-width="3" />
    <rect x="56" y="2" width="16" height="13" rx="3" fill="#3b3740" stroke="none" />
    <circle cx="62" cy="34" r="9" fill="#d9b878" stroke="#9b7a45" stroke-width="1" />
    <circle cx="62" cy="34" r="2.5" fill="#fbf0d6" stroke="none" />
    <g transform="rotate(45 30 186)" stroke="none">
      <rect x="22" y="172" width="16" height="28" rx="4" fill="#f6efe2" />
      <circle cx="30" cy="193" r="2.4" fill="var(--t-lamp)" />
    </g>
  </svg>
`

const personHtml = ({ name, face }: Person) =>
  html`<span class="listen-person">${face}<span class="cut">${name}</span></span>`

/**
 * Without an artist, the subtitle tells whether the song can be played here or is just a link.
 */
const songTexts = ({ title, artist, audio }: ListenTrack) => ({
  title,
  subtitle: artist || (audio ? '本地歌曲' : '链接分享 · 尚未添加音频'),
})

/** The line that is sung, or what stands in its place. */
const lyricLine = (player: Player): { text: string; isSung?: boolean } => {
  const lyrics = player.lyrics()
  if (lyrics.timed) {
    // There may be no line at this index, as before the first one is sung; then the intro text is
    // shown. A timed line with empty text becomes a note sign and does not count as sung, so it
    // misses the sung style.
    const line = lyrics.lines[currentLyricIndex(lyrics, player.seconds())]
    return line ? { text: line.text || '♪', isSung: Boolean(line.text) } : { text: '前奏 · 等下一句' }
  }
  // Lyrics without times cannot follow the song, so the text invites a tap, which opens the
  // picker.
  if (lyrics.lines.length) return { text: '已附歌词 · 点这里选一句' }
  return { text: player.current() ? '还没有歌词 · 点这里补上' : '导入音频和同名 LRC，歌词会自动配对' }
}

const linkHelpHtml = (track: ListenTrack, actions: ListenActions) => html`
  <div class="listen-link-help">
    <p class="note">这是一条歌曲网页链接，还没有可播放的音频。添加音频后，就能在这里一起听。</p>
    <button class="chip" @click=${() => actions.addAudio(track)}>＋ 添加音频</button>
    ${track.link ? html`<button class="chip" @click=${() => actions.openLink(track.link)}>打开原歌曲 ↗</button>` : nothing}
    <p class="small">链接不自带歌词，可点下方补充。</p>
  </div>
`

const progressHtml = (player: Player) => {
  // Both are 0 while no audio is loaded, and the duration stays 0 until it is known.
  const seconds = player.seconds()
  const duration = player.duration()
  // At 50 of 200 seconds, --at is 25%. With a duration of 0 the && yields 0 rather than dividing,
  // and the slider gets a maximum of 1 and is disabled. live() compares with the slider's real
  // value, which dragging changes behind lit-html's back. One decimal matches the step of 0.1, so
  // 12.34 becomes 12.3.
  return html`
    <div class="listen-progress small figures">
      <time>${formatPlayTime(seconds)}</time>
      <input
        class="slider"
        type="range"
        step="0.1"
        aria-label="播放进度"
        max=${duration || 1}
        .value=${live(seconds.toFixed(1))}
        style="--at: ${duration && (seconds / duration) * 100}%"
        ?disabled=${!duration}
        @input=${({ target }: Event) => player.seek((target as HTMLInputElement).valueAsNumber)}
      />
      <time>${formatPlayTime(duration)}</time>
    </div>
  `
}

const playButtonHtml = (player: Player, actions: ListenActions) => {
  const track = player.current()
  // For a link the button adds audio instead of playing. With no track at all, the ordinary button
  // below is shown disabled.
  if (track && !track.audio) {
    return html`<button class="icon-button listen-play adds" aria-label="添加音频后播放" @click=${() => actions.addAudio(track)}>添加<br />音频</button>`
  }
  // Chosen anew on each redraw, so label, icon and click handler agree. play and pause are passed
  // as bare listeners and ignore the click event they receive.
  const playing = player.isPlaying()
  return html`
    <button class="icon-button listen-play" aria-label=${playing ? '暂停' : '播放'} ?disabled=${!track} @click=${playing ? player.pause : player.play}>
      ${icon(playing ? 'pause' : 'play')}
    </button>
  `
}

const controlsHtml = ({ player, state }: Listening, actions: ListenActions) => {
  // One share at a time: while sending holds a controller, both share buttons are off, as they are
  // without a song.
  const cannotShare = !player.current() || Boolean(state.sending)
  // Previous and next are off for a link too, because stepTrack goes through songs with audio and
  // a link has no place among them.
  const isSilent = !player.current()?.audio
  return html`
    <div class="listen-controls">
      <button class="icon-button" aria-label="分享歌曲给 TA" ?disabled=${cannotShare} @click=${() => actions.share('share')}>${icon('share')}</button>
      <button class="icon-button" aria-label="上一首" ?disabled=${isSilent} @click=${() => player.stepTrack(-1)}>${icon('previous')}</button>
      ${playButtonHtml(player, actions)}
      <button class="icon-button" aria-label="下一首" ?disabled=${isSilent} @click=${() => player.stepTrack(1)}>${icon('skip')}</button>
      <button class="icon-button listen-mark" aria-label="标记这一句" ?disabled=${cannotShare} @click=${() => actions.share('mark')}>${icon('quote')}<span>这句</span></button>
    </div>
  `
}

const composeHtml = ({ state, redraw }: Listening, actions: ListenActions) => {
  const type = ({ target }: Event) => {
    // The draft lives in the shared state, so it survives redraws and startAnew can clear it. The
    // redraw updates the look of the send button: a draft of spaces alone does not give it
    // has-text.
    state.draft = (target as HTMLInputElement).value
    redraw()
  }
  const send = (event: SubmitEvent) => {
    // Keeps the browser from submitting the form and loading a new page.
    event.preventDefault()
    const form = event.target as HTMLFormElement
    // Takes the focus away, which puts the on-screen keyboard down. Only the kind is passed on, as
    // the text is already in state.draft.
    form.querySelector('input')!.blur()
    actions.share('chat')
  }
  // live() checks the input's real value, so clearing the draft also empties a field the user has
  // typed in.
  return html`
    <form class="listen-compose" @submit=${send}>
      <input maxlength="2000" placeholder="这首歌，让你想到了什么…" aria-label="一起听聊天输入框" enterkeyhint="send" .value=${live(state.draft)} @input=${type} />
      <button class="send ${state.draft.trim() && !state.sending ? 'has-text' : ''}" aria-label="发送" ?disabled=${Boolean(state.sending)}>${icon('send')}</button>
    </form>
  `
}

export const listenScreenHtml = (listening: Listening, { user, role }: People, actions: ListenActions) => {
  const { player, state } = listening
  const track = player.current()
  // Without a song, the title and subtitle come from noSong, which the song editor changes after a
  // deletion.
  const { title, subtitle } = track ? songTexts(track) : state.noSong
  const lyric = lyricLine(player)
  const isLink = track && !track.audio
  // The listen-floats element has no template content, so a redraw leaves nodes that were added to
  // it by other code in place.
  return html`
    ${track?.cover ? html`<img class="listen-air" src=${track.cover} alt="" />` : nothing}
    <header class="listen-head">
      <button class="icon-button" data-close aria-label="收起一起听">${icon('down')}</button>
      <div><p>JUST US &amp; THE MUSIC</p><h1>一起听</h1></div>
      <button class="listen-end" @click=${actions.end}>结束</button>
    </header>
    <div class="listen-people">${personHtml(user)}<span class="sign">∞${CORD}</span>${personHtml(role)}</div>
    <p class="listen-with cut">和 ${role.name}，分享同一首歌</p>
    <div class="listen-stage ${player.isPlaying() ? 'playing' : ''} ${isLink ? 'of-link' : ''}">
      <div class="listen-deck"><div class="listen-record">${coverHtml(track, '歌曲封面')}</div>${ARM}</div>
      <div class="listen-floats" aria-hidden="true"></div>
    </div>
    <div class="listen-song">
      <div><h2 class="say cut ${track ? '' : 'invites'}">${title}</h2><p class="note cut">${subtitle}</p></div>
      <button class="chip" @click=${actions.showLibrary}>${icon('songs')}歌库</button>
    </div>
    ${isLink ? linkHelpHtml(track, actions) : nothing}
    <button class="listen-lyric ${lyric.isSung ? 'sung' : ''}" @click=${actions.showLyrics}><span>${lyric.text}</span></button>
    ${progressHtml(player)}
    ${controlsHtml(listening, actions)}
    <p class="listen-reply" role="status">${state.reply}</p>
    ${composeHtml(listening, actions)}
  `
}

/**
 * Opening returns to the session that is still running, while the close button ends it. The text
 * also covers the moment without a song, though the bar is hidden then.
 */
export const miniBarHtml = (player: Player, actions: ListenActions) => {
  const track = player.current()
  const playing = player.isPlaying()
  return html`
    <button class=${playing ? 'playing' : ''} aria-label="回到一起听" @click=${actions.open}>
      <span class="listen-record">${coverHtml(track)}</span>
      <span class="cut">${track ? `${playing ? '正在听' : '一起听'} · ${track.title}` : '回到一起听'}</span>
    </button>
    <button class="icon-button sign" aria-label="结束一起听" @click=${actions.end}>×${icon('close')}</button>
  `
}
