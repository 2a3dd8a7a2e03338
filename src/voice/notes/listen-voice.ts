import type { Phone } from '#src/platform/phone'
import { parseJson } from '#src/runtime/basics/loose-json-rules'
import { messageOf } from '#src/runtime/basics/value-rules'
import { pause, within } from '#src/runtime/basics/within'
import { GEMINI_KEY_SITE, type ListenEngine } from '../speech/listen-engine-rules'
import {
  buildListenRequest,
  type HeardVoice,
  heardNothing,
  isRetryableListenStatus,
  listenErrorText,
  listenReplyText,
  parseHeardVoice,
  type VoiceClip,
} from './listen-rules'

const ATTEMPTS = 3
const RETRY_STEP_MS = 1500
/** The note waits for its listener: one that never answers must not keep it from being sent. */
const ANSWER_LIMIT_MS = 60_000
const TOO_LATE = '等待超时'

const NO_ENGINE = `还没有配置「听你的语音」：去 设置 → 对话 → 听你的语音 填一个 Gemini API Key（${GEMINI_KEY_SITE} 免费申请）；如果你的模型用的是 OpenRouter，就不用另外填`

const inTime = async <Value>(phone: Phone, work: Promise<Value>): Promise<Value> => {
  const value = await within(phone.clock, ANSWER_LIMIT_MS, work)
  if (value === 'late') throw new Error(TOO_LATE)
  return value
}

const listensItself = async ({ platform, plugins }: Phone): Promise<boolean> =>
  platform === 'android' &&
  plugins.VemoVoice.getSiliconFlowConfig().then(
    ({ configured }) => configured,
    () => false,
  )

const askOnce = async (
  phone: Phone,
  engine: ListenEngine,
  clip: VoiceClip,
  withMinor: boolean,
): Promise<{ answer: string } | { failure: string; mayPass: boolean }> => {
  // A failure is shown, stored with the note and read by the role.
  const withoutKey = (text: string) => text.split(engine.key).join('***')
  const { url, headers, body } = buildListenRequest(engine, clip, withMinor)
  const request = new AbortController()
  try {
    const init = { method: 'POST', headers, body: JSON.stringify(body), signal: request.signal }
    const response = await inTime(phone, phone.fetch(url, init))
    const reading = inTime(phone, response.text())
    if (response.ok) return { answer: listenReplyText(engine, parseJson(await reading)) }
    const failure = listenErrorText(engine, response.status, withoutKey(await reading.catch(() => '')))
    return { failure, mayPass: isRetryableListenStatus(response.status) }
  } catch (error) {
    request.abort()
    const reason = messageOf(error)
    return { failure: `网络不太稳：${withoutKey(reason)}`, mayPass: reason !== TOO_LATE }
  }
}

const hear = async (
  phone: Phone,
  engine: ListenEngine | null,
  clip: Required<VoiceClip>,
  withMinor: boolean,
): Promise<HeardVoice> => {
  if (await listensItself(phone)) return inTime(phone, phone.plugins.VemoVoice.transcribeSiliconFlowAudio(clip))
  if (!engine) throw new Error(NO_ENGINE)
  if (!clip.base64) throw new Error('录音是空的')

  for (let attempt = 1; ; attempt++) {
    const outcome = await askOnce(phone, engine, clip, withMinor)
    if ('answer' in outcome) return { ...parseHeardVoice(outcome.answer), engine: engine.engine }
    if (!outcome.mayPass || attempt === ATTEMPTS) throw new Error(outcome.failure)
    await pause(phone.clock, attempt * RETRY_STEP_MS)
  }
}

/** Has the clip written down and its tone described. */
export const listenVoice = async (
  phone: Phone,
  engine: ListenEngine | null,
  { base64, mimeType = 'audio/wav' }: VoiceClip,
  withMinor: boolean,
): Promise<HeardVoice> => {
  const heard = await hear(phone, engine, { base64, mimeType }, withMinor)
  if (heardNothing(heard)) throw new Error('耳朵这次什么都没听到，再说一次试试')
  return heard
}
