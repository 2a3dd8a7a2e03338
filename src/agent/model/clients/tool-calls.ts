import { stripDesireTags } from '#src/relations/desire/desire-tag-rules'
import { orAborted, throwIfAborted } from '#src/runtime/basics/aborted'
import { parseModelJson } from '#src/runtime/basics/loose-json-rules'
import { clamp, isRecord, numberOf, recordOf } from '#src/runtime/basics/value-rules'
import type { Runtime } from '#src/runtime/runtime'
import { successfulOutputs } from '../../tools/execution-rules'
import { toolFailure } from '../../tools/tool-runner'
import { mentionsTools } from '../model-error-rules'
import { isSilence } from '../silence-rules'
import type { SpokenText } from './continue-text'
import type { ModelRequest } from './model-request'

const parseArguments = (given: unknown): Record<string, unknown> => {
  const args = typeof given === 'string' ? parseModelJson(given || '{}') : (given ?? null)
  if (args !== null && !isRecord(args)) throw new Error('模型给出的工具参数不完整，工具没有运行')
  return recordOf(args)
}

/** Models say once more, in other words, what nobody has told them is read. */
const SAID = { said: '你刚才说的话已经发出去了。不要换个说法再说一遍，只接着说新的。' }

/** Runs one tool that the model asked for. Whatever goes wrong is a result for the model, never the end of the call. */
export const runToolCall = async (
  rt: Runtime,
  { tools, context, signal, executions, onToolRan, text }: ModelRequest & SpokenText,
  name: string,
  args: unknown,
): Promise<unknown> => {
  throwIfAborted(signal)
  const tool = tools.find((listed) => listed.name === name)
  let output: unknown = { error: '工具不存在' }
  try {
    if (tool) {
      const run = rt.toolRunner.runTool(tool, parseArguments(args), context, signal)
      // What the app's own tools do is waited for, so that the caller can undo it.
      output = (await (tool.source === 'mcp' ? orAborted(signal, run) : run)) ?? {}
    }
  } catch (error) {
    output = toolFailure(tool, error)
  }
  executions.push({ name: name || 'unknown', output })
  onToolRan?.()
  return isRecord(output) && !isSilence(text) ? { ...output, ...SAID } : output
}

/** The toy device's screen tells the user when the model can't control it. */
export const reportDeviceToolUnsupported = (rt: Runtime, { tools }: ModelRequest, message: string): void => {
  if (!mentionsTools(message) || !tools.some((tool) => tool.name === 'control_device')) return
  rt.phone.events.emit('morvik-ble-tool-unsupported', { message })
}

/** How many requests one call may take; read at every round, so a change counts at once. */
export const toolRoundLimit = (rt: Runtime): number =>
  clamp(Math.floor(numberOf(rt.records.settings().agentToolRounds)), 5, 20)

export const TOO_MANY_ROUNDS = '工具调用轮次过多，已安全停止'

export const SAY_SOMETHING =
  '（系统提醒：工具已经运行完了，可你还没有对 TA 说一个字。现在直接对 TA 说，不要提到这条提醒。）'

/**
 * Some models end their reply with a tool while the user waits for words. They are told so once. Who has sent a voice
 * message may be done, and among others a role may keep quiet.
 */
export const owesWords = (rt: Runtime, call: ModelRequest & SpokenText & { round: number }): boolean => {
  const { context, executions, text, reminded, urged, round } = call
  const isSilent = !stripDesireTags(text).trim() && !successfulOutputs(executions, 'send_voice_message').length
  if (!context.ownChat || !executions.length || !isSilent || reminded || urged) return false
  call.urged = round < toolRoundLimit(rt)
  return call.urged
}
