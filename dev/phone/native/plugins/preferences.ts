/*
 * Keeps the app's preferences as files in a folder of the simulated phone. One function turns a
 * key into a file name and the listing decodes names back into keys, so the two must stay each
 * other's inverse.
 */
import { mkdirSync, readdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import type { PreferencesPlugin } from '@capacitor/preferences'
import { type Device, readOrNull, replaceFile } from '../device'
import { type NativePlugin, refuse } from '../plugin'

/** One file for each key. A value is either the old one or the new one, never a part. */
export const createPreferences = (device: Device): NativePlugin<PreferencesPlugin> => {
  const folder = join(device.folder, 'preferences')
  mkdirSync(folder, { recursive: true })
  // Encoding makes one plain file name of a key with a slash: "a/b" becomes "a%2Fb".
  const fileOf = (key: string) => join(folder, encodeURIComponent(key || refuse('Must provide key')))
  const keys = () =>
    readdirSync(folder)
      .filter((name) => !name.endsWith('.new'))
      .map(decodeURIComponent)
  return {
    configure: () => {},
    get: ({ key }) => ({ value: readOrNull(fileOf(key)) }),
    set: ({ key, value }) => replaceFile(fileOf(key), value),
    // With `force`, removing a key that was never set is no error.
    remove: ({ key }) => rmSync(fileOf(key), { force: true }),
    keys: () => ({ keys: keys() }),
    clear: () => {
      for (const key of keys()) rmSync(fileOf(key))
    },
  }
}
