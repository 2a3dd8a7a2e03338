import type { ChatMessage } from '#src/agent/types'
import { deepFreeze } from '../basics/frozen-rules'
import type { Runtime } from '../runtime'
import type { AgentDb } from '../types'
import { cutIntoRuns, type Run } from './run-rules'
import { takeGently } from './take-gently'
import { jsonText } from './text-rules'

export const DB_STORE_KEY = 'morvik-agent-db-v1'

export interface DataPieces {
  /** Nothing when there are none. Only of pieces that make no sense is there a text: all that was found. */
  read(): Promise<{ text: string; value?: Record<string, unknown>; source: 'pieces' } | undefined>
  /** Stores the record as it is now. Of the messages only those are written that the store does not hold yet. */
  write(db: AgentDb): Promise<void>
}

/** So much text is made before it is handed over; all of it would need the room of the record once more. */
const HAND_OVER = 2_000_000

/**
 * The data record in a browser. Its messages lie in runs of some hundred, each under a key of its own, so that a save
 * costs what has changed. A whole text under the record's own key is newer: an import has put it there, or an
 * earlier version of the app.
 */
export const createDataPieces = (rt: Pick<Runtime, 'phone'>): DataPieces => {
  const many = () => rt.phone.preferences.many!
  const keyOf = (name: string | number) => `${DB_STORE_KEY}/${name}`
  const [recordKey, runsKey] = [keyOf('record'), keyOf('runs')]
  /** As the store holds them. */
  let stored: Run[] = []
  /** What else lies under the keys of the pieces; unknown until somebody has looked. */
  let leftover: Set<string> | undefined
  let lastName = 0

  const lookAround = (keys: Iterable<string>) => {
    leftover = new Set(keys)
    for (const one of leftover) lastName = Math.max(lastName, Number(one.slice(keyOf('').length)) || 0)
    for (const used of [recordKey, runsKey, ...stored.map(({ name }) => keyOf(name))]) leftover.delete(used)
  }

  return {
    async read() {
      const texts = await many().read(keyOf(''))
      if (!texts.size) return undefined
      try {
        const value = JSON.parse(texts.get(recordKey)!)
        stored = JSON.parse(texts.get(runsKey)!).map((name: number): Run => {
          const text = texts.get(keyOf(name))!
          return { name, messages: JSON.parse(text), length: text.length }
        })
        value.messages = ([] as ChatMessage[]).concat(...stored.map(({ messages }) => messages))
        return { text: '', value, source: 'pieces' }
      } catch (error) {
        console.error('[storage] 分段数据不完整', error)
        stored = []
        return { text: Array.from(texts.values()).join('\n'), source: 'pieces' }
      } finally {
        lookAround(texts.keys())
      }
    },

    async write(db) {
      const record = jsonText({ ...db, messages: [] })
      const cut = cutIntoRuns(db.messages, stored)
      if (!leftover) lookAround((await rt.phone.preferences.keys()).filter((one) => one.startsWith(keyOf(''))))
      const unused = leftover!
      const runs: Run[] = []
      let texts = new Map<string, string | null>()
      let made = 0
      await takeGently(rt, cut, async (run) => {
        if ('name' in run) return void runs.push(run)
        lastName += 1
        const text = jsonText(deepFreeze(run))
        runs.push({ name: lastName, messages: run, length: text.length })
        texts.set(keyOf(lastName), text)
        made += text.length
        if (made < HAND_OVER || rt.phone.page.hidden()) return
        // Nothing names them yet: should the power go now, the record is still the old one.
        for (const one of texts.keys()) unused.add(one)
        await many().change(texts)
        texts = new Map()
        made = 0
      })

      const inUse = new Set(runs.map(({ name }) => keyOf(name)))
      const gone = [...unused, ...stored.map(({ name }) => keyOf(name))].filter((one) => !inUse.has(one))
      for (const one of [DB_STORE_KEY, ...gone]) texts.set(one, null)
      texts.set(recordKey, record).set(runsKey, JSON.stringify(runs.map(({ name }) => name)))
      await many().change(texts)
      stored = runs
      leftover = new Set()
    },
  }
}
