import { mkdirSync, mkdtempSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import type { Clock, PlatformName } from '#src/platform/phone'

/** What a phone keeps when the app ends or the power goes: a folder of real files. */
export interface Device {
  platform: PlatformName
  folder: string
  clock: Clock
}

let allTemporary: string | undefined

/** A fresh folder that goes when the process ends. */
export const temporaryFolder = (): string => {
  if (!allTemporary) {
    const folder = mkdtempSync(join(tmpdir(), 'phones-'))
    process.once('exit', () => rmSync(folder, { recursive: true, force: true }))
    allTemporary = folder
  }
  return mkdtempSync(join(allTemporary, 'phone-'))
}

export const readOrNull = (file: string): string | null => {
  try {
    return readFileSync(file, 'utf8')
  } catch {
    return null
  }
}

/** The file has either its old text or the new one, whenever the power goes. */
export const replaceFile = (file: string, text: string): void => {
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(`${file}.new`, text)
  renameSync(`${file}.new`, file)
}

export interface Remembered<Value> {
  get(): Value
  set(value: Value): void
}

/** What a plugin remembers beyond the life of the app. */
export const remembered = <Value>(device: Device, name: string, initial: Value): Remembered<Value> => {
  const file = join(device.folder, 'plugins', `${name}.json`)
  return {
    get: () => JSON.parse(readOrNull(file) ?? JSON.stringify(initial)),
    set: (value) => replaceFile(file, JSON.stringify(value)),
  }
}
