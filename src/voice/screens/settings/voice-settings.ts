/*
 * Runs the screen that sets how a role sounds: source, voice, speed and reading aloud. Opening it
 * loads the stored values first, notes the active role and fills the form before the overlay
 * appears. Testing, finishing and activating a new MiniMax voice each switch back to that role
 * before they save, since the service fields are written to whichever role is active. The counter
 * lastTest keeps the outcome of an outdated test off the status line.
 */
import { html, render } from 'lit-html'
import { messageOf } from '#src/runtime/basics/value-rules'
import { agent } from '#src/ui/agent'
import { attempt } from '#src/ui/attempt'
import { setSlider } from '#src/ui/controls/slider'
import { selectElement, writeText } from '#src/ui/elements'
import { addMarkup } from '#src/ui/late-screen'
import { dialogs } from '#src/ui/overlays/dialog'
import { askToLeave } from '#src/ui/overlays/form-overlay'
import { hideOverlay, showOverlay } from '#src/ui/overlays/overlays'
import { showToast } from '#src/ui/overlays/toast'
import { homeAvatarHtml } from '#src/ui/pictures/avatar'
import { storeIfRoom } from '#src/ui/stored/local-store'
import { isAndroid } from '#src/ui/web-view/platform'
import { SERVICE_NAMES, type SpeechSource } from '../../types'
import { speechOutput } from '../speech/page-speech'
import { prepareReadingAloud, stopReadingAloud } from '../speech/read-aloud'
import {
  dialogueLanguage,
  hasVoicePlugin,
  reloadVoiceSource,
  saveRoleVoice,
  speechSettings,
} from '../speech/speech-settings'
import { createMinimaxVoices } from './minimax-voices'
import {
  entered,
  field,
  fillServiceFields,
  forgetTypedKeys,
  hasTypedKey,
  loadServices,
  saveServiceFields,
  saveSiliconFlowKey,
} from './service-fields'
import markup from './voice-settings.html?raw'
import './voice-settings.css'

const OVERLAY = 'ov-tts'

const tell = (text: string) => writeText('tts-status', text)
const chosenSource = () => entered('tts-source') as SpeechSource
/**
 * A field that holds no number, or zero, counts as normal speed.
 */
const chosenRate = () => Number(entered('tts-rate')) || 1

const fillSystemVoices = (chosen: string): void => {
  const all = window.speechSynthesis?.getVoices() ?? []
  const chinese = all.filter(({ lang }) => /^zh/i.test(lang))
  // Chinese voices hide all others, but a device without one still offers its whole list.
  const voices = chinese.length ? chinese : all
  const select = field('tts-voice')
  render(
    html`<option value="">默认</option>${voices.map(({ name, lang }) => html`<option value=${name}>${name} (${lang})</option>`)}`,
    select,
  )
  // A chosen voice that is not in the list shows as the default. voiceName itself is left alone,
  // so the choice returns when the browser delivers its voices later.
  select.value = voices.some(({ name }) => name === chosen) ? chosen : ''
}

const showTtsSourceFields = (): void => {
  const source = chosenSource()
  for (const fields of document.querySelectorAll<HTMLElement>(`#${OVERLAY} [data-source]`)) {
    fields.hidden = fields.dataset.source !== source
  }
  // The plugin's system voice is not one of the web view's.
  if (hasVoicePlugin()) selectElement('#tts-system-fields')!.hidden = true
  const needsApp = source !== 'system' && !hasVoicePlugin()
  // Also clears the status line when nothing is wrong, so a message of one's own has to be written
  // after this call.
  tell(needsApp ? `${SERVICE_NAMES[source]} 密钥只保存在本机应用中，请在手机 App 里配置。` : '')
}

const showRate = (rate: number): void => {
  setSlider(field('tts-rate'), rate)
  // One decimal is always shown: 1 reads "1.0".
  writeText('tts-rate-value', rate.toFixed(1))
}

const testLine = (): string =>
  dialogueLanguage() === 'en'
    ? "I'm here. You can hear my voice now.\n中文：我在这里，现在你可以听见我了。"
    : '现在可以听见我的声音了。'

const testResult = (source: SpeechSource): string => {
  if (source === 'system') return '试听成功。语音通话会使用这个声音。'
  if (source === 'minimax') return '试听成功。语音通话会使用这个 MiniMax 音色。'
  return dialogueLanguage() === 'en'
    ? '试听成功。通话时会说英文，同时显示中文翻译。'
    : '试听成功。通话会跟随你选择的对话语言。'
}

