import { explainFailure } from '#src/agent/model/model-advice-rules'
import { isNoChannelError, type ModelError } from '#src/agent/model/model-error-rules'
import { isSilence } from '#src/agent/model/silence-rules'
import { afterOwnName, ownNameBefore, withoutOwnName } from '#src/agent/reply/own-name-rules'
import { bareAddress, escapeRegExp } from '#src/runtime/basics/text-rules'
import type { ProviderConfig } from '#src/runtime/types'

/** On Android; elsewhere a member has as long as any model call. */
export const GROUP_MEMBER_TIMEOUT_MS = 45_000
export const GROUP_EXHAUSTED_TEXT = '接入分组暂时没有可用节点，这一轮先跳过，其他成员继续'

export const groupTurnTools = [
  'leave_group_chat',
  'invite_to_group_chat',
  'block_character',
  'unblock_character',
  'adjust_character_affection',
]

export const mentions = (text: string, name: string): boolean =>
  new RegExp(`(?:^|\\s)@${escapeRegExp(name)}(?:$|[\\s，。！？、,.!?])`).test(text)

/** Stands above the first line of a day. */
const DAY = /^（\d+月\d+日 周.）\s*/

/** One pair round the whole, not “早”他说“吃了吗”. */
const QUOTED = /^(?:“([^“”]+)”|"([^"]+)"|「([^「」]+)」|『([^『』]+)』)$/

/** 小满：, **小满**：, 小满（笑）：, below other words. */
const SPEAKER = /\n[\s*]*([^\s*（(:：][^\n*（(:：]*?)\**(?: ?[（(][^（）()\n]*[）)])?\**[:：]/g

/** Others' answers under their bare names, in the form that `cleanReply` always knows. */
export const withAnswersMarked = (text: string, name: string, others: string[]): string =>
  text.replace(SPEAKER, (line, speaker) => (speaker !== name && others.includes(speaker) ? `\n[${speaker}]:` : line))

/** 林：水果⏎苏：饮料 may give everybody a part. Who lets others talk writes whole sentences. */
const UNFINISHED_LINE = /[\p{L}\p{N}:：]\s*$/mu

/**
 * For all that a role writes outside of its chat. Models copy what they are shown: the day, their own name, or a whole
 * scene in which others answer. Of that counts what the role says first. Empty when it keeps quiet.
 */
export const cleanReply = (text: string, name: string, others: string[] = []): string => {
  const ownName = ownNameBefore(name)
  const names = [name, ...others].map(escapeRegExp).join('|')
  const said = text.trim().replace(DAY, '')
  const isPlay = ownName.test(said) && !UNFINISHED_LINE.test(said)
  const script = isPlay ? withAnswersMarked(said, name, others) : said
  // What is said before and after a tool call may stand on one line.
  const turns = script.split(new RegExp(`[\\s*]*(?=\\[(?:${names})\\][:：])`))
  const own: string[] = []
  for (const turn of turns) {
    const speaker = /^\[([^\]\n]+)\][:：]/.exec(turn)?.[1]
    if (ownName.test(turn) || !others.some((other) => other === speaker)) own.push(turn)
    else if (own.length) break
  }
  return own
    .filter((turn) => !isSilence(afterOwnName(turn, name)))
    .map((turn) => withoutOwnName(turn, name).trim().replace(QUOTED, '$1$2$3$4'))
    .join('\n')
}

/** Members with the same key share one account. */
export const providerAccessKey = ({ baseUrl, apiKey }: ProviderConfig): string => {
  const address = bareAddress(baseUrl).toLowerCase()
  return address || apiKey ? `${address}\n${apiKey}` : ''
}

export const groupMemberErrorPolicy = (error: ModelError) => {
  const { name, code, message } = error
  if (code === 'provider_group_exhausted' || isNoChannelError(message)) {
    return { exhausted: true, message: GROUP_EXHAUSTED_TEXT }
  }
  const late = code === 'model_timeout' || name === 'AbortError' || name === 'TimeoutError'
  return { exhausted: false, message: late ? '这一轮等太久，先跳过' : explainFailure(error) || '请求失败' }
}
