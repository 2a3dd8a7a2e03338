import { inputSchema, type LocalTool } from '#src/agent/tools/local-tool-rules'
import type { JsonSchema } from '#src/agent/types'
import { shortText } from '#src/runtime/basics/value-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { EmotionHistoryEntry, EmotionKey } from '../types'
import {
  changesText,
  emotionChanges,
  emotionKeys,
  emotionLabels,
  normalizeEmotionState,
  strongestEmotion,
} from './emotion-rules'

const HINTS: Partial<Record<EmotionKey, string>> = {
  loss_of_control: '，越高越难克制自己的冲动或反应',
  corruption: '，你偏离平时的自己有多远',
}

const schemaFor = (keys: readonly EmotionKey[]): JsonSchema =>
  inputSchema(
    {
      ...Object.fromEntries(
        keys.map((key) => [key, { type: 'integer', description: `${emotionLabels[key]} 0～100${HINTS[key] ?? ''}` }]),
      ),
      trigger: { type: 'string', description: '刚才是哪件事、哪句话触动了你，十几个字' },
      reason: { type: 'string', description: '一小句第一人称的真实感受，说明你为什么是现在这样' },
    },
    ['trigger', 'reason'],
  )

export const createEmotionTool = (rt: Runtime): LocalTool => ({
  name: 'update_emotion_state',
  title: '更新我此刻的内心状态',
  description:
    '只有当刚才的交流真的触动了你、心绪明显变了，才更新。不是每轮都更新，也没有定时；大多数平常的对话都不该调用。每个维度是 0（没有）到 100（顶点）的强度，只传真正变化的维度，其余保持原值，不用填满。这是你自己的状态，TA 看不到你怎么打分（只会在自己的屏幕上看到结果），所以照真实感受填，再阴暗、再失控也不用为了人设体面而掩饰。',
  inputSchema: schemaFor(emotionKeys),
  inTurn: 'always',
  offered: () => rt.records.settings().emotionCardEnabled,
  textsFor: ({ roleId, ofChild }) => ({ inputSchema: schemaFor(rt.emotions.keysFor(roleId, ofChild)) }),

  async run(input, { roleId, ofChild }) {
    const role = rt.roles.requireActingRole(roleId)
    const trigger = shortText(input.trigger, 120)
    const reason = shortText(input.reason, 200)
    if (!trigger || !reason) throw new Error('每次更新内心状态都要说明触发点和原因')

    // As stored: what is hidden while a minor takes part must not be lost by that.
    const before = normalizeEmotionState(role.character.emotionState)
    const changes = emotionChanges(before, input, rt.emotions.keysFor(roleId, ofChild))
    if (!changes.length) {
      return { ok: true, changed: false, message: '这次的数值跟当前状态一样，没有记录新的变化。' }
    }
    const now = rt.phone.clock.now()
    const entry: EmotionHistoryEntry = { id: rt.newId(), changes, trigger, reason, createdAt: now }
    const emotionState = normalizeEmotionState({
      values: { ...before.values, ...Object.fromEntries(changes.map(({ key, to }) => [key, to])) },
      trigger,
      reason,
      updatedAt: now,
      history: [...before.history, entry],
    })
    rt.roles.patchCharacter(roleId, { emotionState })
    await rt.records.persistSettings()
    rt.phone.events.emit('morvik-emotion-changed', { profileId: roleId, changes, trigger, reason, updatedAt: now })
    void rt.emotionSync.reportToolEmotion(roleId, entry)
    rt.emotions.postStateSnapshot(roleId, {
      type: 'vemo.emotion_panel.changed',
      summary: `Vemo 情绪状态面板变化：${trigger}`,
      salience: 0.7,
      deduplicationKey: `vemo-panel:${roleId}:${now}`,
    })

    const strongest = strongestEmotion(rt.emotions.emotionStateOf(rt.roles.findRole(roleId) ?? role))
    return {
      ok: true,
      changed: true,
      strongest: strongest ? `${strongest.label} ${strongest.value}` : '',
      updated: changesText(changes),
      message: '你的内心状态已经更新。不用在回复里解释你刚才更新了什么，照常说话就好。',
    }
  },
})
