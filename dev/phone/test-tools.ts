import type { ToolContext } from '../../src/agent/types'
import { createTestRuntime, type TestRuntimeOptions } from './test-runtime'

// biome-ignore lint/suspicious/noExplicitAny: every tool has an answer of its own.
type Answer = any

/** The started app, and its tools as its active role uses them. */
export const startWithTools = async (options: TestRuntimeOptions = {}) => {
  const { rt, phone } = createTestRuntime(options)
  await phone.finish(rt.startUp.ready())
  const use = async (name: string, input: object = {}, more: Partial<ToolContext> = {}): Promise<Answer> => {
    const context = { roleId: rt.roles.activeRoleId(), conversationId: '', ...more }
    const tool = rt.toolList.listLocalTools(context).find((listed) => listed.name === name)
    if (!tool) throw new Error(`"${name}" is not offered`)
    return phone.finish(rt.toolRunner.runTool(tool, { ...input }, context))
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
