import { clamp } from '#src/runtime/basics/value-rules'
import { ONLY_IF_MEANT } from '../desire/desire-text-rules'
import type { DriveKey, EmbodiedSnapshot, EmbodiedState } from '../types'
import { type BodyOptions, copyOf, decayEmbodiedState, embodiedIntent, LEAST_FELT, TEASING } from './body-rules'
import { EMBODIED_DRIVES, EMBODIED_SENSES, fromKeys } from './embodied-rules'

/** A body as screens show it and as the role feels it. */

/** The hour of the day at which a drive is strongest, and by how much. */
const DRIVE_CIRCADIAN: Record<DriveKey, [peakHour: number, amplitude: number]> = {
  attachment: [22, 0.05],
  curiosity: [10, 0.08],
  reflection: [23, 0.07],
  duty: [14, 0.06],
  social: [19, 0.06],
  fatigue: [3, 0.08],
  libido: [23, 0.07],
  stress: [16, 0],
}

/** How far the time of day lifts a drive. */
const circadianOffset = (drive: DriveKey, time: number): number => {
  const date = new Date(time)
  const [peakHour, amplitude] = DRIVE_CIRCADIAN[drive]
  return amplitude * Math.cos((2 * Math.PI * (date.getHours() + date.getMinutes() / 60 - peakHour)) / 24)
}

/** The body as it is at that moment, for screens and prompts. */
export const embodiedSnapshot = (then: EmbodiedState, now: number, minor: boolean): EmbodiedSnapshot => {
  const body = copyOf(then, minor)
  decayEmbodiedState(body, now)
  const { drives, senses, arousal, solo } = body
  const lifted = (key: DriveKey) =>
    minor && key === 'libido' ? 0 : clamp(drives[key] + circadianOffset(key, now), 0, 1)
  return {
    drives: fromKeys(EMBODIED_DRIVES, lifted),
    senses: EMBODIED_SENSES.filter((key) => senses[key].value >= LEAST_FELT).map((key) => ({
      key,
      label: senses[key].label || key,
      value: senses[key].value,
    })),
    arousal: arousal.value,
    refractory: now < arousal.refractoryUntil,
    intent: embodiedIntent(body, false),
    solo: { phase: solo.phase, mode: solo.mode },
    minor,
  }
}

const INCLINATIONS: Record<DriveKey, string> = {
  attachment: '想靠近',
  curiosity: '想探究',
  reflection: '在回味',
  duty: '想照顾好事情',
  social: '想回应',
  fatigue: '需要放慢',
  libido: '被点燃',
  stress: '有些绷紧',
}

const rhythm = ({ refractory, arousal }: EmbodiedSnapshot): string => {
  if (refractory) return '正在短暂恢复，节奏应自然放缓'
  if (arousal >= 0.78) return '身体已经明显被点燃，保持克制与尊重'
  if (arousal >= 0.38) return '有一点隐约的热度'
  return '节奏平稳'
}

/** What the role feels of its body; never a number. */
export const embodiedPrompt = (body: EmbodiedState, now: number, { soloEnabled, minor }: BodyOptions): string => {
  const snapshot = embodiedSnapshot(body, now, minor)
  const { drives, senses, solo } = snapshot
  // 抱歉 and 父亲 hold a touch, too: only what would tease, whatever the hour, is told as desire.
  const burns = drives.libido - circadianOffset('libido', now) >= TEASING
  const told = EMBODIED_DRIVES.filter((key) => key !== 'libido' || burns)
  const strongest = told.reduce((first, key) => (drives[key] > drives[first] ? key : first))
  const inclination = drives[strongest] > 0 ? INCLINATIONS[strongest] : '平稳'
  const traces = senses.map(({ label }) => label).join('、') || '没有明显残留'
  const alone =
    soloEnabled && solo.phase === 'warming' ? '独处时可能浮现一点 solo 倾向；它不能自动外发，更不能代替用户同意。' : ''
  // A whole evening of such words, or a friend's hugs, add up.
  const onlyIfMeant = burns ? ONLY_IF_MEANT : ''
  return `【此刻身体状态】${onlyIfMeant}这是已持久化的内在状态，不是用户说的话，也不是需要汇报的数据。让它只无声影响节奏、措辞和动作；绝不复述数值、解析过程或系统名称。当前倾向：${inclination}。感官余韵：${traces}。身体节奏：${rhythm(snapshot)}。${alone}`
}
