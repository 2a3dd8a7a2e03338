import type { PromptRow } from '#src/agent/prompt/prompt-row-rules'
import { inputSchema, type LocalTool } from '#src/agent/tools/local-tool-rules'
import type { Runtime } from '#src/runtime/runtime'
import { heartTracePersona, lastMemos, MEMO_TOOL } from './heart-trace-rules'

const description = (innocent: boolean): string =>
  `${heartTracePersona(innocent)}。这是角色的私人文学心痕；使用本工具保存，正文不复制到聊天回复。可以自主决定是否写，不必每轮写。删除线用 ~~文字~~。`

const hasMemos = (rt: Runtime): boolean => rt.phone.platform !== 'web' && rt.records.settings().aiPhoneEnabled

export const createMemoTool = (rt: Runtime): LocalTool => ({
  name: MEMO_TOOL,
  title: '写一条私人心痕',
  description: description(false),
  textsFor: ({ roleId, ofChild = false }) => ({
    description: description(ofChild || rt.desires.refused() || rt.roles.isWithMinor(roleId)),
  }),
  inputSchema: inputSchema(
    {
      title: { type: 'string', description: '简短标题，最多30字，可省略' },
      content: { type: 'string', description: '心痕正文，保留换行和 ~~删除线~~，最多3000字' },
    },
    ['content'],
  ),
  inTurn: 'always',
  offered: ({ ownChat = false }) => ownChat && hasMemos(rt),
  async run(input, context) {
    rt.conversations.requireSameRole(context)
    const { id } = await rt.heartTraces.writePhoneMemo(context.roleId, input)
    return { ok: true, id, message: '便签已保存，不需要把正文再发到聊天里' }
  },
})

export const createHeartTraceRow =
  (rt: Runtime): PromptRow =>
  ({ role, toolNames, ofChild }) => {
    if (!toolNames?.includes(MEMO_TOOL) || !hasMemos(rt)) return ''
    const innocent = ofChild || rt.roles.isWithMinor(role.id)
    const brief = `【你的小手机心痕·角色写作设定】${heartTracePersona(innocent || rt.desires.refused())}。用 write_phone_memo 保存；不是共同手帐，不用向对方汇报，也不要把正文重复到聊天。删除线使用 ~~文字~~。`
    const last = lastMemos(role.character, innocent)
    return last.length ? [brief, '你之前留下的心痕：', ...last].join('\n') : brief
  }
