import { DAY_MS, daysBetween, HOUR_MS } from '#src/runtime/basics/date-rules'
import { clamp, listOf } from '#src/runtime/basics/value-rules'
import { BABY_NEEDS, BABY_STAGES, stageForAge } from '../baby-rules'
import { seededFraction } from '../seed-rules'
import type { Baby, BabyEvent, BabyNeed, GrowthPolicy } from '../types'
import { boundsOfDate, localDateInZone, minuteOfDayInZone } from '../zone-rules'
import { babyEvent, type CareAction, careActionOf } from './event-rules'

const BABY_CARE_EFFECTS: Readonly<Record<CareAction, Partial<Record<BabyNeed, number>>>> = {
  feed: { satiety: 30 },
  sleep: { energy: 35 },
  clean: { hygiene: 40 },
  play: { stimulation: 25, comfort: 10, energy: -5 },
  hug: { comfort: 25 },
}

/** In points an hour, for a baby of middling temperament. */
const BABY_NEED_DECAY: Readonly<Record<BabyNeed, number>> = {
  satiety: 1.6,
  energy: 1.3,
  comfort: 0.9,
  hygiene: 0.8,
  stimulation: 1.2,
}
const BABY_TEMPERAMENT_SPREAD = 0.4

/** The age in days at which each is reached. */
const BABY_MILESTONES = [
  ['first_smile', 60],
  ['rolls_over', 140],
  ['first_word', 330],
  ['first_step', 390],
  ['short_sentences', 720],
] as const

const BABY_SICK_MIN_AGE_DAYS = 30
const BABY_MAX_RUN_EVENTS = 60

const DEFAULT_GROWTH_POLICY = {
  /** No need stays below it: somebody always looks after the baby. */
  floor: 30,
  /** For each day. */
  sickChance: 0.008,
  sickRecoveryDays: 2,
  /** Hours that one run lives through; of a longer absence the last ones. */
  maxBlocks: 24 * 400,
}

const needDecayPerHour = (temperamentSeed: string, need: BabyNeed): number => {
  const lean = (seededFraction(temperamentSeed, `decay:${need}`) - 0.5) * 2
  return BABY_NEED_DECAY[need] * (1 + lean * BABY_TEMPERAMENT_SPREAD)
}

const oneDecimal = (value: number): number => Math.round(value * 10) / 10

const moodOf = (needs: Baby['needs']): string => {
  const mean = BABY_NEEDS.reduce((sum, need) => sum + needs[need], 0) / BABY_NEEDS.length
  if (mean >= 70) return '开心'
  return mean >= 45 ? '平静' : '闹小脾气'
}

/** Whole days since birth, as the baby's own clocks and calendar count them. */
export const babyAgeDays = ({ bornAt, timezone }: Pick<Baby, 'bornAt' | 'timezone'>, now: number): number => {
  const days = daysBetween(localDateInZone(bornAt, timezone), localDateInZone(now, timezone))
  const dayIsFull = minuteOfDayInZone(now, timezone) >= minuteOfDayInZone(bornAt, timezone)
  return Math.max(0, dayIsFull ? days : days - 1)
}

interface Simulation {
  baby: Baby
  /** The whole log: care that was given since the last run is settled now. */
  events: BabyEvent[]
  now: number
  policy?: Partial<GrowthPolicy & typeof DEFAULT_GROWTH_POLICY>
}

