import type { ChatMessage } from '#src/agent/types'
import { deepClone } from '#src/runtime/basics/clone-rules'
import { HOUR_MS, MINUTE_MS } from '#src/runtime/basics/date-rules'
import { clamp } from '#src/runtime/basics/value-rules'
import type { DriveKey, EmbodiedIntent, EmbodiedState, SenseKey } from '../types'
import { CLOSENESS, EMBODIED_DRIVES, EMBODIED_SENSES, KEPT_IDS, KEPT_METRICS, withoutDesire } from './embodied-rules'

/** How a body lives: it reacts to what is said, and calms down with time. With a minor it knows no desire. */

/** After that many milliseconds a third is left. */
const DRIVE_DECAY_TIMES: Record<DriveKey, number> = {
  attachment: 8 * HOUR_MS,
  curiosity: 5 * HOUR_MS,
  reflection: 7 * HOUR_MS,
  duty: 6 * HOUR_MS,
  social: 4 * HOUR_MS,
  fatigue: 3 * HOUR_MS,
  libido: 5 * HOUR_MS,
  stress: 3 * HOUR_MS,
}
const SENSE_DECAY_TIMES: Record<SenseKey, number> = {
  touch: 10 * MINUTE_MS,
  smell: 20 * MINUTE_MS,
  taste: 15 * MINUTE_MS,
  sound: 7.5 * MINUTE_MS,
}
const AROUSAL_DECAY_TIME = 30 * MINUTE_MS
const RESERVE_RETURNS_IN = 3 * HOUR_MS
export const LEAST_FELT = 0.15

const share = (value: number): number => clamp(value, 0, 1)
const fading = (elapsed: number, time: number): number => Math.exp(-Math.max(0, elapsed) / time)

export const decayEmbodiedState = (body: EmbodiedState, now: number): void => {
  const { drives, senses, arousal, solo } = body
  for (const key of EMBODIED_DRIVES) drives[key] *= fading(now - body.driveAt, DRIVE_DECAY_TIMES[key])
  body.driveAt = now
  for (const key of EMBODIED_SENSES) {
    const sense = senses[key]
    sense.value *= fading(now - sense.at, SENSE_DECAY_TIMES[key])
    sense.at = now
    if (sense.value < LEAST_FELT) sense.label = ''
  }
  arousal.value *= fading(now - arousal.at, AROUSAL_DECAY_TIME)
  arousal.at = now
  arousal.reserve = share(arousal.reserve + Math.max(0, now - arousal.reserveAt) / RESERVE_RETURNS_IN)
  arousal.reserveAt = now
  if (solo.phase === 'completed' && now - solo.startedAt > 2 * MINUTE_MS) solo.phase = 'idle'
}

