import { weekdayStamp } from '#src/agent/history/message-text-rules'
import { spokenText } from '#src/agent/model/silence-rules'
import type { TimelineEntry } from '#src/life/types'
import { MINUTE_MS } from '#src/runtime/basics/date-rules'
import type { Runtime } from '#src/runtime/runtime'
import { placeNameIn } from '../places/place-rules'
import type { CityPersonId, CitySnapshot, CityState } from '../types'
import { toldSpeaker } from './scene-rules'

/** How scenes change the town. */
export interface SceneTown {
  /** One change after all that were asked for before; answers how things stand then. */
  change(change: (state: CityState) => CityState): Promise<CitySnapshot>
  /** When the role has no time. */
  busyBlocks(roleId: string): readonly TimelineEntry[]
}

export interface SceneQuestion {
  roleId: string
  /** What it is about, in the role's prompt. */
  label: string
  text: string
  sessionKey: string
  /** Who else is there. */
  company: CityPersonId[]
  /** False as soon as no answer could be used any more: then the request ends. */
  isWanted(): boolean
}

export interface Asking {
  /** Scenes are on, and the user has the app in front: only then is a model asked. */
  isActive(): boolean
  isAble(roleId: string): boolean
  /** As roles read it. */
  nameOf(person: CityPersonId): string
  /** As that role reads it. */
  placeName(placeId: string, roleId: string): string
  /** What the role says; empty when it says nothing. */
  ask(question: SceneQuestion): Promise<string>
  /** Ends the request that is under way, or only one that nobody waits for any more. */
  stop(which?: 'unwanted'): void
}

const ANSWER_LIMIT_MS = 0.75 * MINUTE_MS

const PARTNER = '你是用户明确设置的正宫，可以按性格吃醋、关心或赶来见面，但不能强迫用户离开、替用户移动或绕过授权。'

/** One question at a time, to one role, paid for by the user. */
export const createAsking = (rt: Runtime): Asking => {
  let current: { controller: AbortController; isWanted(): boolean } | undefined

  const nameOf = (person: CityPersonId) =>
    person === 'user'
      ? toldSpeaker({ speaker: person, name: rt.roles.userDisplayName() })
      : rt.roles.findRole(person)?.character.name.trim() || 'TA'

  const isAble = (roleId: string) => {
    const asleep = rt.roles.isRoleDormant(roleId) && !(rt.phone.platform === 'android' && rt.town.state().allowDormant)
    return Boolean(rt.roles.findRole(roleId)?.provider.apiKey) && !asleep
  }

  return {
    isActive() {
      const { enabled, socialEnabled } = rt.town.state()
      return enabled && socialEnabled && !rt.phone.page.hidden()
    },
    isAble,
    nameOf,
    placeName: (placeId, roleId) => placeNameIn(rt.town.placesFor(roleId), placeId),

    async ask({ roleId, label, text, sessionKey, company, isWanted }) {
      const role = rt.roles.findRole(roleId)
      if (!role || !isAble(roleId)) throw new Error('角色休眠或尚未配置模型')
      const others = company.filter((id) => id !== 'user' && id !== roleId)
      const withMinor = () => [roleId, ...others].some((id) => rt.roles.isWithMinor(id))
      const amongAdults = !withMinor()
      const system = [
        `【小城${label}】`,
        rt.lifePersona(role, others.length > 0),
        '只扮演你自己，不代替其他人或用户发言，不创造用户的位置、行动或共同往事。现场资料是虚拟小城。',
        `「${nameOf('user')}」（发言里 speaker 是 user）就是平时和你聊天的人，不是你自己。`,
        rt.town.isPartner(roleId) ? PARTNER : '',
      ].join('\n')
      const mine = { controller: new AbortController(), isWanted }
      current = mine
      try {
        const cue = `现在是${weekdayStamp(rt.phone.clock.now())}。${text}`
        const reply = await rt.models.askAsCharacter(role, system, cue, sessionKey, {
          signal: mine.controller.signal,
          timeLimitMs: ANSWER_LIMIT_MS,
          participantIds: others,
          // The phone's own HTTP client goes on with a request that was stopped, and the user pays for it.
          browserTransport: true,
        })
        // Somebody has turned out to be a minor: what was written without the rule for minors is not used.
        return amongAdults && withMinor() ? '' : spokenText(reply.text)
      } finally {
        if (current === mine) current = undefined
      }
    },

    stop(which) {
      if (which !== 'unwanted' || !current?.isWanted()) current?.controller.abort()
    },
  }
}
