import { cutText } from '#src/runtime/basics/text-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { ReplyTurn } from '../reply/replies'
import { toolFailure } from '../tools/tool-runner'
import { lastUserText } from '../tools/turn-choice-rules'
import type { CallMessage, ModelReply, ToolContext, ToolRequest } from '../types'
import {
  appendLockFailure,
  type HostAction,
  LOCK_AUDITOR,
  LOCK_TOOL_NAMES,
  mayClaimLock,
  readAuditedAction,
  wasCarriedOut,
} from './host-lock-rules'
import { detectLockIntent } from './lock-intent-rules'

/** Sees to it that locks on the user's apps and on the chat are real, whatever the model says. */
export interface HostLock {
  /** Carries out the lock or unlock that the user's last message asks for, before the role is asked. */
  runExplicitLockRequest(history: CallMessage[], context: ToolContext): Promise<HostAction | null>
  /** Carries out what the reply only announces, and answers the reply's text; a failure is told at its end. */
  keepLockPromise(reply: ModelReply, turn: ReplyTurn): Promise<{ text: string; carriedOut: boolean }>
}

export const createHostLock = (rt: Runtime): HostLock => {
  const whyNotOffered = (): string => {
    if (rt.phone.platform !== 'android') return '这台设备不支持锁定'
    if (!rt.records.settings().appLock.aiLockEnabled) return '「允许 AI 锁定 App」开关尚未开启'
    const controller = rt.controllers.appLock()
    if (!controller?.isAvailable() && !controller?.isReady()) return 'App 锁定组件仍在初始化，请稍后再试'
    return '锁定工具当前不可用'
  }

  const isChatLocked = async (): Promise<boolean> => {
    const lock = await rt.controllers
      .appLock()
      ?.getConversationLock()
      .catch(() => ({ active: true }))
    return lock?.active === true
  }

  const runHostToolRequest = async (request: ToolRequest, context: ToolContext): Promise<HostAction> => {
    const tool = rt.toolList.listLocalTools(context).find(({ name }) => name === request.name)
    try {
      if (!tool) throw new Error(whyNotOffered())
      return { request, output: await rt.toolRunner.runTool(tool, request.args, context) }
    } catch (error) {
      return { request, output: toolFailure(request, error) }
    }
  }

  const auditLockClaim = async (
    reply: string,
    { history, roleId, provider, signal }: ReplyTurn,
  ): Promise<ToolRequest | null> => {
    if (!mayClaimLock(reply)) return null
    const content = `用户刚才说：${cutText(lastUserText(history), 500)}\n角色刚才回复：${cutText(reply.trim(), 1000)}`
    try {
      const answer = await rt.models.askModel(
        LOCK_AUDITOR,
        [{ role: 'user', content }],
        'vemo-autonomous-action-audit',
        { tools: false, roleId, provider, signal },
      )
      return readAuditedAction(answer.text)
    } catch (error) {
      console.warn('[autonomous-action-audit]', error)
      return null
    }
  }

  return {
    async runExplicitLockRequest(history, context) {
      const request = detectLockIntent(history, rt.appLock.getAppLockStatus().lockedApps)
      // "放开我，别锁着我" is about something else while the chat is free.
      if (request?.name === 'unlock_conversation' && !(await isChatLocked())) return null
      return request && runHostToolRequest(request, context)
    },

    async keepLockPromise(reply, turn) {
      const acted = turn.lockHandled || reply.toolExecutions.some(({ name }) => LOCK_TOOL_NAMES.includes(name))
      // Where roles may lock nothing, a door that one locks is a door.
      const mayLock = () => rt.toolList.listLocalTools(turn).some(({ name }) => name === 'lock_conversation')
      if (acted || !mayLock()) return { text: reply.text, carriedOut: false }
      const request = await auditLockClaim(reply.text, turn)
      const action = request && (await runHostToolRequest(request, turn))
      return { text: appendLockFailure(reply.text, action), carriedOut: wasCarriedOut(action) }
    },
  }
}
