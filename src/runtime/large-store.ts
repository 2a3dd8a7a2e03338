import type { Directory, Encoding } from '@capacitor/filesystem'

/** Long texts: files in the Android app, preferences elsewhere. */
export interface LargeStore {
  readonly enabled: boolean
  getText(key: string): Promise<string | null>
  setText(key: string, text: string): Promise<void>
  getJson(key: string): Promise<unknown>
  /** Writes a file in chunks that the bridge can carry. */
  writeLargeFile(options: {
    path: string
    data: string
    directory: Directory
    encoding?: Encoding
    recursive?: boolean
  }): Promise<void>
  moveLegacyKeyToFile(key: string): Promise<boolean>
  pathOf(key: string): string
}
