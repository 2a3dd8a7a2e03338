import { weekdayStamp } from '#src/agent/history/message-text-rules'
import { IMAGE_PLACEHOLDER_TEXT } from '#src/agent/history/wire-message-rules'
import type { CallMessage } from '#src/agent/types'
import { MINUTE_MS } from '#src/runtime/basics/date-rules'
import { cutText } from '#src/runtime/basics/text-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { Character } from '#src/runtime/types'
import type { HeartTraceState, TraceLine } from '../types'
import { wordsWithTransfer } from '../wallet/wallet-rules'
import {
  heartTracePersona,
  lastMemos,
  MAX_MEMOS,
  MEMOS_CHANGED,
  makeHeartTraceMemo,
  mayWriteMemos,
  readMemo,
} from './heart-trace-rules'
import {
  advanceHeartTraceState,
  CONTEXT_LINES,
  chooseTraceTrigger,
  type HeartTraceTrigger,
  heartTraceError,
} from './schedule-rules'

const RETRY_MS = 15 * MINUTE_MS
const TIME_LIMIT_MS = 3 * MINUTE_MS

const systemText = (
  character: Character,
  { reason }: HeartTraceTrigger,
  { innocent, refused }: { innocent: boolean; refused: boolean },
  now: number,
): string => {
  const last = lastMemos(character, innocent)
  return [
    `你正在以「${character.name || 'TA'}」的身份写私人心痕。${character.prompt}`,
    heartTracePersona(innocent || refused),
    ...(last.length ? ['你之前留下的心痕，这次别再写一样的：', ...last] : []),
    `现在是${weekdayStamp(now)}。这次原因：${reason}。只根据你自己的对话记录写，不编造对方行踪。只输出一个JSON对象，包含title（30字内）和content（3000字内），可用~~删除线~~，不向对方发送消息。`,
  ].join('\n')
}

const lastLines = (lines: (TraceLine & Pick<CallMessage, 'transfer'>)[]): TraceLine[] =>
  lines.slice(-CONTEXT_LINES).map((line) => ({
    role: line.role,
    content: cutText(wordsWithTransfer(line), 1600),
    createdAt: line.createdAt,
  }))

/** Services refuse an empty message, and a picture alone has no words. */
const asSent = ({ content, ...line }: TraceLine) => ({
  ...line,
  content: content.trim() ? content : IMAGE_PLACEHOLDER_TEXT,
})

/** Most chats end with the role's own words, and a model would only go on chatting. */
const endWithCue = (messages: CallMessage[]): CallMessage[] =>
  messages[messages.length - 1]?.role === 'user'
    ? messages
    : [...messages, { role: 'user', content: '（聊天到这里为止。现在写下这条心痕，只输出那个 JSON 对象。）' }]

const requireRoom = ({ phoneMemos = [] }: Character): void => {
  if (phoneMemos.length >= MAX_MEMOS) throw new Error('心痕已满')
}

/** When the user last spoke to the role in the town; 0 for never. */
const heardInTownAt = (rt: Runtime, roleId: string): number => {
  if (!rt.town.enabled()) return 0
  const lines = rt.town.state().scenes.flatMap(({ messages }) => messages)
  const heard = lines.filter(({ speaker, audience }) => speaker === 'user' && audience.includes(roleId))
  return Math.max(0, ...heard.map(({ at }) => at))
}

/** Writes the role's memo, if one is due. A failure is noted in its state, and the role pauses. */
export const writeDueTrace = async (rt: Runtime, roleId: string, now: number): Promise<void> => {
  const character = () => rt.roles.requireRole(roleId).character
  const state = () => character().heartTraceState ?? {}
  const saveState = (changes: HeartTraceState) => {
    rt.roles.patchCharacter(roleId, { heartTraceState: { ...state(), ...changes } })
    return rt.records.persistSettings()
  }

  const write = async () => {
    if (!character().heartTraceState) await saveState({ startedAt: now })
    const messages = rt.records.db().messages.filter(({ characterId, event }) => characterId === roleId && !event)
    const trigger = chooseTraceTrigger({
      options: character().heartTraceSettings,
      state: state(),
      messages,
      now,
      heardAt: heardInTownAt(rt, roleId),
    })
    if (!trigger) return

    const revision = character().heartTraceRevision
    const context = lastLines(trigger.kind === 'daily' ? trigger.messages : messages)
    if (trigger.kind === 'daily') {
      const { key, scheduledAt, endAt } = trigger
      await saveState({ pendingDaily: { key, scheduledAt, endAt, messages: context } })
    }
    requireRoom(character())

    const withMinor = rt.roles.isWithMinor(roleId)
    const ofChild = rt.nursery.isSpokenOf([{ content: context.map(({ content }) => content).join('\n') }])
    const told = { innocent: withMinor || ofChild, refused: rt.desires.refused() }
    const { text } = await rt.models.askModel(
      systemText(rt.roles.withUserName(rt.roles.requireRole(roleId)).character, trigger, told, now),
      endWithCue(context.map(asSent)),
      `heart-trace:${roleId}`,
      { roleId, tools: false, timeLimitMs: TIME_LIMIT_MS },
    )
    if (character().heartTraceRevision !== revision || !mayWriteMemos(rt.records.settings())) return
    // It was written without the rule for minors, which holds by now.
    if (!withMinor && rt.roles.isWithMinor(roleId)) return

    const storedAt = rt.phone.clock.now()
    const memo = {
      ...makeHeartTraceMemo(readMemo(text), rt.newId(), storedAt),
      trigger: trigger.kind,
      ...(trigger.kind === 'daily' && { traceDay: trigger.key, catchUp: storedAt >= trigger.endAt }),
    }
    requireRoom(character())
    rt.roles.patchCharacter(roleId, { phoneMemos: [...(character().phoneMemos ?? []), memo] })
    await saveState(advanceHeartTraceState(state(), trigger, now))
    rt.phone.events.emit(MEMOS_CHANGED, { owner: roleId })
  }

  try {
    await write()
  } catch (error) {
    if (rt.roles.findRole(roleId))
      await saveState({ lastError: heartTraceError(error, now), retryAfter: now + RETRY_MS })
  }
}
