import { roomForNews } from '#src/relations/memory/memory-rules'
import type { MemoryEntry } from '#src/relations/types'
import { cutText, oneLine } from '#src/runtime/basics/text-rules'
import type { CityScene, CityState, SceneMessage } from '../types'
import { changeScene, findScene, toldSpeaker } from './scene-rules'

const CHUNK_LENGTH = 430

const headerOf = (placeName: string, continued: boolean) => `【小城现场·${placeName}${continued ? '（续）' : ''}】`

/** The user may have rewritten the entry: only a header of ours comes off. */
const bodyOf = (content: string) => content.replace(/^【小城现场·.*】(?:\n|$)/, '')

const piecesOf = (line: string, limit: number): string[] => {
  const pieces: string[] = []
  for (let rest = line; rest; rest = rest.slice(pieces[pieces.length - 1]!.length)) {
    pieces.push(cutText(rest, limit) || rest.slice(0, limit))
  }
  return pieces
}

/** Packs the lines into texts of limited length; a line is parted only when it is too long by itself. */
export const chunkSceneLines = (text: string, limit = CHUNK_LENGTH): string[] => {
  const chunks: string[] = []
  for (const piece of text.split('\n').flatMap((line) => piecesOf(line, limit))) {
    const last = chunks[chunks.length - 1]
    if (last !== undefined && last.length + 1 + piece.length <= limit) chunks[chunks.length - 1] = `${last}\n${piece}`
    else chunks.push(piece)
  }
  return chunks
}

/** Who has spoken but the listener and the user. A name that is one of theirs too is left out. */
const namesOfOthers = ({ messages }: CityScene, listener: string): string[] => {
  const namesOf = (isUs: boolean) =>
    messages.filter(({ speaker }) => (speaker === 'user' || speaker === listener) === isUs).map(({ name }) => name)
  const ours = namesOf(true)
  return [...new Set(namesOf(false))].filter((name) => !ours.includes(name))
}

export interface SceneMemories {
  /** The town, in which scenes note whose memory is full. */
  state: CityState
  /** All memory entries of all roles, with what was heard. The very list when nothing was. */
  entries: MemoryEntry[]
}

export interface Remembering {
  newId(): string
  now: number
  /** As the listener reads it. */
  placeName(placeId: string, listener: string): string
}

/** What was said since `before` becomes part of the memory of everyone who heard it. */
export const rememberScenes = (
  state: CityState,
  before: CityState,
  entries: MemoryEntry[],
  { newId, now, placeName }: Remembering,
): SceneMemories => {
  let next = state
  let all = entries

  const hear = (scene: CityScene, listener: string, text: string) => {
    const fields = {
      characterId: listener,
      citySceneId: scene.id,
      source: 'assistant' as const,
      heardFrom: namesOfOthers(scene, listener),
    }
    const place = placeName(scene.placeId, listener)
    const own = all.filter(({ characterId, citySceneId }) => characterId === listener && citySceneId === scene.id)
    const last = own[own.length - 1]
    const longer = last && `${bodyOf(last.content)}\n${text}`
    if (last && longer!.length <= CHUNK_LENGTH) {
      const { heardFrom } = fields
      const entry = { ...last, heardFrom, content: `${headerOf(place, own.length > 1)}\n${longer}`, updatedAt: now }
      all = all.map((one) => (one === last ? entry : one))
      return
    }
    let room = roomForNews(all.filter(({ characterId }) => characterId === listener))
    for (const [at, chunk] of chunkSceneLines(text).entries()) {
      if (room-- <= 0) {
        const skip = (one: CityScene) => ({ ...one, memorySkipped: { ...one.memorySkipped, [listener]: true } })
        next = changeScene(next, scene.id, skip)
        return
      }
      const content = `${headerOf(place, own.length + at > 0)}\n${chunk}`
      const entry = { id: newId(), ...fields, content, createdAt: now }
      all = [...all, entry]
    }
  }

  for (const scene of state.scenes) {
    const old = findScene(before, scene.id)
    if (old?.messages === scene.messages) continue
    const known = new Set(old?.messages.map(({ id }) => id))
    const fresh = scene.messages.filter(({ id }) => !known.has(id))
    for (const listener of new Set(fresh.flatMap(({ audience }) => audience))) {
      const heard = ({ audience }: SceneMessage) => audience.includes(listener)
      // One line each: further ones would read as if somebody else had said them.
      const lines = fresh.filter(heard).map((message) => `${toldSpeaker(message)}：${oneLine(message.content)}`)
      if (listener !== 'user') hear(scene, listener, lines.join('\n'))
    }
  }

  return { state: next, entries: all }
}
