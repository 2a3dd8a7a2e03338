import { inputSchema, type LocalTool } from '#src/agent/tools/local-tool-rules'
import { numberOf, shortText, textOf } from '#src/runtime/basics/value-rules'
import type { Runtime } from '#src/runtime/runtime'

const MOST_SPOKEN = 500

const isMainlyEnglish = (text: string): boolean => {
  const letters = text.match(/[A-Za-z]/g)?.length ?? 0
  return letters >= 4 && letters > 2 * (text.match(/[\u3400-\u9fff]/g)?.length ?? 0)
}

export const createVoiceMessageTool = (rt: Runtime): LocalTool => {
  const isOn = () => rt.records.settings().voiceMessages.enabled
  return {
    name: 'send_voice_message',
    title: '发送语音条',
    description:
      '把你这一轮想说的话发成一条真正能播放的语音。只在语气、情绪或场景真的需要声音时使用，不要每轮都发，一轮最多一条；发送成功后不要再用文字重复同样的话。text 主要是英文时必须填写 chineseTranslation，聊天里会把它显示成中文翻译卡片。',
    inputSchema: inputSchema(
      {
        text: { type: 'string', maxLength: MOST_SPOKEN, description: '真正说出口的话，最多 500 字' },
        chineseTranslation: {
          type: 'string',
          description: '完整、自然的中文翻译；text 主要是英文时必填，说中文时可以不填',
        },
      },
      ['text'],
    ),
    ability:
      '语气或场景合适时，你可以用 send_voice_message 发一条能播放的语音；一轮最多一条，也不要每轮都发。发送成功后不要再用文字重复同样的话。语音主要是英文时，必须同时填写 chineseTranslation。你发过的语音，在聊天记录里和打的字看起来一样：TA 说起它，别否认发过。',
    offered: ({ roleId }) => isOn() && rt.controllers.voiceMessage()?.isReady(roleId) === true,
    listedWhenDenied: true,
    permission: (stored) => (isOn() ? 'allow' : stored),
    inTurn: 'always',
    async run(input, { roleId }) {
      const text = shortText(input.text, MOST_SPOKEN)
      const chineseTranslation = shortText(input.chineseTranslation, 800)
      if (!text) throw new Error('语音条内容不能为空')
      if (!chineseTranslation && isMainlyEnglish(text)) {
        throw new Error('英文语音必须同时填写 chineseTranslation（完整中文翻译），请补齐后重新发送')
      }
      const controller = rt.controllers.voiceMessage()
      if (!controller) throw new Error('语音条功能尚未就绪')
      const clip = await controller.create(text, roleId)
      const audioDataUrl = textOf(clip?.audioDataUrl)
      if (!audioDataUrl.startsWith('data:audio/')) throw new Error('没有生成可播放的语音')
      const voiceMessageId = await rt.replies.keepVoiceMessage({
        audioDataUrl,
        transcript: shortText(clip.transcript, MOST_SPOKEN) || text,
        chineseTranslation,
        duration: Math.max(0, numberOf(clip.estimatedDuration || clip.duration)),
      })
      return { ok: true, sent: true, transcript: text, chineseTranslation, voiceMessageId }
    },
  }
}
