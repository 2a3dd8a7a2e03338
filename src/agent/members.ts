import type { Runtime } from '#src/runtime/runtime'

export const createAgentMembers = (rt: Runtime) => ({
  readConversation: rt.conversations.readConversation,
  chatStream: rt.turns.chatStream,
  regenerateReply: rt.turns.regenerateReply,
  editMessageAndResend: rt.turns.editMessageAndResend,
  continueReply: rt.turns.continueReply,
  switchBranch: rt.turns.switchBranch,
  deleteBranch: rt.turns.deleteBranch,
  testProvider: rt.models.testProvider,
  listModels: rt.models.listModels,
  async listBuiltinTools() {
    await rt.lateTools.come()
    return rt.toolList.listBuiltinTools()
  },
  testMcp: rt.mcp.testMcp,
  continueAndroidConversation: rt.summaries.continueAndroidConversation,
  getAndroidContextNotice: rt.conversations.getAndroidContextNotice,
})
