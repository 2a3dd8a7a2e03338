import type { PromptRows } from '#src/agent/prompt/prompt-row-rules'
import { clockText } from '#src/runtime/basics/date-rules'
import type { Runtime } from '#src/runtime/runtime'
import { freeEntries, MOST_ACTIVITIES } from './own-life/own-life-rules'
import { OWN_LIFE_TOOL } from './own-life/own-life-tool'
import { chatSparkText } from './sparks/spark-rules'

/** What a role is told of its own life. Its day itself stays out of the prompt. */
export const createLifeRows = (rt: Runtime): PromptRows => ({
  ownLife: ({ role, toolNames }) =>
    toolNames?.includes(OWN_LIFE_TOOL)
      ? `【自主生活】你可以用 shape_my_life 补充适合人设的身份、作息、地点、兴趣；也可以主动安排尚未发生的自由时段，让每天有变化，不必每轮改。尊重对方明确设定，不篡改真实经历或共同约定。当前生活设定：${JSON.stringify(role.character.worldProfile)}`
      : '',

  freePlans({ role, toolNames }) {
    if (!toolNames?.includes(OWN_LIFE_TOOL)) return ''
    const today = rt.worldDays.timelineOf({ characterId: role.id })
    const plans = rt.town
      .besideDates(role.id, freeEntries(today, rt.phone.clock.now()))
      .slice(0, MOST_ACTIVITIES)
      .map(({ id: entryId, title, startAt, endAt }) => ({
        entryId,
        title,
        startAt,
        endAt,
        // Models misread milliseconds.
        time: `${clockText(startAt)}-${clockText(endAt)}`,
      }))
    return plans.length ? `今天可自行调整的自由安排：${JSON.stringify(plans)}` : ''
  },

  chatSpark({ role }) {
    const { enabled, chatSparkEnabled } = rt.records.settings().worldSystem
    return enabled && chatSparkEnabled ? chatSparkText(rt.chatSparks.getChatSparkStatus(role.id)) : ''
  },
})
