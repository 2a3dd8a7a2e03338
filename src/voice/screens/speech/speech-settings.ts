import type { MinimaxRegion } from '../../../platform/plugins/voice/vemo-voice'
import { agent, findRole } from '../../../ui/agent'
import { phone } from '../../../ui/phone'
import { localStore } from '../../../ui/stored/local-store'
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

export const saveRoleVoice = async (change: Partial<RoleVoice>): Promise<RoleVoice> => {
  const voice = { ...roleVoice(), ...change }
  await agent().saveSettings({ character: { voice } })
  return voice
}

export const loadElevenLabsConfig = async (): Promise<string> => {
  const { configured, modelId, voiceId = '' } = await phone().plugins.VemoVoice.getElevenLabsConfig()
  speechSettings.elevenLabsConfigured = configured
  speechSettings.elevenLabsModel = modelId || speechSettings.elevenLabsModel
  return configured ? voiceId : ''
}

export const loadMinimaxConfig = async (): Promise<string> => {
  const { configured, modelId, region, voiceId = '' } = await phone().plugins.VemoVoice.getMinimaxConfig()
  speechSettings.minimaxConfigured = configured
  speechSettings.minimaxModel = modelId || speechSettings.minimaxModel
  speechSettings.minimaxRegion = region === 'global' ? 'global' : 'cn'
  return configured ? voiceId : ''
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
