import { inputSchema, type LocalTool } from '#src/agent/tools/local-tool-rules'
import type { AffectionateActionName } from '#src/agent/types'
import { isAgeAwaited } from '#src/runtime/role/own-words'
import type { Runtime } from '#src/runtime/runtime'
import { affectionateActions, gesturesWith } from './affectionate-action-rules'

const textsOf = (gestures: AffectionateActionName[]) => {
  const labels = gestures.map((name) => affectionateActions[name].label).join('、')
  return {
    description: `在你们的单聊里做一个看得见的小动作：${labels}。它只会在聊天里留下一条带名字的系统事件，没有任何现实中的动作。只有当用户明确想要、刚对你做了同样的动作，或者你自然地想这样回应时才用；不要每轮都用，也不要用它代替文字回复。`,
    inputSchema: inputSchema({ action: { type: 'string', enum: gestures, description: labels } }, ['action']),
  }
}

export const createGestureTool = (rt: Runtime): LocalTool => {
  const mayBeWithMinor = (roleId: string) => isAgeAwaited(rt) || rt.roles.isWithMinor(roleId)
  return {
    name: 'express_affectionate_action',
    title: '用一个亲密小动作回应 TA',
    ...textsOf(gesturesWith(false)),
    ability: ({ id }) =>
      rt.phone.platform === 'web'
        ? ''
        : `想对 TA 做一个小动作，就真的调用 express_affectionate_action，action 填 ${gesturesWith(mayBeWithMinor(id)).join('、')}；不要把工具名或 [[express_affectionate_action:pat]] 这样的标记写进回复。没有这个工具时，就用文字表达，不要说成系统动作。`,
    inTurn: 'always',
    textsFor: ({ roleId }) =>
      mayBeWithMinor(roleId) ? { title: '用一个小动作回应 TA', ...textsOf(gesturesWith(true)) } : {},
    async run({ action }, { roleId }) {
      const interaction = rt.bodies.affectionateAction(roleId, action, 'assistant')
      if (!interaction) {
        throw new Error(rt.roles.isWithMinor(roleId) ? '动作只能是拍一拍' : '亲密动作只能是拍一拍、亲一亲或摸一摸')
      }
      const message = `已记录动作：${interaction.eventLabel}。接下来继续自然回复，不要把它解释成工具或系统。`
      return { ok: true, interaction, message }
    },
  }
}
