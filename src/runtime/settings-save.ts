import type { Settings, SettingsPatch } from './types'

export type SaveSettings = (patch: SettingsPatch) => Promise<Settings>
