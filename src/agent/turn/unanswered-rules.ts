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
    '（这是一条系统事件，不是用户说的话：用户现在不想回复你的上一条消息。请结合上下文想想为什么，可以问问怎么不理你，也可以读懂这份沉默，自然地回应；不要把这当成用户说的话，也不要提到按钮或这条系统事件。）',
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

/** What these have made comes with the reply, or is taken back. */
const CARRIED_BY_REPLY = ['transfer_to_user', 'send_voice_message', 'express_affectionate_action']
const MOST_OF_OUTPUT = 200

/** What the tools of a failed reply have done for good, for the role that is asked again; nothing of what strangers wrote. */
export const lastingDeeds = (executions: ToolExecution[], hasReply: boolean): string =>
  executions
    .filter(({ name, output }) => {
      const { ok, isError, error } = recordOf(output)
      return ok !== false && !isError && !error && (hasReply || !CARRIED_BY_REPLY.includes(name))
    })
    .map(({ name, output }) =>
      recordOf(output).note === BY_OTHERS.note ? name : `${name} ${cutText(JSON.stringify(output), MOST_OF_OUTPUT)}`,
    )
    .join('\n')

const SENDS_PICTURE = /^(?:send_saved_sticker|use_library_image)\b/

/** What the tools of an answer have done that another one takes the place of. Its pictures go out of sight with it. */
export const replacedDeeds = (replaced: readonly ChatMessage[]): string => {
  const next = replaced.findIndex(({ role }) => role === 'user')
  const answer = replaced.slice(0, next < 0 ? undefined : next)
  const losesPicture = answer.some(({ image }) => image)
  return answer
    .flatMap(({ toolsRan }) => toolsRan?.split('\n') ?? [])
    .filter((deed) => !losesPicture || !SENDS_PICTURE.test(deed))
    .join('\n')
}

/** Behind the prompt of a role whose tools have run for a reply that did not come to its end, or that is written anew. */
export const doneBefore = (messages: readonly ChatMessage[], replaced = ''): string => {
  const lastWhole = messages.map(({ role, brokenOff }) => role === 'assistant' && !brokenOff).lastIndexOf(true)
  const deeds = messages.slice(lastWhole + 1).flatMap(({ toolsRan }) => toolsRan || [])
  if (replaced) deeds.push(replaced)
  if (!deeds.length) return ''
  const when = replaced ? '你已经回复过这条消息，那条回复会被这一条换掉。当时' : '你的上一条回复断开之前，'
  const unless = replaced ? '（用户改了要求的除外）' : ''
  return `\n\n【已经做过】${when}这些工具已经运行成功。做成的事不要再做一次${unless}，只是查看的可以再查：\n${deeds.join('\n')}`
}
