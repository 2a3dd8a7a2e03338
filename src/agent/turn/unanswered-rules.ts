import { cutText } from '#src/runtime/basics/text-rules'
import { recordOf } from '#src/runtime/basics/value-rules'
import { weekdayStamp } from '../history/message-text-rules'
import { BY_OTHERS } from '../tools/local-tool-rules'
import type { CallMessage, ChatMessage, ToolExecution } from '../types'

/** The button that lets a role go on was pressed; what that says to the role depends on the moment. */
export const PRESSED_CONTINUE = {
  eventLabel: '继续',
  content:
    '（这是一条系统事件，不是用户说的话：用户现在不方便打字或说话，按下了继续。请顺着眼前的情境自然地继续下去，不用等用户回答，也不要提到按钮或这条系统事件。）',
}

export const SILENCE = {
  eventLabel: '没有回复',
  content:
    '（这是一条系统事件，不是用户说的话：用户现在不想回复你的上一条消息。请结合上下文想想为什么：故事或剧情还没完，TA 多半是想知道后来，就用原来的语言接着讲；不然可以问问怎么不理你，也可以读懂这份沉默，自然地回应；不要把这当成用户说的话，也不要提到按钮或这条系统事件。）',
}

/** The user's last word still waits for its answer. Most events only tell what has happened. */
export const isUnanswered = (last?: Partial<CallMessage>): boolean =>
  last?.role === 'user' &&
  (!last.event ||
    !!last.interaction ||
    [PRESSED_CONTINUE, SILENCE].some(({ eventLabel }) => eventLabel === last.eventLabel))

/** Behind the prompt of a role whose last reply broke off. */
export const FINISH_YOUR_WORDS =
  '\n\n【接着说】你的上一条回复说到一半断开了。请从断开的地方自然地接着说完，不要重复已经说过的话，也不要提到断开这件事。'

const LATE_MS = 10 * 60_000

/** A role takes the newest message's time for the present one. */
export const answeredLate = (last: Partial<CallMessage> | undefined, now: number): string =>
  last?.role === 'user' && last.createdAt && now - last.createdAt > LATE_MS
    ? `\n\n【现在】TA 的最新一条消息是早些时候发的，你到现在才能回。现在是${weekdayStamp(now)}。`
    : ''

/** What was read of a reply ends before a marker that it had only begun. */
export const withoutOpenMarker = (text: string): string => text.replace(/\[(?:\[[^\]]*\]?)?$/, '').trimEnd()

const DONE =
  '\n\n【已经做过】这条回复你已经写过一次，它没有说完，或者会被这一条换掉；当时这些工具已经运行成功。做成的事不要再做一次（TA 改了要求的除外），只是查看的可以再查：'

/** What these bring comes with the reply, or is taken back. */
const IN_REPLY = ['transfer_to_user', 'send_voice_message', 'voice_speak', 'express_affectionate_action']
/** These bring messages of their own, before the reply. */
const BESIDE_REPLY = [
  'send_saved_sticker',
  'use_library_image',
  'invite_to_city',
  'share_city_place',
  'request_city_tracking',
]
/** They may look again, and what they have seen is kept nowhere. */
const ONLY_LOOKS = /^(?:get|read|view)_/
const MOST_OF_OUTPUT = 200

/** What tools have done for good, for the role that is asked again; nothing of what strangers wrote. */
export const lastingDeeds = (executions: ToolExecution[], replyStays = false): string[] =>
  executions
    .filter(({ name, output }) => {
      const { ok, isError, error } = recordOf(output)
      const lasts = !ONLY_LOOKS.test(name) && (replyStays || !IN_REPLY.includes(name))
      return lasts && ok !== false && !isError && !error
    })
    .map(({ name, output }) =>
      recordOf(output).note === BY_OTHERS.note ? name : `${name} ${cutText(JSON.stringify(output), MOST_OF_OUTPUT)}`,
    )

export const deedsOf = (messages: readonly ChatMessage[]): string[] =>
  messages.flatMap(({ toolsRan }) => toolsRan?.split('\n') ?? [])

/** As a message keeps them, each once. */
export const withDeeds = (...deeds: string[]): Pick<ChatMessage, 'toolsRan'> =>
  deeds.length ? { toolsRan: [...new Set(deeds)].join('\n') } : {}

/** What was done for the first answer among these messages, when another one takes its place. */
export const replacedDeeds = (messages: readonly ChatMessage[]): string[] => {
  const from = messages.findIndex(({ role }) => role === 'assistant')
  const next = messages.findIndex(({ role }, at) => role === 'user' && at > from)
  const answer = from < 0 ? [] : messages.slice(from, next < 0 ? undefined : next)
  const losesMore = answer.some(({ image, cityCard }) => image || cityCard)
  const gone = losesMore ? [...IN_REPLY, ...BESIDE_REPLY] : IN_REPLY
  return deedsOf(answer).filter((deed) => !gone.includes(deed.split(' ', 1)[0]!))
}

/** Behind the prompt of a role whose tools have run for a reply that did not come to its end, or that is written anew. */
export const doneBefore = (messages: readonly ChatMessage[], replaced: string[] = []): string => {
  const lastWhole = messages.map(({ role, brokenOff }) => role === 'assistant' && !brokenOff).lastIndexOf(true)
  const { toolsRan } = withDeeds(...deedsOf(messages.slice(lastWhole + 1)), ...replaced)
  return toolsRan ? `${DONE}\n${toolsRan}` : ''
}
