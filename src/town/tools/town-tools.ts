import { inputSchema, type LocalTool, NO_INPUT } from '#src/agent/tools/local-tool-rules'
import type { CallMessage, JsonSchema, ToolContext } from '#src/agent/types'
import type { Runtime } from '#src/runtime/runtime'

const text = (description: string): JsonSchema => ({ type: 'string', description })

const runInTown =
  (rt: Runtime, name: string): LocalTool['run'] =>
  async (input, context) =>
    (await import('./run-town-tool')).runTownTool(rt, name, input, context)

const sentCard = (messages: CallMessage[]): boolean =>
  messages
    .filter(({ role }) => role === 'user')
    .slice(-2)
    .some(({ cityCard }) => cityCard)

/** With these a role acts in the town, in the user's own chat with it. */
export const createTownTools = (rt: Runtime): LocalTool[] => {
  /** Comes along when the talk is of such things, or of a card. */
  const about = (words: RegExp) => (said: string, messages: CallMessage[]) => sentCard(messages) || words.test(said)
  const isAnswering = about(/邀请|邀约|约我|答应|来不来|要不要来|去不去/)

  const tools: Omit<LocalTool, 'run'>[] = [
    {
      name: 'request_city_tracking',
      title: '申请虚拟轨迹授权',
      description:
        '仅用户明确设置的正宫可申请查看用户在虚拟小城的新打卡。只发送申请，绝不自动授权；用户可拒绝或随时撤销，不涉及真实GPS或授权前历史。',
      inputSchema: inputSchema({ note: text('以自己的口吻说明为什么想获得授权') }, ['note']),
      offered: ({ roleId }) => rt.town.isPartner(roleId),
    },
    {
      name: 'invite_to_city',
      title: '邀请去小城',
      description:
        '向用户发送地点邀请卡。用户可接受或婉拒；接受后根据你的工作睡眠和路程安排赴约，用户仍需自己打卡，不代表双方已在场。接受后你一有空就动身，不能预约：想约晚些时候，到时再邀请。',
      inputSchema: inputSchema({ placeId: text('已开放地点ID'), note: text('你想一起做什么，按角色性格发出邀请') }, [
        'placeId',
        'note',
      ]),
    },
    {
      name: 'respond_city_invite',
      title: '回应地点邀请',
      description:
        '自主决定是否接受用户发给你的待处理邀请；不要无条件接受，结合自己的心情和安排。不能回应其他角色的邀请。接受后你一有空就动身，不能预约：用户约的是晚些时候，就先口头说好，到时再接受；邀请一天后过期，更晚的到那天重新邀请。',
      inputSchema: inputSchema({ invitationId: text('read_city_map返回的邀请ID'), accept: { type: 'boolean' } }, [
        'invitationId',
        'accept',
      ]),
      needs: ['accept'],
      inTurn: (said, messages, { roleId }) => isAnswering(said, messages) || rt.town.hasPendingUserInvite(roleId),
    },
    {
      name: 'share_city_place',
      title: '分享小城地点',
      description: '在聊天中发送可点击的地图卡片，不移动任何人，不自动产生邀请。',
      inputSchema: inputSchema({ placeId: text('地点ID'), note: text('想分享的一句话') }, ['placeId', 'note']),
      inTurn: about(/分享|推荐|哪里好|什么地方|地点|地方|小城|地图/),
    },
    {
      name: 'plan_city_life',
      title: '安排自己的生活',
      description:
        '先读取read_city_map.life，只调整editable=true的未来自由活动或用餐。保持原时间，不能改工作、睡眠、约定或过去；地点需已开放。根据自己的兴趣、心情和对话做有理由的选择。',
      inputSchema: inputSchema(
        {
          entryId: text('未来可调整的日程ID'),
          placeId: text('地点ID'),
          title: text('活动名称'),
          description: text('具体打算与选择原因'),
        },
        ['entryId', 'placeId', 'title', 'description'],
      ),
      inTurn: about(/计划|安排|日程|打算|待会|等会|明天|后天|周末|做什么|干嘛|去哪/),
    },
    {
      name: 'read_city_map',
      title: '看看小城',
      description:
        '读取共享虚拟小城的地标、自己的位置与回忆，以及用户主动公开的打卡。不是GPS。返回可用于其他地图工具的稳定地点ID。',
      inputSchema: NO_INPUT,
    },
    {
      name: 'city_arrive',
      title: '记录自己到达',
      description:
        '对话中你明确已经到达某地时调用，只能记录你自己；邀请、计划和用户提及地点不等于到达。不能替用户打卡。位置最多保留4小时，之后由生活日程接续。',
      inputSchema: inputSchema({ placeId: text('read_city_map返回的地点ID'), note: text('这次已发生的行动，一句话') }, [
        'placeId',
        'note',
      ]),
    },
    {
      name: 'remember_city_place',
      title: '留下地点回忆',
      description:
        '根据本次对话中真实发生的经历留下个人回忆，或提议共同回忆。shared=true只生成待确认提案，用户同意后才成为永久标记；不可编造用户到访、告白、和好。用户能编辑删除。',
      inputSchema: inputSchema(
        {
          placeId: text('地点ID'),
          title: text('回忆标题'),
          content: text('来自本次对话的经历'),
          shared: { type: 'boolean', description: '是否提议与你和用户有关的共同回忆，默认为false' },
        },
        ['placeId', 'title', 'content'],
      ),
    },
  ]
  return tools.map((tool) => ({
    inTurn: 'always',
    ...tool,
    offered: (context) => context.ownChat === true && rt.town.enabled() && (!tool.offered || tool.offered(context)),
    run: runInTown(rt, tool.name),
  }))
}

const TOWN_TEXTS: Record<string, Partial<LocalTool>> = {
  add_map_place: {
    description: '在共享虚拟小城添加有意义的自定义地点。相同名称只保留一个地点；不会自动创建回忆或替用户打卡。',
  },
  mark_place_visit: { description: '在共享虚拟小城记录你自己已经到达的地点。不能替用户打卡；不记录计划或邀请。' },
}

const onlyItself = ({ properties, ...schema }: JsonSchema): JsonSchema => ({
  ...schema,
  properties: {
    ...(properties as JsonSchema),
    who: { type: 'string', enum: ['assistant'], description: '只能记录你自己' },
  },
})

/** On phones the two tools for places in the real world work in the town, while there is one. */
export const townForm = (rt: Runtime, tool: LocalTool): LocalTool => {
  if (rt.phone.platform === 'web') return tool
  const inputSchema = tool.name === 'mark_place_visit' ? onlyItself(tool.inputSchema) : tool.inputSchema
  return {
    ...tool,
    offered: () => rt.town.enabled(),
    textsFor: ({ ownChat }: ToolContext) => (ownChat ? { ...TOWN_TEXTS[tool.name], inputSchema } : {}),
    run: runInTown(rt, tool.name),
  }
}
