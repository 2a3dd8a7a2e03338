/*
 * Moves values between the cloud service fields of the voice screens, the native plugin and the
 * shared speechSettings. Loading refreshes those settings, filling copies them into the form, and
 * saving checks the form before it sends key and model to the plugin and the voice to a role. Key
 * fields are emptied on filling and after a successful save, so a value in one means a key that
 * has not been stored yet.
 */
import type { MinimaxAccount } from '#src/platform/plugins/voice/vemo-voice'
import { agent } from '#src/ui/agent'
import { selectElement } from '#src/ui/elements'
import { phone } from '#src/ui/phone'
import { isAndroid } from '#src/ui/web-view/platform'
import { type CloudSource, SERVICE_NAMES } from '../../types'
import {
  hasVoicePlugin,
  loadElevenLabsConfig,
  loadMinimaxConfig,
  roleVoice,
  saveRoleVoice,
  speechSettings,
} from '../speech/speech-settings'

/** A field, a select or a slider of the voice screens. */
export const field = (id: string): HTMLInputElement => selectElement<HTMLInputElement>(`#${id}`)!

/**
 * Spaces around the value are dropped, so a field with nothing but blanks counts as empty.
 */
export const entered = (id: string): string => field(id).value.trim()

/** A key goes to the plugin and never comes back: its field only tells whether one is stored. */
const emptyKeyField = (service: string, isStored: boolean): void => {
  const key = field(`tts-${service}-key`)
  key.value = ''
  key.placeholder = isStored ? '已加密保存；留空即可继续使用' : '粘贴后会加密保存在这台手机'
}

export const forgetTypedKeys = (): void => {
  emptyKeyField('elevenlabs', speechSettings.elevenLabsConfigured)
  emptyKeyField('minimax', speechSettings.minimaxConfigured)
  emptyKeyField('siliconflow', speechSettings.siliconFlowConfigured)
}

/**
 * Tells whether leaving would lose a key, since stored keys are not shown in their fields.
 */
export const hasTypedKey = (): boolean =>
  ['elevenlabs', 'minimax', 'siliconflow'].some((service) => entered(`tts-${service}-key`))

/**
 * This service needs both Android and the plugin; elsewhere its loading and saving are passed over
 * quietly.
 */
const hasSiliconFlow = (): boolean => isAndroid() && hasVoicePlugin()

const loadSiliconFlowConfig = async (): Promise<void> => {
  if (!hasSiliconFlow()) return
  speechSettings.siliconFlowConfigured = (await phone().plugins.VemoVoice.getSiliconFlowConfig()).configured
}

/**
 * A failure of the last one is swallowed and leaves its flag as it was. A failure of either other
 * loader rejects the whole.
 */
export const loadServices = (): Promise<unknown> =>
  Promise.all([loadElevenLabsConfig(), loadMinimaxConfig(), loadSiliconFlowConfig().catch(() => {})])

/**
 * Needs loadServices to have run before, as it copies what speechSettings holds at this moment.
 */
export const fillServiceFields = (): void => {
  forgetTypedKeys()
  field('tts-elevenlabs-voice').value = roleVoice().elevenVoiceId
  field('tts-elevenlabs-model').value = speechSettings.elevenLabsModel
  field('tts-minimax-voice').value = roleVoice().minimaxVoiceId
  field('tts-minimax-model').value = speechSettings.minimaxModel
  field('tts-minimax-region').value = speechSettings.minimaxRegion
}

/**
 * Reads the form as it stands, saved or not. A region other than 'global' counts as 'cn', an unset
 * field included.
 */
export const minimaxAccount = (): MinimaxAccount => ({
  apiKey: entered('tts-minimax-key'),
  region: entered('tts-minimax-region') === 'global' ? 'global' : 'cn',
})

/**
 * Throws with the first thing that is missing, in the order plugin, key, voice, before anything
 * has been sent or changed.
 */
const checkedFields = (source: CloudSource, isConfigured: boolean) => {
  const name = SERVICE_NAMES[source]
  const apiKey = entered(`tts-${source}-key`)
  const voiceId = entered(`tts-${source}-voice`)
  if (!hasVoicePlugin()) throw new Error(`请在手机 App 中配置 ${name}`)
  // An empty key passes when one is stored, and then goes to the plugin empty.
  if (!apiKey && !isConfigured) throw new Error(`请先填写 ${name} API Key`)
  if (!voiceId) throw new Error(`请填写 ${name} Voice ID`)
  return { apiKey, voiceId }
}

const saveElevenLabsFields = async (roleId: string): Promise<void> => {
  const fields = checkedFields('elevenlabs', speechSettings.elevenLabsConfigured)
  // An emptied model field keeps the model used so far.
  const modelId = entered('tts-elevenlabs-model') || speechSettings.elevenLabsModel
  await phone().plugins.VemoVoice.saveElevenLabsConfig({ ...fields, modelId })
  // The shared settings change after the plugin has accepted the values, so a refused save leaves
  // them as they were.
  speechSettings.elevenLabsConfigured = true
  speechSettings.elevenLabsModel = modelId
  // The role was fixed by the caller before the first wait, so switching roles during the save
  // does not send the voice to another one.
  await saveRoleVoice({ source: 'elevenlabs', elevenVoiceId: fields.voiceId }, roleId)
}

const saveMinimaxFields = async (roleId: string): Promise<void> => {
  const fields = checkedFields('minimax', speechSettings.minimaxConfigured)
  const modelId = entered('tts-minimax-model') || speechSettings.minimaxModel
  const { region } = minimaxAccount()
  await phone().plugins.VemoVoice.saveMinimaxConfig({ ...fields, modelId, region })
  speechSettings.minimaxConfigured = true
  speechSettings.minimaxModel = modelId
  speechSettings.minimaxRegion = region
  await saveRoleVoice({ source: 'minimax', minimaxVoiceId: fields.voiceId }, roleId)
}

/** Key and model go to the plugin, source and voice to the role. Fails with what is missing. */
export const saveServiceFields = async (source: CloudSource): Promise<void> => {
  await (source === 'minimax' ? saveMinimaxFields : saveElevenLabsFields)(agent().getSettings().activeProfileId)
  // Not reached when saving fails, so the user can correct the key that was typed.
  emptyKeyField(source, true)
}

export const saveSiliconFlowKey = async (): Promise<void> => {
  const apiKey = entered('tts-siliconflow-key')
  if (!apiKey || !hasSiliconFlow()) return
  await phone().plugins.VemoVoice.saveSiliconFlowConfig({ apiKey })
  speechSettings.siliconFlowConfigured = true
  emptyKeyField('siliconflow', true)
}
