import { createDatabase } from '#src/platform/database'
import { randomUuid } from '#src/runtime/basics/uuid-rules'
import { shortText } from '#src/runtime/basics/value-rules'
import { readFileBytes, readPicture, readTextFile } from '#src/ui/controls/files'
import { phone } from '#src/ui/phone'
import { parseId3Tags, type SongTags } from '../../music/id3-rules'
import { LYRICS_MAX_CHARS, NAME_MAX_CHARS } from '../../music/song-card-rules'
import type { ListenTrack } from '../../types'

const MB = 1024 * 1024
const AUDIO_MAX_BYTES = 150 * MB
const COVER_MAX_BYTES = 15 * MB
const LYRICS_MAX_BYTES = 200_000

const database = createDatabase('vemo-listen-library', { tracks: { keyPath: 'id' } })

/** The oldest first. */
export const listTracks = async (): Promise<ListenTrack[]> => {
  const tracks: ListenTrack[] = await database((db) => db.getAll('tracks'))
  return tracks.sort((a, b) => (a.createdAt || 0) - (b.createdAt || 0) || a.id.localeCompare(b.id))
}

/** A web view tells of a full phone in English, or without any words. */
const tellUnsaved = (cause: unknown): never => {
  console.warn('[一起听]', cause)
  throw new Error('歌曲保存失败，请检查手机剩余空间')
}

export const saveTrack = async (track: ListenTrack): Promise<void> => {
  await database((db) => db.put('tracks', track)).catch(tellUnsaved)
}

export const deleteTrack = (id: string): Promise<void> => database((db) => db.delete('tracks', id)).catch(tellUnsaved)

export const newTrack = (): ListenTrack => ({
  id: randomUuid(phone()),
  title: '',
  artist: '',
  lyrics: '',
  link: '',
  cover: '',
  createdAt: Date.now(),
})

/** Small enough for a song card to carry. */
export const makeSongCover = async (picture?: Blob): Promise<string> => {
  if (!picture || picture.size > COVER_MAX_BYTES) throw new Error('封面请选小于 15 MB 的图片')
  return readPicture(picture, { maxSide: 360, quality: 0.75, square: 'middle' }, '封面图片无法读取')
}

export const readLyricsFile = async (file: File, tooLarge: string): Promise<string> => {
  if (file.size > LYRICS_MAX_BYTES) throw new Error(tooLarge)
  return shortText(await readTextFile(file), LYRICS_MAX_CHARS)
}

export const requireAudioFits = (file: File, tooLarge = '单首音频请小于 150 MB'): void => {
  if (file.size > AUDIO_MAX_BYTES) throw new Error(tooLarge)
}

const readId3Tags = (file: File): Promise<SongTags> =>
  readFileBytes(file.slice(0, 4 * MB)).then(
    (start) => parseId3Tags(new Uint8Array(start)),
    () => ({}),
  )

const baseName = (name: string): string => name.replace(/\.\w+$/, '')

/** Saves the track with this audio. The file's tags fill in what the track lacks. */
export const attachTrackAudio = async (track: ListenTrack, file: File): Promise<ListenTrack> => {
  requireAudioFits(file)
  const tags = await readId3Tags(file)
  const attached = {
    ...track,
    title: track.title || shortText(tags.title || baseName(file.name).trim() || file.name, NAME_MAX_CHARS),
    artist: track.artist || shortText(tags.artist, NAME_MAX_CHARS),
    lyrics: track.lyrics || shortText(tags.lyrics, LYRICS_MAX_CHARS),
    cover: track.cover || (await makeSongCover(tags.coverBlob).catch(() => '')),
    audio: file,
    filename: file.name,
  }
  await saveTrack(attached)
  return attached
}

const songFileKey = (name: string): string => baseName(name).normalize('NFC').trim().toLowerCase()

const isLyricsFile = ({ name }: File): boolean => /\.(?:lrc|txt)$/i.test(name)

const isAudioFile = (file: File): boolean =>
  !isLyricsFile(file) && (file.type.startsWith('audio/') || /\.(?:mp3|m4a|wav|aac|flac|ogg|aiff)$/i.test(file.name))

/** False for a file that the library has already. */
const importAudio = async (file: File, known: ListenTrack[]): Promise<boolean> => {
  requireAudioFits(file, '超过 150 MB')
  if (known.some(({ filename, audio }) => filename === file.name && audio?.size === file.size)) return false
  known.push(await attachTrackAudio(newTrack(), file))
  return true
}

const importLyrics = async (file: File, fallbackId: string | undefined): Promise<boolean> => {
  const lyrics = await readLyricsFile(file, '歌词文件超过 200 KB')
  // Read anew: a song may have been edited or deleted while the import ran.
  const tracks = await listTracks()
  const namesakes = tracks.filter(({ filename, title }) => songFileKey(filename || title) === songFileKey(file.name))
  const target = namesakes.length === 1 ? namesakes[0] : tracks.find(({ id }) => id === fallbackId)
  if (!target) throw new Error('未找到唯一同名歌曲，请在歌曲信息里添加歌词')
  await saveTrack({ ...target, lyrics })
  return true
}

/**
 * Takes in songs, then pairs lyrics with them by name; lyrics that come alone and fit no name go to the current
 * track. Answers what came of it, with a line for each file that failed.
 */
export const importSongFiles = async (files: File[], currentId?: string): Promise<string> => {
  const failures: string[] = []
  const countTaken = async (chosen: File[], take: (file: File) => Promise<boolean>): Promise<number> => {
    let count = 0
    for (const file of chosen) {
      try {
        if (await take(file)) count += 1
      } catch (error) {
        failures.push(`${file.name}：${(error as Error).message}`)
      }
    }
    return count
  }
  const audios = files.filter(isAudioFile)
  const lyrics = files.filter(isLyricsFile)
  const comeAlone = !audios.length && lyrics.length === 1
  const known = await listTracks()
  const added = await countTaken(audios, (file) => importAudio(file, known))
  const paired = await countTaken(lyrics, (file) => importLyrics(file, comeAlone ? currentId : undefined))
  return `加入 ${added} 首歌，配好 ${paired} 份歌词。${failures.join('；')}`
}
