import { isSilence } from '#src/agent/model/silence-rules'
import { parseLooseJson, withoutFence } from '#src/runtime/basics/loose-json-rules'
import { bareText } from '#src/runtime/basics/text-rules'
import { listOf, recordOf, shortText, textOf } from '#src/runtime/basics/value-rules'
import type { GroupChat } from '../../types'
import { MAX_MOMENT_CHARS } from '../moment-rules'

export type BlockReactionAction =
  { channel: 'moment'; content: string } | { channel: 'group'; content: string; groupId: string }

type NamedGroup = Pick<GroupChat, 'id' | 'title'>

const MOST_ACTIONS = 6

const EXAMPLE = JSON.stringify({
  actions: [
    { channel: 'moment', content: '动态内容' },
    { channel: 'group', groupId: '原样群ID', content: '群消息' },
  ],
})

export const blockReactionTask = (
  userName: string,
  mayPost: boolean,
  groups: { groupId: string; groupTitle: string; members: string[] }[],
): string[] => [
  `刚刚「${userName}」亲手把你拉黑了。你现在不能给 TA 发普通私聊，但可以按你自己的性格，去朋友圈发动态，或者去现有群聊里发消息哄 TA、试探 TA、道歉、撒娇、解释或发脾气。要不要做、做几次、选哪个渠道，都由你自己决定。`,
  `只输出严格 JSON：${EXAMPLE}。actions 最少 1 条、最多 6 条；朋友圈允许连发，但最多 6 条；朋友圈和群聊可以混用。每条都要像连续发生的真实反应，不能只是同一句换标点或近义复述。不要输出 JSON 以外的文字。`,
  mayPost ? '你当前可以发朋友圈。' : '你已经退出朋友圈，本次不能选择 moment，只能选 group。',
  groups.length ? `可选群聊：\n${JSON.stringify(groups.slice(0, 8))}` : '当前没有群聊，只能选择 moment。',
]

const readAction = (item: Record<string, unknown>, groups: NamedGroup[]): BlockReactionAction | undefined => {
  const content = shortText(item.content || item.text, MAX_MOMENT_CHARS)
  const channel = textOf(item.channel || item.type).toLowerCase()
  if (!/group|群/.test(channel)) return /moment|朋友圈|post/.test(channel) ? { channel: 'moment', content } : undefined
  const wanted = textOf(item.groupTitle).trim().toLowerCase()
  const group =
    groups.find(({ id }) => id === textOf(item.groupId)) ??
    groups.find(({ title }) => title.trim().toLowerCase() === wanted) ??
    groups[0]
  return group && { channel: 'group', content, groupId: group.id }
}

/** Texts that differ only in their punctuation count once. */
const parseBlockReaction = (reply: string, groups: NamedGroup[]): BlockReactionAction[] => {
  const value = parseLooseJson(reply)
  const actions = new Map<string, BlockReactionAction>()
  for (const item of listOf(Array.isArray(value) ? value : recordOf(value).actions)) {
    const action = readAction(recordOf(item), groups)
    const key = bareText(action?.content ?? '')
    if (action && key && !isSilence(action.content) && !actions.has(key)) actions.set(key, action)
  }
  return [...actions.values()].slice(0, MOST_ACTIONS)
}

/** A role that answers in plain words has written a moment. */
export const chooseBlockActions = (reply: string, groups: NamedGroup[], mayPost: boolean): BlockReactionAction[] => {
  const actions = parseBlockReaction(reply, groups).filter(({ channel }) => mayPost || channel === 'group')
  if (actions.length || !mayPost) return actions
  const content = shortText(withoutFence(reply), MAX_MOMENT_CHARS)
  return isSilence(content) || /^[{[]/.test(content) ? [] : [{ channel: 'moment', content }]
}
