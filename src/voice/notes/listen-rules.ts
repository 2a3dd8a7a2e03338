import { extractJsonObject, withoutFence } from '#src/runtime/basics/loose-json-rules'
import { cutText } from '#src/runtime/basics/text-rules'
import { listOf, recordOf, textOf } from '#src/runtime/basics/value-rules'
import type { ListenEngine } from '../speech/listen-engine-rules'

export interface VoiceClip {
  base64: string
  mimeType?: string
}

export interface HeardVoice {
  transcript: string
  tone: string
  /** Missing when the phone itself has listened. */
  engine?: ListenEngine['engine']
}

interface ListenRequest {
  url: string
  headers: Record<string, string>
  body: object
}

export const GEMINI_ADDRESS = 'https://generativelanguage.googleapis.com'

const LISTEN_PROMPT = [
  '你是恋人聊天场景里的语音消息收听助手。认真听完整段语音，只输出一个 JSON 对象（不要 markdown 代码块、不要多余文字）：',
  '{"transcript": "逐字转写说的话（保留嗯、啦、嘛这类语气词，明显停顿用……，不要润色）",',
  ' "tone": "用一两句中文描述说话的语气和声音状态：音量、语速、有没有笑意 / 哭腔 / 鼻音 / 拖长音 / 气声，情绪像是撒娇、委屈、生气、兴奋、疲惫还是平静。声音平静没什么特点时写「平静」"}',
  '这些是「这段声音听起来的感觉」，不是对说话人内心的事实判断。转写用音频里的原文语言（大概率是中文）。',
].join('\n')

/** This request is no role's, so it has its own form of the rule for minors. The words themselves stay the speaker's. */
const WITH_MINOR_PROMPT = `${LISTEN_PROMPT.replace('恋人', '')}\n这段对话里有人还没有成年：描述语气时，不写任何与性有关的内容，也不写暧昧或挑逗。`

const FORMATS = [
  [/mp4|m4a|aac/i, 'm4a'],
  [/mpeg|mp3/i, 'mp3'],
  [/webm/i, 'webm'],
] as const

export const buildListenRequest = (
  { engine, key, model }: ListenEngine,
  { base64: data, mimeType = 'audio/wav' }: VoiceClip,
  withMinor: boolean,
): ListenRequest => {
  const text = withMinor ? WITH_MINOR_PROMPT : LISTEN_PROMPT
  if (engine === 'gemini') {
    return {
      url: `${GEMINI_ADDRESS}/v1beta/models/${encodeURIComponent(model)}:generateContent`,
      headers: { 'Content-Type': 'application/json', 'x-goog-api-key': key },
      body: {
        contents: [{ parts: [{ inline_data: { mime_type: mimeType, data } }, { text }] }],
        generationConfig: { temperature: 0.1, responseMimeType: 'application/json' },
      },
    }
  }
  const format = FORMATS.find(([sign]) => sign.test(mimeType))?.[1] ?? 'wav'
  const content = [
    { type: 'text', text },
    { type: 'input_audio', input_audio: { data, format } },
  ]
  return {
    url: 'https://openrouter.ai/api/v1/chat/completions',
    headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${key}`, 'X-Title': 'Vemo' },
    body: { model, temperature: 0.1, messages: [{ role: 'user', content }] },
  }
}

export const listenReplyText = ({ engine }: ListenEngine, json: unknown): string => {
  const first = (list: string) => recordOf(listOf(recordOf(json)[list])[0])
  const said =
    engine === 'gemini' ? recordOf(first('candidates').content).parts : recordOf(first('choices').message).content
  return (Array.isArray(said) ? said.map((part) => textOf(recordOf(part).text)).join('') : textOf(said)).trim()
}

export const isRetryableListenStatus = (status: number): boolean => [429, 500, 502, 503, 504].includes(status)

export const listenErrorText = ({ engine }: ListenEngine, status: number, body: string): string => {
  const name = engine === 'gemini' ? 'Gemini' : 'OpenRouter'
  if (status === 400 && /API key not valid|API_KEY_INVALID/i.test(body)) {
    return `${name} 的 API Key 无效，检查「设置 → 对话 → 听你的语音」里填的 key`
  }
  if (status === 401 || status === 403) return `${name} 拒绝了请求（key 不对或没有权限）`
  if (status === 429) return `${name} 这一分钟的额度用完了，稍等几秒再发`
  return `${name} 返回 ${status}：${cutText(body, 120)}`
}

/** An answer without the object asked for is taken for the words themselves. */
export const parseHeardVoice = (answer: string): HeardVoice => {
  const text = withoutFence(answer)
  const heard = extractJsonObject(text)
  if (!heard) return { transcript: text, tone: '' }
  const transcript = textOf(heard.transcript).trim()
  const tone = textOf(heard.tone || recordOf(heard.vocal_expression).overall_tone).trim()
  return { transcript, tone }
}

/** Neither words nor a sob: the listener calls everything else calm, and so it does a silence. */
export const heardNothing = ({ transcript, tone }: HeardVoice): boolean =>
  !transcript?.trim() && /^(?:平静[。.]?)?$/.test(tone?.trim() ?? '')