/** Lives through the hours since the baby was last looked at. What happened in them is not in the log yet. */
export const simulateBaby = ({
  baby,
  events,
  now,
  policy,
}: Simulation): { baby: Baby; generatedEvents: BabyEvent[] } => {
  const { id, timezone, temperamentSeed, bornAt, lastSimulatedAt } = baby
  if (baby.status === 'paused' || now <= lastSimulatedAt) return { baby, generatedEvents: [] }
  const { floor, sickChance, sickRecoveryDays, maxBlocks, growthAgeDays } = { ...DEFAULT_GROWTH_POLICY, ...policy }

  const needs = { ...baby.needs }
  const attachment = { ...baby.attachment }
  const milestoneFlags = { ...baby.milestoneFlags }
  const generatedEvents: BabyEvent[] = []
  const happened = (type: BabyEvent['type'], at: number, key: string, payload: BabyEvent['payload']) => {
    if (generatedEvents.length < BABY_MAX_RUN_EVENTS) generatedEvents.push(babyEvent(baby, { type, at, key, payload }))
  }
  const raise = (needy: readonly BabyNeed[], least: number) => {
    for (const need of needy) needs[need] = Math.max(needs[need], least)
  }

  const own = events.filter(({ babyId }) => babyId === id)
  const lastEpisode = own.filter(({ type }) => type === 'HEALTH_EPISODE_STARTED').pop()
  /** The date on which the baby fell ill; empty while it is well. */
  let unwellSince =
    baby.wellbeing.healthState === 'unwell' ? localDateInZone(lastEpisode?.occurredAt ?? lastSimulatedAt, timezone) : ''
  const recover = (at: number, resolvedBy: 'care' | 'auto', cause: string) => {
    unwellSince = ''
    happened('HEALTH_EPISODE_RESOLVED', at, `health:recovered:${cause}`, { resolvedBy })
  }

  const settle = ({ id: eventId, type, actorType, occurredAt, payload }: BabyEvent) => {
    if (type === 'AUTO_CARE_GIVEN') {
      const tended = listOf(payload.needs)
      raise(
        BABY_NEEDS.filter((need) => tended.includes(need)),
        floor + 5,
      )
    }
    const action = type === 'CARE_GIVEN' && careActionOf(payload.action)
    if (!action) return
    for (const [need, gain] of Object.entries(BABY_CARE_EFFECTS[action]) as [BabyNeed, number][]) {
      needs[need] = oneDecimal(clamp(needs[need] + gain, 0, 100))
    }
    if (actorType === 'user') attachment.user = Math.min(100, attachment.user + 1)
    if (actorType === 'character') attachment.coParent = Math.min(100, attachment.coParent + 1)
    if (unwellSince && (action === 'feed' || action === 'hug')) recover(occurredAt, 'care', eventId)
  }
  const unsettled = own
    .filter(({ occurredAt }) => occurredAt > lastSimulatedAt && occurredAt <= now)
    .sort((a, b) => a.occurredAt - b.occurredAt || (a.id < b.id ? -1 : 1))
  const settleUntil = (end: number) => {
    while (unsettled[0] && unsettled[0].occurredAt <= end) settle(unsettled.shift()!)
  }

  const decay = BABY_NEEDS.map((need) => [need, needDecayPerHour(temperamentSeed, need)] as const)
  const hours = Math.floor((now - lastSimulatedAt) / HOUR_MS)
  if (hours > maxBlocks) raise(BABY_NEEDS, floor + 10)
  // Who looks in every half hour would keep the hours from ever being full.
  const livedUntil = hours > 0 || unsettled.length > 0 ? now : lastSimulatedAt
  const start = hours > maxBlocks ? now - maxBlocks * HOUR_MS : lastSimulatedAt
  let date = localDateInZone(start, timezone)
  let tendedOn = ''

  for (let end = start + HOUR_MS; end <= now; end += HOUR_MS) {
    settleUntil(end)
    for (const [need, fall] of decay) needs[need] = Math.max(0, needs[need] - fall)
    const today = end < boundsOfDate(date, timezone).end ? date : localDateInZone(end, timezone)
    const low = BABY_NEEDS.filter((need) => needs[need] < floor)
    if (low.length) {
      raise(low, floor + 5)
      if (tendedOn !== today) happened('AUTO_CARE_GIVEN', end, `autocare:${today}`, { needs: low, autoCare: true })
      tendedOn = today
    }
    if (today === date) continue
    date = today
    if (unwellSince && daysBetween(unwellSince, date) >= sickRecoveryDays) recover(end, 'auto', `auto:${date}`)
    const mayFallIll = !unwellSince && end - bornAt >= BABY_SICK_MIN_AGE_DAYS * DAY_MS
    if (mayFallIll && seededFraction(temperamentSeed, `health:${date}`) < sickChance) {
      unwellSince = date
      const payload = { localDate: date, expectedRecoveryDays: sickRecoveryDays }
      happened('HEALTH_EPISODE_STARTED', end, `health:start:${date}`, payload)
    }
  }
  settleUntil(now)

  const growthAge = growthAgeDays ?? (now - bornAt) / DAY_MS
  for (const [flag, days] of BABY_MILESTONES) {
    if (growthAge < days || milestoneFlags[flag]) continue
    milestoneFlags[flag] = true
    const at = growthAgeDays === undefined ? bornAt + days * DAY_MS : now
    happened('MILESTONE_REACHED', at, `milestone:${flag}`, { flag, days })
  }

  const stage = stageForAge(growthAge * DAY_MS)
  // A backup may bring a child into a browser that grew by the nursery of a phone.
  const isYounger = BABY_STAGES.indexOf(stage) < BABY_STAGES.indexOf(baby.stage)
  const moodState = unwellSince ? '不舒服' : moodOf(needs)
  raise(BABY_NEEDS, floor)
  for (const need of BABY_NEEDS) needs[need] = oneDecimal(needs[need])
  const grown: Baby = {
    ...baby,
    needs,
    wellbeing: { healthState: unwellSince ? 'unwell' : 'healthy', moodState },
    attachment,
    milestoneFlags,
    stage: growthAgeDays === undefined && isYounger ? baby.stage : stage,
    lastSimulatedAt: livedUntil,
    updatedAt: now,
    version: baby.version + 1,
  }
  return { baby: grown, generatedEvents }
}
