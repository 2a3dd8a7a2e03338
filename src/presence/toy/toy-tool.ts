import { inputSchema, type LocalTool } from '#src/agent/tools/local-tool-rules'
import type { ToolContext } from '#src/agent/types'
import { numberOf } from '#src/runtime/basics/value-rules'
import type { Runtime } from '#src/runtime/runtime'
import { clampLevel } from './toy-rules'

export const createToyTool = (rt: Runtime): LocalTool => {
  /** Only while the user wants it, and among adults: a reply may go on after the user has turned to another role. */
  const isAllowed = ({ roleId, participantIds = [], ofChild }: ToolContext) =>
    !ofChild &&
    rt.records.settings().bleDevice.aiControlEnabled &&
    ![roleId, rt.roles.activeRoleId(), ...participantIds].some((id) => rt.roles.isWithMinor(id))

  return {
    name: 'control_device',
    title: '控制设备',
    description:
      '控制用户已连接的震动设备。顺着对话里的情绪起伏自然地使用，不要频繁调用，也不要一次比一次强。每次最多持续 60 秒，之后自动归零；想继续，就稍后再调用一次。',
    inputSchema: inputSchema(
      {
        intensity: {
          type: 'integer',
          minimum: 0,
          maximum: 100,
          description: '强度 0-100，0 表示立即停止；实际强度可能被用户设置的安全上限压低',
        },
        duration_seconds: {
          type: 'integer',
          minimum: 1,
          maximum: 60,
          description: '持续多少秒后归零，1-60；更大的值按 60 算，不填也是 60，不会一直保持',
        },
      },
      ['intensity'],
    ),
    ability:
      'TA 配对的设备已经连接，也允许你控制：你可以把 control_device 当作亲密互动主动使用，节奏和强度由你自己把握。',
    inTurn: 'always',
    listedWhenDenied: true,
    offered: (context) => Boolean(rt.controllers.device()?.isConnected()) && isAllowed(context),
    async run({ intensity, duration_seconds }, context) {
      const controller = rt.controllers.device()
      // Asked again: the switch, or who somebody is said to be, may have changed since the reply began.
      if (!controller || !isAllowed(context)) throw new Error('设备控制未就绪')
      const seconds = numberOf(duration_seconds, Number.NaN)
      return controller.aiSetIntensity(clampLevel(intensity), Number.isNaN(seconds) ? undefined : seconds)
    },
  }
}
