import { html } from 'lit-html'
import { agent } from '#src/ui/agent'
import { type FieldSetting, saveField, settings } from '#src/ui/controls/setting-rows'
import { showToast } from '#src/ui/overlays/toast'
import { isAndroid } from '#src/ui/web-view/platform'
import { DEFAULT_LISTEN_MODELS, GEMINI_KEY_SITE } from '#src/voice/speech/listen-engine-rules'

const earField = (name: 'geminiKey' | 'geminiModel'): FieldSetting => ({
  value: () => settings().voiceEar[name],
  async save(entered) {
    await agent().saveSettings({ voiceEar: { ...settings().voiceEar, [name]: entered.trim() } })
    if (name !== 'geminiKey') return
    showToast(agent().voiceEarReady() ? '已保存：按住麦克风就能给 TA 发语音了' : '已清空 Gemini key')
  },
})

/** Who listens to the user's voice notes. */
export const voiceEarRows = () => {
  const { geminiKey, geminiModel } = settings().voiceEar
  const isReady = agent().voiceEarReady()
  const engine = geminiKey ? 'Gemini' : 'OpenRouter'
  const label = isAndroid() ? '耳朵 · 听你的语音（按住麦克风发送）' : '听你的语音（按住麦克风发语音）'
  return html`
    <div class="row" id="voice-ear">
      <div class="text">
        <span>${label} <span class="tag ${isReady ? 'live' : ''}" id="voice-ear-state">${isReady ? engine : '未配置'}</span></span>
        <input class="input" type="password" id="voice-ear-gemini-key" aria-label="Gemini API Key" autocomplete="off"
          placeholder="Gemini API Key（${GEMINI_KEY_SITE}）" .value=${geminiKey} @change=${saveField(earField('geminiKey'))} />
        <input class="input" id="voice-ear-gemini-model" aria-label="Gemini 模型" autocomplete="off" autocapitalize="off" spellcheck="false"
          placeholder="Gemini 模型（默认 ${DEFAULT_LISTEN_MODELS.gemini}）" .value=${geminiModel} @change=${saveField(earField('geminiModel'))} />
      </div>
    </div>
  `
}
