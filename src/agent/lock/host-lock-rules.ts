import { parseModelJson } from '#src/runtime/basics/loose-json-rules'
import { cutText } from '#src/runtime/basics/text-rules'
import { clamp, recordOf } from '#src/runtime/basics/value-rules'
import type { ToolRequest } from '../types'

export const LOCK_TOOL_NAMES = ['lock_apps', 'lock_conversation', 'unlock_conversation']

/** A lock lasts between one minute and two hours. */
export const clampLockMinutes = (minutes: number): number => clamp(Math.round(minutes), 1, 120)

/** A lock or unlock that the app itself carried out, with what the tool answered. */
export interface HostAction {
  request: ToolRequest
  output: unknown
}

export const wasCarriedOut = (action: HostAction | null): boolean => recordOf(action?.output).ok === true

/** Ends the system prompt, so that the role speaks of what really happened. */
export const hostActionNote = (action: HostAction | null): string =>
  action
    ? `

【本轮现实操作已由 Vemo 宿主执行】
用户刚才明确要求执行 ${action.request.name}，宿主已经先行处理，真实结果如下：
${cutText(JSON.stringify(action.output) ?? '', 1600)}
不要再调用任何锁定或解锁工具。请保持角色，用一两句话自然地把真实结果告诉用户；只有结果明确写着 ok:true 时才能说成功，否则要说没有做到，并说明原因。`
    : ''

export const appendLockFailure = (text: string, action: HostAction | null): string => {
  const { ok, error, message } = (action?.output ?? {}) as Record<string, unknown>
  if (ok !== false) return text
  return `${text}\n\n（实际操作未完成：${cutText(String(error || message || '锁定工具执行失败'), 300)}）`
}

/** The reply may announce a lock or an unlock: worth asking the auditor. */
export const mayClaimLock = (reply: string): boolean => /锁|不[许准让].{0,8}(?:离开|退出)|困[住在]|留在这里/.test(reply)

export const LOCK_AUDITOR = [
  '你是 Vemo 的动作审计器，只判断角色刚才的回复是否明确表示：角色自己决定现在就执行锁定或解锁。',
  '不要补充角色没有的意图。假设、比喻、否定（“不锁/没锁/不会锁”）、疑问、谈论功能、回忆过去、以后可能做的事，锁门窗、抽屉这类手机以外的东西，顺着用户的情话接的“那就把你锁起来”（没说多久，也没提手机或对话），一律是 none。',
  '只允许输出一行严格 JSON，不能有 Markdown：',
  '{"action":"none"}',
  '{"action":"lock_apps","appNames":["抖音"]}',
  '{"action":"unlock_apps"}',
  '{"action":"lock_conversation","minutes":10,"reason":"角色给出的简短原因"}',
  '{"action":"unlock_conversation"}',
  '只有角色明确说现在就动手时才选择动作；App 名称必须来自回复原文，不能编造。',
].join('\n')

/** The action that the auditor's answer names; prose around it does not matter. */
export const readAuditedAction = (answer: string): ToolRequest | null => {
  const [json] = answer.match(/\{[^}]*\}/) ?? []
  if (!json) return null
  const { action, appNames, minutes, reason } = recordOf(parseModelJson(json))
  switch (action) {
    case 'lock_apps': {
      const named: unknown[] = Array.isArray(appNames) ? appNames : []
      const names = new Set(named.map((name) => String(name ?? '').trim()).filter(Boolean))
      return names.size ? { name: 'lock_apps', args: { appNames: [...names].slice(0, 8) } } : null
    }
    case 'unlock_apps':
      return { name: 'lock_apps', args: { appNames: [] } }
    case 'lock_conversation': {
      const why = cutText(String(reason || '角色主动要求你留在当前对话'), 100)
      return { name: 'lock_conversation', args: { minutes: clampLockMinutes(Number(minutes) || 30), reason: why } }
    }
    case 'unlock_conversation':
      return { name: 'unlock_conversation', args: {} }
    default:
      return null
  }
}
