import { normalizeProvider } from '#src/agent/model/provider-rules'
import { saveOrUndo } from '#src/runtime/basics/save-or-undo'
import { cutText, oneLine } from '#src/runtime/basics/text-rules'
import { logFailure } from '#src/runtime/log-failure'
import type { Runtime } from '#src/runtime/runtime'
import type { RoleProfile } from '#src/runtime/types'
import type { WorldReflection, WorldTimeline } from '../types'
import { boundsOfDate } from '../zone-rules'
import {
  hasRightLength,
  NOT_OVER,
  reflectionBegun,
  reflectionFailed,
  reflectionOf,
  reflectionPrompt,
  TRY_AGAIN,
  withoutHeading,
} from './reflection-rules'
import { type DayMoments, MOST_MOMENTS, timelineMoments } from './texts/moment-rules'
import type { RoleDate } from './world-days'

export type ReflectionResult =
  | { enabled: false; reason: 'disabled'; reflection: null }
  | {
      enabled: true
      /** This version of the day has its reflection, or its failure, already. */
      reused?: true
      /** The day changed while the role was writing. */
      discarded?: true
      reflection: WorldReflection | null
      timeline: WorldTimeline | null
    }

/** What a role writes about its day, once for each version of the day. */
export interface WorldReflections {
  generateWorldTimelineReflection(day?: RoleDate): Promise<ReflectionResult>
}

const MOST_TEXT = 1200

export const createWorldReflections = (rt: Runtime): WorldReflections => {
  const put = (timeline: WorldTimeline, reflection: WorldReflection | undefined): WorldTimeline => {
    const changed = { ...timeline, reflection }
    rt.worldDays.replaceTimeline(changed)
    return changed
  }

  const announceWorldReflection = ({ characterId, localDate, reflection }: WorldTimeline) =>
    rt.phone.events.emit('morvik-world-reflection-changed', { characterId, localDate, reflection })

  /** The day itself holds no date in the town: an appointment in it would call the role away. */
  const momentsOf = (timeline: WorldTimeline): DayMoments => {
    const bounds = boundsOfDate(timeline.localDate, timeline.timezone)
    const dates = rt.town.meetingPlaces(timeline.characterId, bounds).map((location) => ({
      title: '和用户见面',
      location,
      source: 'observed' as const,
      sharedWithUser: true,
      mood: null,
    }))
    const day = timelineMoments(timeline, Math.max(0, MOST_MOMENTS - dates.length))
    return { ...day, moments: [...dates, ...day.moments].slice(0, MOST_MOMENTS) }
  }

  const write = async (role: RoleProfile, timeline: WorldTimeline): Promise<string> => {
    const { localDate, version } = timeline
    const entries = timeline.entries.filter(({ startAt }) => startAt <= rt.phone.clock.now())
    const isOver = entries.length === timeline.entries.length
    const system = reflectionPrompt(rt.roles.withUserName(role), timeline) + (isOver ? '' : NOT_OVER)
    const content = JSON.stringify(momentsOf({ ...timeline, entries }))
    const ask = async (more: string, key: string) => {
      const options = { tools: false, roleId: role.id, provider: role.provider } as const
      const sessionKey = `vemo-world-reflection:${role.id}:${localDate}:v${version}${key}`
      const { text } = await rt.models.askModel(system + more, [{ role: 'user', content }], sessionKey, options)
      return withoutHeading(text)
    }
    const first = await ask('', '')
    if (hasRightLength(first)) return first
    const second = await ask(TRY_AGAIN, ':retry').catch((error) => {
      if (!first) throw error
    })
    // It will not be asked again about this day: a text of another length is better than none.
    const text = second || first
    if (!text) throw new Error('模型没有写下内容')
    return cutText(text, MOST_TEXT)
  }

  return {
    async generateWorldTimelineReflection(day = {}) {
      const { enabled, modelReflectionEnabled } = rt.records.settings().worldSystem
      if (!enabled) throw new Error('请先开启角色生活世界')
      if (!modelReflectionEnabled) return { enabled: false, reason: 'disabled', reflection: null }
      const role = rt.roles.findRole(day.characterId ?? rt.roles.activeRoleId())
      if (!role) throw new Error('找不到这个角色')
      const { apiKey, model } = normalizeProvider(role.provider, rt.phone.platform)
      if (!apiKey) throw new Error('请先在「角色与模型」中为 TA 填写 API Key')
      if (!model) throw new Error('请先填写模型名称')
      const timeline = rt.worldDays.timelineOf({ ...day, characterId: role.id })
      if (!timeline) throw new Error('这一天还没有可写的归档')
      const known = reflectionOf(timeline)
      if (known) return { enabled: true, reused: true, reflection: known, timeline }

      const { characterId, localDate, version } = timeline
      /** The day as it is now, if it is still the one that the role writes about. */
      const sameDay = () => {
        const stored = rt.worldDays.timelineOf({ characterId, localDate })
        const isSame = stored?.version === version && stored.reflection?.status === 'generating'
        return isSame ? stored : undefined
      }
      const earlier = timeline.reflection?.text
      const begun = put(timeline, reflectionBegun(version, earlier))
      await saveOrUndo(rt.records.persistDb(), () => {
        const stored = sameDay()
        if (stored) put(stored, timeline.reflection)
      })
      announceWorldReflection(begun)

      let text: string
      try {
        text = await write(role, begun)
      } catch (error) {
        const stored = sameDay()
        if (stored) {
          const failed = put(stored, reflectionFailed(version, earlier))
          await logFailure('[world-reflection]', rt.records.persistDb)
          announceWorldReflection(failed)
        }
        throw error
      }
      const stored = sameDay()
      if (!stored) {
        const changed = rt.worldDays.timelineOf({ characterId, localDate }) ?? null
        return { enabled: true, discarded: true, reflection: null, timeline: changed }
      }
      const reflection: WorldReflection = {
        ...reflectionBegun(version),
        status: 'ready',
        text,
        generatedAt: rt.phone.clock.now(),
      }
      const written = put(stored, reflection)
      const beginning = `${localDate} 的归档自述：`
      rt.memories.setLine(characterId, 'world_reflection', beginning, cutText(oneLine(text), 160))
      // Written and paid for: it stays, saved or not.
      await rt.records.persistDb().finally(() => announceWorldReflection(written))
      return { enabled: true, reflection, timeline: written }
    },
  }
}
