import { html } from 'lit-html'
import { spokenText } from '#src/agent/model/silence-rules'
import { drawOnce, selectElement } from '#src/ui/elements'
import { pages } from '#src/ui/pages'
import { songCardFromTrack } from '../../music/lyrics-rules'
import { formatPlayTime } from '../../music/song-card-rules'
import type { SongCard } from '../../types'
import type { Listening } from './listening'

const PIECES = /[^。！？\r\n]{1,42}[。！？]?/gu
const MOST_PIECES = 12
const FLOAT_GAP_S = 1.8
/** For a line whose animation never runs. */
const FLOAT_LIMIT_MS = 26_000

const wordsFor = ({ kind, title, line, seconds }: SongCard): string => {
  if (kind === 'share') return `分享歌曲《${title}》`
  return line ? '想和你说说这一句。' : `听到 ${formatPlayTime(seconds)}，想和你说说这里。`
}

const floatLayer = () => selectElement('.listen-floats')!

export const clearFloatingLines = (): void => {
  floatLayer().textContent = ''
}

/** Sends the current song, or a moment of it, to the role's chat. What both say floats over the record. */
export const createSharing = (listening: Listening, roleName: () => string) => {
  const { state, player, say } = listening
  let floated = 0

  const floatLines = (text: string, mine: boolean): void => {
    const pieces = (text.match(PIECES) ?? []).filter((piece) => piece.trim()).slice(0, MOST_PIECES)
    for (const [at, piece] of pieces.entries()) {
      const place = `top: ${8 + (floated++ % 4) * 24}%; animation-delay: ${at * FLOAT_GAP_S}s`
      const line = drawOnce(
        html`<span class="listen-float ${mine ? 'mine' : ''}" style=${place}>${mine ? '你' : roleName()}：${piece}</span>`,
      ).firstElementChild!
      floatLayer().append(line)
      line.addEventListener('animationend', () => line.remove())
      setTimeout(() => line.remove(), FLOAT_LIMIT_MS)
    }
  }

  return async (kind: SongCard['kind'], selected = -1): Promise<void> => {
    const track = player.current()
    const typed = state.draft.trim()
    if (state.sending || !track || (kind === 'chat' && !typed)) return
    const seconds = track.audio && kind !== 'share' ? player.seconds() : null
    const music = songCardFromTrack(track, { seconds, kind, selected, playing: player.isPlaying() })
    if (!music) throw new Error('请填写歌名')
    const message = typed || wordsFor(music)
    const counts = listening.watch()
    let saved = false
    state.sending = new AbortController()
    say('TA 正在看你分享的这一刻…')
    try {
      const { reply } = await pages.sayInChat({
        music,
        message,
        signal: state.sending.signal,
        onSaved() {
          if (!counts()) return
          saved = true
          if (state.draft.trim() === typed) state.draft = ''
          listening.redraw()
          floatLines(kind === 'mark' && music.line ? `「${music.line}」${typed}` : message, true)
        },
        onDelta: (_, text) => counts() && say(text),
      })
      if (!counts()) return
      const answer = spokenText(reply)
      say(answer || 'TA 已收到歌曲。')
      floatLines(answer, false)
    } catch (error) {
      if (!counts()) return
      say(`${saved ? '歌曲已记入聊天，TA 暂时没能回复。' : ''}${(error as Error).message || '发送失败，请稍后再试'}`)
    }
    state.sending = undefined
    listening.redraw()
  }
}