/** Refusals, questions, lessons, code and links say nothing to a body. */
const UNSAFE = /不要|别|停止|停下|拒绝|教程|教学|示例|设定|怎么做|如何|能不能|可以吗|[?？]|```|https?:\/\//i
const LONGEST_TEXT = 2400

const BODY_PART = /脸|唇|耳|颈|肩|背|腰|手|腿|指尖|胸口/

interface EmbodiedCues {
  touch: boolean
  smell: boolean
  taste: boolean
  sound: boolean
  intimacy: boolean
  releaseSignal: boolean
  /** The part of the body that is named first. */
  part: string
}

/** What a message says to the body; null when it should not listen. */
export const readEmbodiedCues = (content: string, actor: ChatMessage['role']): EmbodiedCues | null => {
  const text = content.trim()
  if (!text || text.length > LONGEST_TEXT || UNSAFE.test(text)) return null
  return {
    touch: /[抱搂摸碰亲吻抚揉按贴靠]/.test(text),
    smell: /香水|香气|气味|闻到|味道/.test(text),
    taste: /[甜苦酒糖尝]|咖啡|滋味/.test(text),
    sound: /耳语|音乐|声音|呼吸|喘息|呢喃|听见/.test(text),
    intimacy: /暧昧|亲密|挑逗|欲望|释放|发烫|情欲|高潮|射精/.test(text),
    releaseSignal: actor === 'assistant' && /释放|泄出|达到顶点|高潮|射精/.test(text),
    part: text.match(BODY_PART)?.[0] ?? '',
  }
}

/** From here on desire shows. */
export const TEASING = 0.42

export const embodiedIntent = ({ drives, arousal }: EmbodiedState, soloEnabled: boolean): EmbodiedIntent => {
  if (drives.fatigue >= 0.7) return 'rest'
  if (soloEnabled && drives.libido >= 0.74 && arousal.value >= 0.45) return 'solo_candidate'
  if (drives.stress >= 0.55) return 'comfort'
  if (drives.curiosity >= 0.5) return 'explore'
  if (drives.attachment >= 0.45) return 'close'
  if (drives.libido >= TEASING) return 'tease'
  return 'steady'
}

const applyEmbodiedRelease = (body: EmbodiedState, eventId: string, now: number): void => {
  const { drives, senses, arousal, solo } = body
  arousal.lastQuality = arousal.value >= 0.97 ? '强烈' : arousal.value >= 0.92 ? '清晰' : '克制'
  arousal.lastOutput = 'satisfied'
  arousal.reserve = share(arousal.reserve - 0.35)
  arousal.value = 0.12
  arousal.refractoryUntil = now + (arousal.reserve < 0.35 ? 2 : 1) * MINUTE_MS
  arousal.completedReleaseIds = [...arousal.completedReleaseIds, eventId].slice(-KEPT_IDS)
  body.lastIntimacyAt = now
  drives.libido *= 0.35
  drives.attachment *= 0.82
  drives.stress *= 0.85
  senses.touch.value *= 0.25
  if (senses.touch.value < LEAST_FELT) senses.touch.label = ''
  solo.phase = 'completed'
  solo.metrics = [...solo.metrics, { at: now, mode: solo.mode || 'shared', chord: solo.chord || 'release' }].slice(
    -KEPT_METRICS,
  )
}

export interface EmbodiedEvent {
  eventId: string
  text: string
  actor: ChatMessage['role']
  now: number
  /** It may be said of a child: what it tells of touch is no desire. */
  ofChild?: boolean
}

/** What holds for a role's body beside its state. */
export interface BodyOptions {
  soloEnabled: boolean
  minor: boolean
}

const warmUp = ({ drives, senses, solo }: EmbodiedState, now: number): void => {
  solo.phase = 'warming'
  solo.startedAt = now
  solo.mode = drives.attachment >= drives.libido ? 'recall' : 'fantasy'
  solo.chord = senses.touch.label || senses.sound.label || '余温'
  solo.pendingHandoff = '仅作为内在倾向，不自动发送消息'
}

const feelDesire = (
  body: EmbodiedState,
  { touch, intimacy, releaseSignal }: EmbodiedCues,
  { eventId, now }: EmbodiedEvent,
  weight: number,
): void => {
  const { drives, arousal } = body
  const recovered = now >= arousal.refractoryUntil
  if (touch) drives.libido = share(drives.libido + 0.05 * weight)
  if (touch || intimacy) {
    const push = (intimacy ? 0.2 : 0.08) * weight * (0.6 + 0.4 * drives.libido)
    if (recovered) arousal.value = share(arousal.value + push * arousal.reserve)
    drives.libido = share(drives.libido + (intimacy ? 0.07 : 0.025) * weight)
  }
  if (releaseSignal && recovered && arousal.value >= 0.88) applyEmbodiedRelease(body, eventId, now)
}

/** One message reaches the body; the same one never twice. */
const applyEmbodiedEvent = (body: EmbodiedState, event: EmbodiedEvent, options: BodyOptions): void => {
  const { eventId, text, actor, now } = event
  const innocent = options.minor || event.ofChild === true
  const { drives, senses, arousal, solo } = body
  decayEmbodiedState(body, now)
  if (!eventId || arousal.processedEventIds.includes(eventId)) return
  arousal.processedEventIds = [...arousal.processedEventIds, eventId].slice(-KEPT_IDS)
  solo.lastInteractionAt = now
  const cues = readEmbodiedCues(text, actor)
  if (!cues || (innocent && cues.intimacy)) return

  const weight = actor === 'assistant' ? 0.65 : 1
  const gain = (drive: DriveKey, by: number) => {
    drives[drive] = share(drives[drive] + by * weight)
  }
  const sense = (key: SenseKey, by: number, label: string) => {
    senses[key] = { value: share(senses[key].value + by * weight), label, at: now }
  }
  gain('attachment', cues.touch ? 0.03 : 0.008)
  gain('social', 0.012)
  if (cues.touch) sense('touch', 0.34, (!innocent && cues.part) || CLOSENESS)
  if (cues.smell) {
    sense('smell', 0.24, '气息')
    gain('reflection', 0.016)
  }
  if (cues.taste) {
    sense('taste', 0.2, '余味')
    gain('curiosity', 0.018)
  }
  if (cues.sound) {
    sense('sound', 0.25, '声音')
    gain('attachment', 0.014)
  }
  if (innocent) return
  feelDesire(body, cues, event, weight)
  if (solo.phase === 'idle' && embodiedIntent(body, options.soloEnabled) === 'solo_candidate') warmUp(body, now)
}

/** The body of then, to be changed. */
export const copyOf = (body: EmbodiedState, minor: boolean): EmbodiedState =>
  deepClone(minor ? withoutDesire(body) : body)

/** The body after these messages, the oldest first. */
export const liveThrough = (then: EmbodiedState, events: EmbodiedEvent[], options: BodyOptions): EmbodiedState => {
  const body = copyOf(then, options.minor)
  for (const event of events) applyEmbodiedEvent(body, event, options)
  return body
}
