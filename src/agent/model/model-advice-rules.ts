import { cutText, oneLine } from '#src/runtime/basics/text-rules'
import { TOO_LONG } from '../summary/summary-error-rules'
import { isPageFailure, type ModelError } from './model-error-rules'

interface Advice {
  sign: RegExp
  text: string
  /** What is wrong stands in the form where the model is chosen. */
  inForm?: boolean
}

const NO_MODEL = { text: '这家服务可能没有这个模型：点“获取模型列表”选一个。', inForm: true }

/** The first that fits: services answer with 403 to much more than a wrong key, and with 503 to a misspelt model. */
const ADVICE: Advice[] = [
  {
    sign: /region|country|location is not supported|terms of service|地区/i,
    text: '你所在的地区可能用不了这个模型：换一家服务，比如 DeepSeek 或智谱。',
    inForm: true,
  },
  {
    sign: /flagged|moderation|inappropriate|content.(?:filter|policy|exists risk)|high risk|sensitive.words|敏感/i,
    text: '这家服务的内容审核拦下了这段对话：换个说法再试，一直这样就开一段新对话。',
  },
  {
    sign: /^402\b|balance|credit|quota|arrear|free tier|key limit|余额|欠费|额度/i,
    text: '账户里的余额或免费额度可能用完了：到服务的网站看看，充值后再试。',
  },
  { sign: /渠道|no available channel|access to (?:the )?model|无权访问模型/i, ...NO_MODEL },
  {
    sign: /^40[13]\b|api[ _-]?key|authenti|unauthori[sz]ed|令牌|密钥/i,
    text: 'API Key 没有通过：到服务的网站重新复制一次，再看看“类型”选的是不是那一家。',
    inForm: true,
  },
  { sign: /^429\b|rate.?limit|too many requests/i, text: '问得太勤了，过一会儿再试。' },
  { sign: /^50\d\b|overloaded/i, text: '服务那边正忙，或者出了故障：过一会儿再试。' },
  {
    sign: new RegExp(`context|too long|${TOO_LONG.source}`, 'i'),
    text: '这段对话太长，模型读不下了：开一段新对话，换一个模型，或者把这条消息缩短。',
  },
  { sign: /model|模型/i, ...NO_MODEL },
  { sign: /^404\b|web_page/, text: '服务地址可能不对：多数以 /v1 结尾，和服务的文档对一下。', inForm: true },
]

const MOST_WORDS = 120

/** What the service itself has said; nothing when it gave only a status. */
const wordsOf = ({ message }: ModelError): string =>
  message.replace(/^(?:模型|Anthropic )返回 \d+(?:：|$)/, '').replace(/（本轮工具未被自动关闭）$/, '')

const findAdvice = (error: ModelError): Advice | undefined => {
  const { status, code } = error
  if ((!status && !code) || code === 'model_timeout') return undefined
  return ADVICE.find(({ sign }) => sign.test(`${status} ${code} ${wordsOf(error)}`))
}

/** What to do about an error that a model service has answered with; nothing when that is unclear. */
export const adviceFor = (error: ModelError): string => findAdvice(error)?.text ?? ''

/** For a browser that has not reached the service yet: it hides why a request failed. The phone apps get through. */
export const adviceInBrowser = (error: ModelError): string =>
  isPageFailure(error) ? '都没错的话，多半是这家服务不让网页直接连接：换一家，或者在手机 App 里用。' : ''

export const isAboutSetup = (error: ModelError): boolean => findAdvice(error)?.inForm === true

/** For somebody who wanted a reply: first what can be done, then the service's own words. */
export const explainFailure = (error: ModelError): string => {
  const { message, status } = error
  const advice = adviceFor(error) || (status ? '模型服务没有接受这次请求。' : '')
  const words = cutText(oneLine(wordsOf(error)), MOST_WORDS)
  return advice ? advice + (words && `（${words}）`) : message
}
