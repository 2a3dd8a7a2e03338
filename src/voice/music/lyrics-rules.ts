import { numberOf, shortText } from '#src/runtime/basics/value-rules'
import type { ListenTrack, SongCard } from '../types'
import { LYRICS_MAX_CHARS, normalizeSongCard } from './song-card-rules'

export interface ParsedLyrics {
  /** Then every line has a time, and they stand in its order. */
  timed: boolean
  lines: { time: number | null; text: string }[]
}

const STAMP = /\[(\d{1,3}):(\d{2})(?:[.:](\d{1,3}))?\]/g

/** A bracket that never closes is matched too, so that a line of them is read once and not once for each. */
const withoutBrackets = (line: string): string =>
  line.replace(/\[[^\]]*(\]|$)/g, (span, closed) => (closed ? '' : span)).trim()

/** Reads LRC or plain text. */
export const parseLyrics = (lyrics: unknown): ParsedLyrics => {
  const whole = shortText(lyrics, LYRICS_MAX_CHARS)
  const offset = numberOf(whole.match(/\[offset:([+-]?\d+)\]/i)?.[1]) / 1000
  const untimed: ParsedLyrics['lines'] = []
  const textsAt = new Map<number, string[]>()
  for (const line of whole.split(/\r?\n/)) {
    const stamps = [...line.matchAll(STAMP)]
    const text = withoutBrackets(line)
    if (text && !stamps.length) untimed.push({ time: null, text })
    for (const [, minutes, seconds, fraction = '0'] of stamps) {
      if (Number(seconds) >= 60) continue
      const time = Math.max(0, Number(minutes) * 60 + Number(`${seconds}.${fraction}`) + offset)
      textsAt.set(time, [...(textsAt.get(time) ?? []), text])
    }
  }
  if (!textsAt.size) return { timed: false, lines: untimed }
  const lines = [...textsAt].sort(([a], [b]) => a - b).map(([time, texts]) => ({ time, text: texts.join(' / ') }))
  return { timed: true, lines }
}

/** The line that is sung at that moment; -1 before the first, and where lines have no times. */
export const currentLyricIndex = ({ lines }: ParsedLyrics, seconds: number): number =>
  lines.filter(({ time }) => time !== null && time <= seconds).length - 1

interface Moment extends Partial<Pick<SongCard, 'seconds' | 'kind' | 'playing'>> {
  /** The line that was picked; without one, the line at `seconds`. */
  selected?: number
}

export const songCardFromTrack = (
  track: ListenTrack,
  { seconds = null, kind = 'share', selected = -1, playing = false }: Moment = {},
): SongCard | null => {
  const lyrics = parseLyrics(track.lyrics)
  const marked = selected < 0 && seconds !== null ? currentLyricIndex(lyrics, seconds) : selected
  const texts = lyrics.lines.map(({ text }) => text)
  const surrounding = marked < 0 ? '' : texts.slice(Math.max(0, marked - 1), marked + 2).join('\n')
  return normalizeSongCard({ ...track, trackId: track.id, kind, seconds, playing, line: texts[marked], surrounding })
}