/** How the active role sounds, and whether replies are read aloud. */
export const createVoiceSettings = (): (() => Promise<void>) => {
  addMarkup(markup)
  // The role the screen was opened for, which need not be the active one by the time something is
  // saved.
  let roleId = ''
  // Kept apart from the select, which cannot hold a voice that the browser has not listed yet.
  let voiceName = ''
  let lastTest = 0

  /** Another role may have called meanwhile. */
  const returnToRole = () => agent().switchProfile(roleId)

  const test = async () => {
    const mine = ++lastTest
    const source = chosenSource()
    // The result is told if no later test, change of source or opening of the screen has raised
    // the counter.
    const tellResult = (text: string) => mine === lastTest && tell(text)
    tell(source === 'system' ? '正在准备手机声音…' : `正在连接 ${SERVICE_NAMES[source]}…`)
    try {
      await returnToRole()
      // A test of a cloud source is not a dry run: it stores key, model and voice and makes this
      // the role's source. If a value is missing, it throws and nothing is spoken.
      if (source !== 'system') await saveServiceFields(source)
      // Speed and system voice are taken from the form, so they can be heard before they are
      // saved.
      await speechOutput().speakText(testLine(), true, source, { rate: chosenRate(), voiceName })
      tellResult(testResult(source))
    } catch (error) {
      tellResult(messageOf(error) || '试听失败，请检查手机的文字转语音设置。')
    }
  }

  const saveReadingSettings = () => {
    speechSettings.ttsEnabled = field('tts-enabled').checked
    speechSettings.ttsVoiceName = voiceName
    speechSettings.ttsRate = chosenRate()
    storeIfRoom('tarsk_tts', speechSettings.ttsEnabled ? '1' : '0')
    storeIfRoom('tarsk_tts_voice', voiceName)
    storeIfRoom('tarsk_tts_rate', String(speechSettings.ttsRate))
    if (speechSettings.ttsEnabled) prepareReadingAloud()
    else stopReadingAloud()
  }

  /** The source that holds afterwards. */
  const saveSource = async (source: SpeechSource): Promise<SpeechSource> => {
    // The system source has no service fields to check or store.
    if (source === 'system') return source
    try {
      await saveServiceFields(source)
      return source
    } catch (error) {
      await dialogs.alert(messageOf(error) || `${SERVICE_NAMES[source]} 还没配置好，先保留原来的声音来源。`)
      // With incomplete service fields the former source is kept, and the rest of the form is
      // still saved.
      return speechSettings.ttsSource
    }
  }

  const done = async () => {
    // Has to come first, as saveServiceFields takes the role that is active when it runs.
    await returnToRole()
    saveReadingSettings()
    // The screen is about to close, and its status line with it.
    await saveSiliconFlowKey().catch((error) => showToast(messageOf(error) || '语音识别兜底 Key 保存失败。'))
    // saveSource runs before the role is written, so the role gets the source that really holds,
    // not always the chosen one.
    await saveRoleVoice({ source: await saveSource(chosenSource()) }, roleId)
    // Comes after the role has been saved, so that the source is read anew from what was just
    // written.
    await reloadVoiceSource()
    hideOverlay(OVERLAY)
  }

  const openMinimaxVoices = createMinimaxVoices({
    tell,
    async activate(voiceId) {
      await returnToRole()
      // The new id goes into the field first, because saveServiceFields reads it from there.
      field('tts-minimax-voice').value = voiceId
      await saveServiceFields('minimax')
      await reloadVoiceSource()
      field('tts-source').value = 'minimax'
      // The source was set by code, which fires no change event, so the fields have to be switched
      // by hand. This also resets the status, so the success text follows it.
      showTtsSourceFields()
      tell('新音色已激活，并已设为聊天朗读和 AI 语音条的当前声音。')
    },
  })

  field('tts-source').addEventListener('change', () => {
    // Makes a running test outdated, so its result does not appear under another source.
    lastTest += 1
    showTtsSourceFields()
  })
  field('tts-voice').addEventListener('change', () => {
    voiceName = field('tts-voice').value
  })
  field('tts-rate').addEventListener('input', () => showRate(chosenRate()))
  field('tts-minimax-pick').addEventListener('click', openMinimaxVoices)
  field('tts-test').addEventListener('click', test)
  field('tts-done').addEventListener('click', async () => {
    // Locked while the save runs, so a second tap cannot start another one beside it.
    field('tts-done').disabled = true
    await attempt(done, '保存失败')
    field('tts-done').disabled = false
  })
  selectElement(`#${OVERLAY} [data-close]`)!.addEventListener('click', async (event) => {
    if (!hasTypedKey()) return
    // Must happen before the first await: after that the event has been dispatched and its default
    // can no longer be held back.
    event.preventDefault()
    if (await askToLeave()) hideOverlay(OVERLAY)
  })
  // Browsers may deliver their voices after the page has asked, so the list is filled again with
  // the choice kept in voiceName.
  window.speechSynthesis?.addEventListener?.('voiceschanged', () => fillSystemVoices(voiceName))
  selectElement('#tts-recognition')!.hidden = !isAndroid()

  return async () => {
    // Everything is loaded before the form is filled. If a load fails, the function rejects here
    // and the overlay does not open.
    await loadServices()
    await reloadVoiceSource()
    const { character, activeProfileId } = agent().getSettings()
    const name = character.name.trim() || 'TA'
    roleId = activeProfileId
    voiceName = speechSettings.ttsVoiceName
    // A test left over from the last opening must not write into this one.
    lastTest += 1
    render(
      html`${homeAvatarHtml(character.avatar, name)}<p class="say"><span class="cut">${name}</span>的声音</p>`,
      selectElement('#tts-role')!,
    )
    fillSystemVoices(voiceName)
    fillServiceFields()
    field('tts-enabled').checked = speechSettings.ttsEnabled
    field('tts-source').value = speechSettings.ttsSource
    showRate(speechSettings.ttsRate)
    showTtsSourceFields()
    // Written after showTtsSourceFields, which would have cleared it.
    if (chosenSource() === 'system') tell('先点一次试听，确认手机的系统声音可用。')
    // Keys that were typed but not saved are wiped from their fields when the screen goes.
    showOverlay(OVERLAY, { hidden: forgetTypedKeys, ofRole: true })
  }
}
