import { inputSchema, type LocalTool } from '#src/agent/tools/local-tool-rules'
import { saveOrUndo } from '#src/runtime/basics/save-or-undo'
import type { Runtime } from '#src/runtime/runtime'
import { applyLifeActivities, checkLifeProfilePatch, MOST_ACTIVITIES, PROFILE_FIELDS } from './own-life-rules'

export const OWN_LIFE_TOOL = 'shape_my_life'

const text = (maxLength?: number) => ({ type: 'string', ...(maxLength && { maxLength }) })

const PROFILE = inputSchema({
  ...Object.fromEntries(PROFILE_FIELDS.map((field) => [field, text(80)])),
  interests: { type: 'array', maxItems: 12, items: text() },
})

const ACTIVITY = inputSchema({ entryId: text(), title: text(120), description: text(400), location: text(80) }, [
  'entryId',
  'title',
])

/** The role shapes its own days: what it is, when it sleeps and works, what it does with the free hours ahead. */
export const createOwnLifeTool = (rt: Runtime): LocalTool => {
  const isOn = (roleId: string): boolean =>
    rt.phone.platform === 'android' &&
    rt.records.settings().worldSystem.enabled &&
    rt.roles.findRole(roleId)?.character.androidWorldAutonomy !== false

  return {
    name: OWN_LIFE_TOOL,
    title: '调整自己的生活设定',
    description:
      '根据自己的人设调整模拟生活的身份、作息、地点、兴趣，或改写今天尚未开始的自由安排。不得改写用户明确的人设、已经发生的事实或共同约定。只有工具返回成功才算保存。入睡和起床的时间每天都一样，周末也是：TA 想要周末不同，就如实说做不到。',
    inputSchema: inputSchema({
      profile: PROFILE,
      activities: { type: 'array', maxItems: MOST_ACTIVITIES, items: ACTIVITY },
    }),
    offered: ({ roleId }) => isOn(roleId),
    // It is the role's own life: nobody is asked.
    permission: (stored) => (stored === 'deny' ? 'deny' : 'allow'),

    async run({ profile, activities: given }, { roleId }) {
      // Some models send null for what they leave out.
      const activities = given ?? []
      if (!isOn(roleId)) throw new Error('角色自主生活未开启')
      const patch = checkLifeProfilePatch(profile)
      const before = rt.worldDays.timelineOf({ characterId: roleId })
      const isPlanned = !Array.isArray(activities) || activities.length > 0
      const planned = isPlanned && applyLifeActivities(before, activities, rt.phone.clock.now())
      const isReshaped = Object.keys(patch).length > 0
      if (!planned && !isReshaped) throw new Error('请提供要调整的生活设定或自由安排')

      // Put in place before anything is waited for: a chat may come into the day meanwhile.
      if (planned) rt.worldDays.replaceTimeline(planned)
      const undoPlans = () => {
        const isStillThere = planned && rt.worldDays.timelineOf(planned) === planned
        if (isStillThere && before) rt.worldDays.replaceTimeline(before)
      }
      if (isReshaped)
        await saveOrUndo(
          rt.worldDays.saveWorldProfile(patch, roleId).then(() => {}),
          undoPlans,
        )
      if (planned) await saveOrUndo(rt.records.persistDb(), undoPlans)

      rt.phone.events.emit('vemo-android-life-changed')
      return {
        ok: true,
        profile: { ...rt.roles.requireActingRole(roleId).character.worldProfile },
        message: '已保存。身份和作息用于之后生成的生活，自由安排已更新；真实记录和共同约定保留。',
      }
    },
  }
}
