interface Song {
  title: string
  artist: string
  position: string
  markedLine?: string
  lyrics: string
}

const WITH_SONG = /^(.*?)\n\n【一起听 · 用户分享的歌曲资料】(.*?)\n(\{[^\n]*\})/s

/** The longest line of the lyrics, which is seldom a credit or a hum. */
const bestLineOf = ({ lyrics }: Song) =>
  lyrics.startsWith('未提供歌词')
    ? undefined
    : lyrics
        .split('\n')
        .map((line) => line.replace(/\[.*?\]/g, '').trim())
        .sort((a, b) => b.length - a.length)[0]
        ?.slice(0, 24)

const linesFor = (words: string, song: Song, isMarked: boolean): string[] => {
  const line = song.markedLine?.slice(0, 24)
  if (isMarked && line) {
    return [`「${line}」……这句我也想留着。你听到这里，想起了什么？`, `你偏偏挑了「${line}」。我懂，听完这首再走。`]
  }
  if (isMarked) return [`${song.position}，这里还没有词。是哪一段旋律让你停下来的？`]
  if (!words.startsWith('分享歌曲《')) {
    return [`嗯，我在。以后看见《${song.title}》，我就会想起你这句话。`, `接着说，让《${song.title}》慢慢放着。`]
  }
  const best = bestLineOf(song)
  const named = `${song.artist && `${song.artist}的`}《${song.title}》`
  return [best ? `${named}，收到了。我最喜欢「${best}」这一句。` : `${named}，我记下了。还没看到歌词，你最喜欢哪一句？`]
}

/** A role speaks of the title and the words that it was given, and never of a sound. Nothing without a song. */
export const createSongPlay = () => {
  let turn = 0
  return (message: string): string | undefined => {
    const [, words = '', told = '', facts] = message.match(WITH_SONG) ?? []
    if (!facts) return undefined
    const lines = linesFor(words, JSON.parse(facts), told.includes('特意标记'))
    return lines[turn++ % lines.length]
  }
}
