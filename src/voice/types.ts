/** A shared song, or one marked moment of it, on a message. */
export interface SongCard {
  trackId: string
  title: string
  artist: string
  link: string
  lyrics: string
  cover: string
  seconds: number | null
  line: string
  surrounding: string
  kind: 'share' | 'mark' | 'chat'
  playing: boolean
}

export interface FavoriteSong {
  id: string
  title: string
  artist: string
  createdAt: number
}

export interface RoleVoice {
  source: 'system' | 'elevenlabs' | 'minimax' | ''
  elevenVoiceId: string
  minimaxVoiceId: string
}
