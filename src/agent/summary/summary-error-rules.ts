export type SummaryErrorCode =
  | 'ANDROID_SUMMARY_QUOTA'
  | 'ANDROID_SUMMARY_CONTEXT'
  | 'ANDROID_SUMMARY_RATE'
  | 'ANDROID_SUMMARY_LENGTH'
  | 'ANDROID_SUMMARY_EMPTY'

const RATE_LIMITED = '模型服务商限流了：账户达到速率限制。请求频率或令牌用量超过服务商限制，请稍后重试'
const NO_CREDIT = '模型账户余额或额度不足，请检查服务商账户后重试'

const MESSAGES: Record<SummaryErrorCode, string> = {
  ANDROID_SUMMARY_QUOTA: NO_CREDIT,
  ANDROID_SUMMARY_CONTEXT: '这段记录超过模型上下文，将改为分段总结',
  ANDROID_SUMMARY_RATE: `${RATE_LIMITED}。`,
  ANDROID_SUMMARY_LENGTH: '摘要仍超出字数限制，请重试',
  ANDROID_SUMMARY_EMPTY: '摘要接口未返回正文，请检查模型后重试',
}

const NOTICES: Record<SummaryErrorCode, string> = {
  ANDROID_SUMMARY_QUOTA: NO_CREDIT,
  ANDROID_SUMMARY_CONTEXT: '这段记录太长，分段总结也没有完成',
  ANDROID_SUMMARY_RATE: RATE_LIMITED,
  ANDROID_SUMMARY_LENGTH: '摘要多次超出字数限制',
  ANDROID_SUMMARY_EMPTY: '模型未返回摘要正文',
}

interface ModelFailure {
  code?: unknown
  message?: unknown
  status?: unknown
  /** What the HTTP client said, when the connection failed. */
  clientText?: unknown
}

const failureOf = (error: unknown): ModelFailure => (error ?? {}) as ModelFailure

export const summaryError = (code: SummaryErrorCode, message = MESSAGES[code]): Error =>
  Object.assign(new Error(message), { code })

export const summaryErrorCode = (error: unknown): SummaryErrorCode | undefined => {
  const { code } = failureOf(error)
  return typeof code === 'string' && code in MESSAGES ? (code as SummaryErrorCode) : undefined
}

const NO_QUOTA =
  /insufficient[_ ]quota|余额|额度不足|额度耗尽|quota.*(exceed|exhaust)|billing|payment required|credit.*(insufficient|exhaust)/i
const TOO_FAST = /(?:^|\D)429(?!\d)|速率限制|rate.?limit|too many requests/i
export const TOO_LONG =
  /context.?(length|size|window)|max(imum)? context|too many tokens|上下文|输入过长|超长|超出模型|token limit|prompt is too long|input length|max_seq_len|max_total_tokens|exceeds? (?:the )?max(?:imum)? (?:length|number of tokens)/i

/** What the service means by its refusal, as far as a summary can do something about it. */
export const classifyModelError = (error: unknown): SummaryErrorCode | undefined => {
  const { code, message, status } = failureOf(error)
  const text = `${code ?? ''} ${message ?? ''}`
  if (status === 402 || NO_QUOTA.test(text)) return 'ANDROID_SUMMARY_QUOTA'
  if (status === 429 || TOO_FAST.test(text)) return 'ANDROID_SUMMARY_RATE'
  return TOO_LONG.test(text) ? 'ANDROID_SUMMARY_CONTEXT' : undefined
}

/** The request is longer than the model can read. */
export const isTooLong = (error: unknown): boolean => classifyModelError(error) === 'ANDROID_SUMMARY_CONTEXT'

const noticeOf = (error: unknown): string => {
  const code = summaryErrorCode(error)
  if (code) return NOTICES[code]
  const known = classifyModelError(error)
  const { status, message, clientText } = failureOf(error)
  const text = `${status ?? ''} ${message ?? ''}`
  if (known === 'ANDROID_SUMMARY_QUOTA') return NO_CREDIT
  if (/401|403|API Key|鉴权|认证/.test(text)) return '模型鉴权失败，请检查接口配置'
  if (known === 'ANDROID_SUMMARY_RATE') return RATE_LIMITED
  if (clientText || /network|fetch|timeout|超时|网络/i.test(text)) return '摘要请求网络异常或超时'
  return '摘要请求失败，请检查模型接口后重试'
}

/** What the user reads of a summary that failed. */
export const summaryErrorText = (error: unknown): string => `${noticeOf(error)}。原始记录已保留。`
