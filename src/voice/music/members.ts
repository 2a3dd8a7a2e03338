import { shortText, textOf } from '#src/runtime/basics/value-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { FavoriteSong } from '../types'

const MOST_SONGS = 200

/** The songs that the user likes: a list for themselves, which no role reads. */
export const createMusicMembers = (rt: Runtime) => ({
  async addFavoriteSong(song: { title: string; artist?: string }): Promise<{ ok: true; entry: FavoriteSong }> {
    const title = shortText(song.title, 60)
    if (!title) throw new Error('歌名不能为空')
    const entry = { id: rt.newId(), title, artist: shortText(song.artist, 40), createdAt: rt.phone.clock.now() }
    const settings = rt.records.settings()
    settings.favoriteSongs = [...settings.favoriteSongs, entry].slice(-MOST_SONGS)
    await rt.records.persistSettings()
    return { ok: true, entry: { ...entry } }
  },

  /** The newest first. */
  getFavoriteSongs: (): FavoriteSong[] =>
    rt.records
      .settings()
      .favoriteSongs.map((song) => ({ ...song }))
      .sort((a, b) => b.createdAt - a.createdAt),

  async deleteFavoriteSong(id: string): Promise<{ ok: true }> {
    const settings = rt.records.settings()
    settings.favoriteSongs = settings.favoriteSongs.filter((song) => song.id !== textOf(id))
    await rt.records.persistSettings()
    return { ok: true }
  },
})
