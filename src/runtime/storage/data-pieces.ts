import type { ChatMessage } from '#src/agent/types'
import { exchangeTexts } from '../basics/exchange-rules'
import { deepFreeze } from '../basics/frozen-rules'
import type { Runtime } from '../runtime'
import type { AgentDb } from '../types'
import { isLongMedia } from './media/media-rules'
import { cutIntoRuns, type Run } from './run-rules'
import { takeGently } from './take-gently'
import { jsonText } from './text-rules'

export const DB_STORE_KEY = 'morvik-agent-db-v1'

export interface DataPieces {
  /** Nothing when there are none. Only of pieces that make no sense is there a text: all that was found. */
  read(): Promise<{ text: string; value?: Record<string, unknown>; source: 'pieces' } | undefined>
  /** Stores the record as it is now. Messages and pictures are written only if the store does not hold them yet. */
  write(db: AgentDb): Promise<void>
}

/** So much text is made before it is handed over; all of it would need the room of the record once more. */
const HAND_OVER = 2_000_000

/**
 * The data record in a browser. Its messages lie in runs of some hundred, each under a key of its own, so that a save
 * costs what has changed. So does each picture or voice of the rest, and the record holds the key in its place.
 * A whole text under the record's own key is newer: an import has put it there, or an earlier version of the app.
 */
export const createDataPieces = (rt: Pick<Runtime, 'phone'>): DataPieces => {
  const many = () => rt.phone.preferences.many!
  const keyOf = (name: string | number) => `${DB_STORE_KEY}/${name}`
  const [recordKey, runsKey] = [keyOf('record'), keyOf('runs')]
  /** As the store holds them. */
  let stored: Run[] = []
  /** The key of each picture that the store holds. */
  let pictures = new Map<string, string>()
  /** What else lies under the keys of the pieces; unknown until somebody has looked. */
  let leftover: Set<string> | undefined
  let lastName = 0

  const storedKeys = () => [...stored.map(({ name }) => keyOf(name)), ...Array.from(pictures.values())]

  const lookAround = (keys: Iterable<string>) => {
    leftover = new Set(keys)
    for (const one of leftover) lastName = Math.max(lastName, Number(one.slice(keyOf('').length)) || 0)
    for (const used of [recordKey, runsKey, ...storedKeys()]) leftover.delete(used)
  }

  const readPictures = (record: Record<string, unknown>, texts: Map<string, string>) => {
    pictures = new Map()
    return exchangeTexts(record, (key) => {
      if (!key.startsWith(keyOf(''))) return key
      const picture = texts.get(key) ?? ''
      pictures.set(picture, key)
      return picture
    })
  }

  /** The record's text without its pictures, and the keys of these. */
  const takeOutPictures = (record: object) => {
    const keys = new Map<string, string>()
    const text = jsonText(
      exchangeTexts(record, (value) => {
        // Words that look like such a key lie apart too, or they would come back as a picture.
        if (!isLongMedia(value) && !value.startsWith(keyOf(''))) return value
        const key = keys.get(value) ?? pictures.get(value) ?? keyOf(++lastName)
        keys.set(value, key)
        return key
      }),
    )
    return { text, keys }
  }

  return {
    async read() {
      const texts = await many().read(keyOf(''))
      if (!texts.size) return undefined
      try {
        const value = readPictures(JSON.parse(texts.get(recordKey)!), texts)
        stored = JSON.parse(texts.get(runsKey)!).map((name: number): Run => {
          const text = texts.get(keyOf(name))!
          return { name, messages: JSON.parse(text), length: text.length }
        })
        value.messages = ([] as ChatMessage[]).concat(...stored.map(({ messages }) => messages))
        return { text: '', value, source: 'pieces' }
      } catch (error) {
        console.error('[storage] 分段数据不完整', error)
        stored = []
        pictures = new Map()
        return { text: Array.from(texts.values()).join('\n'), source: 'pieces' }
      } finally {
        lookAround(texts.keys())
      }
    },

    async write(db) {
      if (!leftover) lookAround((await rt.phone.preferences.keys()).filter((one) => one.startsWith(keyOf(''))))
      const unused = leftover!
      const record = takeOutPictures({ ...db, messages: [] })
      const runs = cutIntoRuns(db.messages, stored).map((run): Run => {
        if ('name' in run) return run
        lastName += 1
        return { name: lastName, messages: run, length: 0 }
      })
      let texts = new Map<string, string | null>()
      let made = 0
      const put = async (key: string, text: string) => {
        texts.set(key, text)
        made += text.length
        if (made < HAND_OVER || rt.phone.page.hidden()) return
        // Nothing names them yet: should the power go now, the record is still the old one.
        for (const one of texts.keys()) unused.add(one)
        await many().change(texts)
        texts = new Map()
        made = 0
      }

      const newPictures = Array.from(record.keys).filter(([picture]) => !pictures.has(picture))
      await takeGently(rt, newPictures, ([picture, key]) => put(key, picture))
      const fresh = runs.filter(({ length }) => !length)
      await takeGently(rt, fresh, async (run) => {
        const text = jsonText(deepFreeze(run.messages))
        run.length = text.length
        await put(keyOf(run.name), text)
      })

      const inUse = new Set([...runs.map(({ name }) => keyOf(name)), ...Array.from(record.keys.values())])
      const gone = [...unused, ...storedKeys()].filter((one) => !inUse.has(one))
      for (const one of [DB_STORE_KEY, ...gone]) texts.set(one, null)
      texts.set(recordKey, record.text).set(runsKey, JSON.stringify(runs.map(({ name }) => name)))
      await many().change(texts)
      stored = runs
      pictures = record.keys
      leftover = new Set()
    },
  }
}
