/*
 * Hands native events to the page's listeners, grouped by plugin and event name. An event marked
 * `kept` that finds no listener waits here for the first one to come.
 */
import type { NativeEvent } from './native/system'

type Listener = (data: unknown) => void

/** The page's side of plugin events. */
export const createPluginEvents = () => {
  const listeners = new Map<string, Set<Listener>>()
  const waiting = new Map<string, unknown[]>()
  return {
    deliver: ({ plugin, name, data, kept }: NativeEvent) => {
      const key = `${plugin} ${name}`
      const hearing = listeners.get(key)
      // Loops over a copy, so a listener may remove itself or add another meanwhile.
      if (hearing?.size) for (const listener of [...hearing]) listener(data)
      else if (kept) waiting.set(key, [...(waiting.get(key) ?? []), data])
    },
    listen: (plugin: string, name: string, listener: Listener): (() => void) => {
      const key = `${plugin} ${name}`
      const hearing = listeners.get(key) ?? new Set()
      listeners.set(key, hearing.add(listener))
      // The first listener gets the waiting events in their order; a later one finds none.
      for (const data of waiting.get(key) ?? []) listener(data)
      waiting.delete(key)
      return () => {
        hearing.delete(listener)
      }
    },
    count: () => [...listeners.values()].reduce((sum, { size }) => sum + size, 0),
    forget: (plugin: string) => {
      // The blank ends the plugin's name, so forgetting "Voice" spares "VoiceNotes".
      for (const key of listeners.keys()) if (key.startsWith(`${plugin} `)) listeners.delete(key)
    },
  }
}

export type PluginEvents = ReturnType<typeof createPluginEvents>
