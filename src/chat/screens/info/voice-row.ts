import { html } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { agent } from '#src/ui/agent'
import { icon } from '#src/ui/icons/icon'
import { pages } from '#src/ui/pages'
import { saveAndTell } from './rows'

const CONNECTED = {
  minimax: '已连接 MiniMax，并使用当前保存的音色。TA 会按语境自行决定，不会每句话都发。',
  elevenlabs: '已连接 ElevenLabs。TA 会按语境自行决定，不会每句话都发。',
}

const MISSING = {
  minimax: '需先在声音设置里保存 MiniMax 音色；语音条会使用当前保存的 Voice ID。',
  elevenlabs: '需先在声音设置里配置 ElevenLabs；语音条会使用当前保存的 Voice ID。',
  system: '请先在声音设置里选择 MiniMax 或 ElevenLabs；语音条会跟随当前声音来源。',
}

const toggleVoiceMessages = ({ target }: Event) => {
  const enabled = (target as HTMLInputElement).checked
  const toldOn = pages.voiceSources().voiceMessageSource
    ? 'TA 现在可以按语境主动发语音条了'
    : '开关已打开；还需要到声音设置选择并保存 MiniMax 或 ElevenLabs'
  const voiceMessages = { ...agent().getSettings().voiceMessages, enabled }
  return saveAndTell({ voiceMessages }, enabled ? toldOn : '已关闭 AI 语音条')
}

export const voiceMessagesRow = () => {
  const { voiceMessageSource, ttsSource } = pages.voiceSources()
  return html`
    <label class="row">
      ${icon('waves')}
      <span class="text">
        <span>允许 TA 主动发语音条</span>
        <span class="small" id="chat-more-voice-help">${voiceMessageSource ? CONNECTED[voiceMessageSource] : MISSING[ttsSource]}</span>
      </span>
      <input type="checkbox" class="switch" role="switch" id="chat-more-voice-enabled"
        .checked=${live(agent().getSettings().voiceMessages.enabled)} @change=${toggleVoiceMessages} />
    </label>
  `
}
