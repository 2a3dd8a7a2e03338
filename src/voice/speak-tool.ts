import { inputSchema, type LocalTool } from '#src/agent/tools/local-tool-rules'
import { orRequest } from '#src/agent/tools/request-rules'
import { cutText } from '#src/runtime/basics/text-rules'
import { textOf } from '#src/runtime/basics/value-rules'
import type { Runtime } from '#src/runtime/runtime'
import { cleanForSpeech } from './speech/speech-text-rules'

/** Not 想念, 念书 or 读研. */
const SPEAK_WORDS =
  /语音|声音|[出开]声|开麦|(?:^|[^想怀纪])[念读唸](?![书研高初大叨头不机])|[说唱讲叫喊][^，,]{0,5}听(?!话)|[想要爱].{0,3}听|亲口|[开出]口|一嗓|[你用].{0,3}嗓|看不[了清到]|别(?:打字|发文字)|(?:^|[^不])用.{0,3}[说声嘴]|你[就直接]{0,3}[说讲][吧呗]?$|说声|说说话|(?:^|[你来给])唱|朗诵|voice/im

/** Reads aloud with the phone's own voice; answers what it reads. */
export const speakAloud = (rt: Runtime, given: unknown): string => {
  const text = cutText(textOf(given), 300)
  if (!text) throw new Error('没有可朗读文字')
  if (!rt.phone.speak(cleanForSpeech(text), 'zh-CN')) throw new Error('当前设备不支持朗读')
  return text
}

export const createSpeakTool = (rt: Runtime): LocalTool => ({
  name: 'voice_speak',
  title: '朗读文字',
  description: '用设备自带的声音，把一小段文字读出来。读过的话不会留在聊天里，你以后也看不到：同时写在回复里。',
  inputSchema: inputSchema({ text: { type: 'string', maxLength: 300, description: '要读的文字，最多 300 字' } }, [
    'text',
  ]),
  inTurn: orRequest(SPEAK_WORDS),
  run: async ({ text }) => ({ ok: true, spoken: speakAloud(rt, text) }),
})
