import type { ToolContext } from '#src/agent/types'
import type { Runtime } from '#src/runtime/runtime'
import { createTestRuntime, type TestRuntimeOptions } from './test-runtime'

// biome-ignore lint/suspicious/noExplicitAny: every tool has an answer of its own.
type Answer = any

/** Fails when the tool is not offered to that role. */
export const runOfferedTool = async (
  rt: Runtime,
  name: string,
  input: object,
  context: ToolContext,
): Promise<Answer> => {
  const tool = rt.toolList.listLocalTools(context).find((listed) => listed.name === name)
  if (!tool) throw new Error(`"${name}" is not offered`)
  return rt.toolRunner.runTool(tool, { ...input }, context)
}

/** The started app, and its tools as its active role uses them. */
export const startWithTools = async (options: TestRuntimeOptions = {}) => {
  const { rt, phone } = createTestRuntime(options)
  await phone.finish(rt.startUp.ready())
  const use = async (name: string, input: object = {}, more: Partial<ToolContext> = {}): Promise<Answer> => {
    const context = { roleId: rt.roles.activeRoleId(), conversationId: '', ...more }
    return phone.finish(runOfferedTool(rt, name, input, context))
  }
  /** Adds a role, leaves the active one as it is, and answers the context in which the new one uses a tool. */
  const anotherRole = async (): Promise<{ roleId: string }> => {
    const active = rt.roles.activeRoleId()
    const { activeProfileId: roleId } = await phone.finish(rt.roles.createProfile())
    await phone.finish(rt.roles.switchProfile(active))
    return { roleId }
  }
  return { rt, phone, use, anotherRole }
}
