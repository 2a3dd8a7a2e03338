import type { ElevenLabsConfig, MinimaxConfig, MinimaxRegion } from '#src/platform/plugins/voice/vemo-voice'
import { agent, findRole } from '#src/ui/agent'
import { phone } from '#src/ui/phone'
import { localStore } from '#src/ui/stored/local-store'
import type { DialogueLanguage, RoleVoice, SpeechSource } from '../../types'

/** How this device reads aloud, and what the plugin has told of its services. It never tells a key. */
export const speechSettings = {
  ttsEnabled: false,
  /** The active role's source, as speech uses it. */
  ttsSource: 'system' as SpeechSource,
  ttsRate: 1,
  /** A voice of the web view; empty for its own choice. */
  ttsVoiceName: '',
  elevenLabsConfigured: false,
  elevenLabsModel: 'eleven_flash_v2_5',
  minimaxConfigured: false,
  minimaxModel: 'speech-2.8-turbo',
  minimaxRegion: 'cn' as MinimaxRegion,
  siliconFlowConfigured: false,
}

export const hasVoicePlugin = (): boolean => phone().hasPlugin('VemoVoice')

export const readReadingSettings = (): void => {
  speechSettings.ttsEnabled = localStore.getItem('tarsk_tts') === '1'
  speechSettings.ttsVoiceName = localStore.getItem('tarsk_tts_voice') ?? ''
  speechSettings.ttsRate = Number(localStore.getItem('tarsk_tts_rate')) || 1
}

export const dialogueLanguage = (): DialogueLanguage => {
  const language = agent().getSettings().character.dialogueLanguage
  return language === 'zh' || language === 'en' ? language : 'auto'
}

/** Of that role, else of the active one. */
export const roleVoice = (roleId?: string): RoleVoice => (findRole(roleId) ?? agent().getSettings()).character.voice

/** For the role that the voice was chosen for, and only while it is the active one. */
export const saveRoleVoice = async (change: Partial<RoleVoice>, roleId: string): Promise<void> => {
  if (roleId !== agent().getSettings().activeProfileId) throw new Error('角色已切换，声音没有保存')
  await agent().saveSettings({ character: { voice: { ...roleVoice(), ...change } } })
}

/** A plugin that does not answer has no key. */
const ask = async (method: 'getElevenLabsConfig' | 'getMinimaxConfig'): Promise<MinimaxConfig> => {
  const unknown = { configured: false }
  if (!hasVoicePlugin()) return unknown
  return phone()
    .plugins.VemoVoice[method]()
    .catch(() => unknown)
}

export const loadElevenLabsConfig = async (): Promise<ElevenLabsConfig> => {
  const config = await ask('getElevenLabsConfig')
  speechSettings.elevenLabsConfigured = config.configured
  speechSettings.elevenLabsModel = config.modelId || speechSettings.elevenLabsModel
  return config
}

export const loadMinimaxConfig = async (): Promise<MinimaxConfig> => {
  const config = await ask('getMinimaxConfig')
  speechSettings.minimaxConfigured = config.configured
  speechSettings.minimaxModel = config.modelId || speechSettings.minimaxModel
  speechSettings.minimaxRegion = config.region === 'global' ? 'global' : 'cn'
  return config
}

const SOURCES: SpeechSource[] = ['system', 'elevenlabs', 'minimax']

/** Earlier versions kept one voice for all roles: a role that has never chosen takes it over. */
const migrateVoiceSource = async (elevenLabs: ElevenLabsConfig, minimax: MinimaxConfig): Promise<void> => {
  const older = localStore.getItem('tarsk_tts_source')
  const hasOlderVoice = older || elevenLabs.configured || minimax.configured
  if (!hasVoicePlugin() || !hasOlderVoice || roleVoice().source) return
  const voiceIdOf = ({ configured, voiceId }: ElevenLabsConfig) => (configured && voiceId) || ''
  const source = SOURCES.find((one) => one === older) ?? 'system'
  const voice = { source, elevenVoiceId: voiceIdOf(elevenLabs), minimaxVoiceId: voiceIdOf(minimax) }
  await saveRoleVoice(voice, agent().getSettings().activeProfileId).catch((error) =>
    console.warn('[voice] 音色迁移失败', error),
  )
}

/** The plugin keeps one voice for each service: it becomes the active role's. Never fails. */
export const pushVoiceIds = async (): Promise<void> => {
  const { VemoVoice } = phone().plugins
  const { elevenLabsModel, minimaxModel, minimaxRegion: region } = speechSettings
  try {
    if (speechSettings.elevenLabsConfigured && roleVoice().elevenVoiceId) {
      await VemoVoice.saveElevenLabsConfig({ apiKey: '', voiceId: roleVoice().elevenVoiceId, modelId: elevenLabsModel })
    }
    if (speechSettings.minimaxConfigured && roleVoice().minimaxVoiceId) {
      const voiceId = roleVoice().minimaxVoiceId
      await VemoVoice.saveMinimaxConfig({ apiKey: '', voiceId, modelId: minimaxModel, region })
    }
  } catch (error) {
    console.warn('[voice] 推送当前角色音色失败', error)
  }
}

/** At the start and after every change of role. */
export const reloadVoiceSource = (): Promise<void> => {
  speechSettings.ttsSource = roleVoice().source || 'system'
  return pushVoiceIds()
}

export const startRoleVoice = async (): Promise<void> => {
  await migrateVoiceSource(...(await Promise.all([loadElevenLabsConfig(), loadMinimaxConfig()])))
  await reloadVoiceSource()
}
