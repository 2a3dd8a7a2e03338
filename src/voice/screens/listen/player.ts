/*
 * Keeps the list of tracks, the current song with its parsed lyrics, and a single Audio element.
 * loadTrack changes song and sound together, while show changes just the song's details. Element
 * events and song changes call changed, so the screen reads fresh values through the getters.
 */
import { playAlone, stopSound } from '#src/ui/one-sound'
import { parseLyrics } from '../../music/lyrics-rules'
import type { ListenTrack } from '../../types'
import { listTracks } from './song-library'

const AUDIO_EVENTS = ['timeupdate', 'loadedmetadata', 'play', 'pause', 'seeked', 'durationchange']

export type Player = ReturnType<typeof createPlayer>

/** The library, the one song on the record, and its sound. */
export const createPlayer = ({ changed, say }: { changed(): void; say(text: string): void }) => {
  const audio = new Audio()
  audio.preload = 'metadata'
  let tracks: ListenTrack[] = []
  let current: ListenTrack | undefined
  let lyrics = parseLyrics('')
  // The object URL of the loaded audio, set only for a track that has some. The getters check it,
  // so a link reports 0 seconds and is not playing.
  let address = ''

  /** Takes the track's words and cover, and leaves the sound alone. */
  const show = (track: ListenTrack | undefined): void => {
    current = track
    lyrics = parseLyrics(track?.lyrics)
    changed()
  }

  const play = (): void => {
    audio.play().catch((error) => {
      // A pause, or another song, came before the first sound.
      if (error.name !== 'AbortError') say('这首歌暂时播放不了，请确认是可播放的 MP3、M4A 或 WAV 音频文件。')
    })
  }

  /** Without a track the record is empty. */
  const loadTrack = (track: ListenTrack | undefined, autoplay = false): void => {
    // The old source is stopped and detached before its URL is revoked. Without the revoking, each
    // loaded file would stay in memory for the life of the page.
    stopSound(audio)
    audio.removeAttribute('src')
    audio.load()
    URL.revokeObjectURL(address)
    address = track?.audio ? URL.createObjectURL(track.audio) : ''
    if (address) audio.src = address
    show(track)
    if (autoplay && address) play()
  }

  const stepTrack = (step: 1 | -1): void => {
    const playable = tracks.filter((track) => track.audio)
    const at = playable.findIndex(({ id }) => id === current?.id)
    // Wraps at both ends: with 3 playable songs, stepping back from 0 gives (0 - 1 + 3) % 3 = 2.
    // With none, the index is NaN and nothing happens. A single song starts again.
    const next = playable[(at + step + playable.length) % playable.length]
    if (next) loadTrack(next, true)
  }

  const duration = (): number => (address && Number.isFinite(audio.duration) ? audio.duration : 0)

  for (const name of AUDIO_EVENTS) audio.addEventListener(name, changed)
  audio.addEventListener('play', playAlone)
  audio.addEventListener('ended', () => stepTrack(1))
  audio.addEventListener('error', () => {
    if (!address) return
    audio.pause()
    say('音频无法解码，请换一个可播放的文件；音乐 App 的加密缓存不能直接播放。')
  })

  return {
    tracks: () => tracks,
    find: (id: string | undefined) => tracks.find((track) => track.id === id),
    current: () => current,
    lyrics: () => lyrics,
    isPlaying: () => Boolean(address) && !audio.paused && !audio.ended,
    seconds: () => (address ? audio.currentTime : 0),
    /** 0 until it is known. */
    duration,
    async reloadLibrary(): Promise<void> {
      // current still holds the old object until show or loadTrack is called.
      tracks = await listTracks()
    },
    show,
    loadTrack,
    stepTrack,
    play,
    pause: () => stopSound(audio),
    seek(seconds: number): void {
      if (duration()) audio.currentTime = seconds
    },
  }
}
