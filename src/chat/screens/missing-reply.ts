import { adviceInBrowser, explainFailure, isAboutSetup } from '#src/agent/model/model-advice-rules'
import type { ModelError } from '#src/agent/model/model-error-rules'
import { isUnanswered } from '#src/agent/turn/unanswered-rules'
import { agent, findRole } from '#src/ui/agent'
import { selectElement, writeAttribute, writeText } from '#src/ui/elements'
import { phone } from '#src/ui/phone'
import { onTalkChanged, userIsOnThePhone, voiceIsAnswered } from '#src/ui/talk-state'
import { chatState, replyInFlight } from './chat-state'
import { shownHistory } from './messages/message-list'
import { scrollChatToEnd } from './scroll'

/** Why the last reply did not come, by chat, when that was, and with which model service. */
const failures = new Map<string, { error: ModelError; at: number; service: string }>()

const serviceOf = (roleId: string): string => JSON.stringify(findRole(roleId)?.provider)

export const rememberFailure = (conversationId: string, roleId: string, error: ModelError): void =>
  void failures.set(conversationId, { error, at: Date.now(), service: serviceOf(roleId) })

export const forgetFailure = (conversationId: string): void => void failures.delete(conversationId)

const show = (id: string, shown: boolean): void => writeAttribute(selectElement(`#${id}`)!, 'hidden', shown ? null : '')

/** Below a chat whose last reply is missing, or ends in the middle: why that is, and the way to it. True when it is. */
export const refreshMissingReply = (): boolean => {
  const { messages } = shownHistory().history
  const last = messages.at(-1)
  const isAwaited = replyInFlight() || userIsOnThePhone() || voiceIsAnswered()
  const isMissing = (isUnanswered(last) || !!last?.brokenOff) && !isAwaited
  show('missing-reply', isMissing)
  if (!last || !isMissing) return false
  const { error, at = 0, service } = failures.get(chatState.openConversationId ?? '') ?? {}
  const { activeProfileId, provider } = agent().getSettings()
  // Whoever has connected another service since, or mended the key, has answered it.
  const failure = at >= last.createdAt && service === serviceOf(activeProfileId) ? error : undefined
  const { baseUrl, apiKey, model } = provider
  const ofMoney = last.transfer && last.role === 'user' ? '转账已记录，但 TA 暂时没有回复' : ''
  const plain = last.brokenOff ? '话没说完' : ofMoney || 'TA 还没有回复'
  const isFirst = phone().platform === 'web' && !messages.some(({ role }) => role === 'assistant')
  const ofBrowser = failure && isFirst ? adviceInBrowser(failure) : ''
  const told = failure ? [ofMoney, `⚠ ${explainFailure(failure)}`, ofBrowser].filter(Boolean).join('。') : plain
  writeText('missing-reply-text', told)
  writeText('missing-reply-retry', last.brokenOff && !failure ? '接着说' : '重试')
  const isAboutForm = !!failure && (!!ofBrowser || isAboutSetup(failure))
  show('missing-reply-connect', !baseUrl || !apiKey || !model || isAboutForm)
  scrollChatToEnd()
  return true
}

export const startMissingReply = (): void => {
  onTalkChanged(refreshMissingReply)
  phone().events.on('morvik-settings-changed', refreshMissingReply)
}
