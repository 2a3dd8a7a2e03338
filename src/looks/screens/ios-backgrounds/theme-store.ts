/*
 * Finds the current iPhone theme, and reads and writes the JSON maps in local storage that hold
 * settings by theme. A save replaces the whole map under its key, so callers build the new map
 * from a fresh read.
 */
import { recordOf } from '#src/runtime/basics/value-rules'
import { localStore, readStoredJson } from '#src/ui/stored/local-store'
import { isOffered } from '../../theme-rules'

export const currentIosTheme = (): string => {
  const worn = document.body.dataset.chatTheme ?? ''
  // A theme that ios does not offer is read as chatblue, so chatblue's settings apply.
  return isOffered(worn, 'ios') ? worn : 'chatblue'
}

export const readStoredMap = (key: string): Record<string, unknown> => recordOf(readStoredJson(key))

/** False when the storage is full. */
export const saveStoredMap = (key: string, map: Record<string, unknown>): boolean => {
  try {
    localStore.setItem(key, JSON.stringify(map))
    return true
  } catch {
    return false
  }
}

/** For maps that hold, theme by theme, an entry for each kind. */
export const readThemeEntry = (key: string, theme: string, kind: string): unknown =>
  recordOf(readStoredMap(key)[theme])[kind]

export const saveThemeEntry = (key: string, theme: string, kind: string, entry: unknown): boolean => {
  const map = readStoredMap(key)
  // Saving the entry me for one theme keeps its ai entry and the other themes.
  return saveStoredMap(key, { ...map, [theme]: { ...recordOf(map[theme]), [kind]: entry } })
}
