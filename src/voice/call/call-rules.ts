import { plainWords } from '#src/chat/text/markdown-rules'
import type { PlatformName } from '#src/platform/types'
import { twoDigits } from '#src/runtime/basics/date-rules'
import { ANSWERED, type CallKind, CONNECTED, type VoiceCall } from './talk-rules'

/** A call that was announced longer ago has been missed. */
export const CALL_FRESH_MS = 60_000
export const CALL_STATE_KEY = 'vemo_call_state'

export const isActive = (call: VoiceCall | null): call is VoiceCall =>
  call?.state === 'connecting' || call?.state === 'incall'

/** No other call gets through. */
export const isUnderWay = (call: VoiceCall | null): boolean => call !== null && call.state !== 'ended'

export const isCallFresh = (
  now: number,
  signs: { ringingSince: number; scheduledAt: number; morningCall: { enabled: boolean; time?: string } },
): boolean => {
  const { ringingSince, scheduledAt, morningCall } = signs
  const [hour = 0, minute = 0] = (morningCall.time || '07:30').split(':').map(Number)
  const morning = new Date(now).setHours(hour, minute, 0, 0)
  const moments = [ringingSince, scheduledAt, morningCall.enabled && morning <= now ? morning : 0]
  return moments.some((at) => at > 0 && now - at <= CALL_FRESH_MS)
}

const IN_CALL = '现在是语音通话中：像打电话一样自然开口'
const SHORTLY = '口语化、一两句就好，符合你的人设'

export const OPENINGS: Record<CallKind, string> = {
  morning: `你打电话叫用户起床，用户刚刚接起了电话，正在听你说话。${IN_CALL}说早安、叫TA起床，${SHORTLY}`,
  proactive: `用户刚刚接起了你的电话，正在听你说话。${IN_CALL}，说出你此刻想说的，${SHORTLY}`,
  outgoing: `用户主动拨通了你的电话，刚刚接通，正在听你说话。${IN_CALL}，说出你此刻想说的，${SHORTLY}`,
}

export const openingLabel = ({ kind, nativeCallId }: VoiceCall): string => {
  if (nativeCallId) return ANSWERED
  return kind === 'morning' ? '⚡ 早安电话接通了' : CONNECTED
}

export const declinedOccasion = (kind: CallKind): [instruction: string, label: string] =>
  kind === 'morning'
    ? [
        '你打电话叫用户起床，但用户没有接、挂断了。按你的人设对此作出自然反应：可以失落、可以撒娇式地说明天再打，一两句话',
        '⚡ 早安来电被挂断',
      ]
    : ['你打给用户，但电话被挂断了。按你的人设对此作出自然反应：可以失落、可以阴阳怪气，一两句话', '⚡ 来电被挂断']

/** The line under the caller's name. */
export const inviteText = ({ state, kind, endText = '' }: VoiceCall, platform: PlatformName): string =>
  ({
    incoming: kind === 'morning' ? '叫你起床了' : '邀请你语音通话',
    connecting: kind === 'outgoing' || platform === 'ios' ? '正在接通…' : '',
    incall: platform === 'web' ? '' : '语音通话',
    ended: endText,
  })[state]

/** Minutes go on past sixty. */
export const callClockText = (ms: number): string => {
  const seconds = Math.max(0, Math.floor(ms / 1000))
  return [Math.floor(seconds / 60), seconds % 60].map(twoDigits).join(':')
}

export const subtitleText = (reply: string): string =>
  reply
    .split('\n')
    .map((line) => plainWords(line).trim())
    .filter(Boolean)
    .slice(-2)
    .join(' ')

const TROUBLE = /没有听清|失败|出错|麦克风|重新连接|识别/
const IOS_TROUBLE = /失败|出错|错误|超时|权限|未配置|不可用|请先|没有麦克风|没有语音/

/** The loop's status in the call screen's few words; `voice` says whose turn it is, and no text hides the line. */
export const shortVoiceState = (
  status: string,
  { platform, connecting, microphoneOpen }: { platform: PlatformName; connecting: boolean; microphoneOpen: boolean },
): { text: string; voice?: 'user' | 'role' } => {
  // What follows these words is the user's, and may be anything.
  const text = status.replace(/^(听到：|正在写进印记：).*/s, '$1')
  const listens = /聆听|听到/.test(text)
  if (platform === 'ios' && IOS_TROUBLE.test(text)) return { text }
  if (connecting && platform !== 'web') return { text: '' }
  if (TROUBLE.test(text) && !listens) return { text }
  if (connecting) return { text: '连接中' }
  if (/在想|一边想|播放|生成/.test(text)) {
    return { text: platform === 'android' ? '对方正在说话' : '正在回应', voice: 'role' }
  }
  if (!listens) return { text: status }
  return microphoneOpen ? { text: '聆听中', voice: 'user' } : { text: '正在打开麦克风…' }
}
