import type { ModelError } from './model-error-rules'

const ADVICE: [sign: RegExp, advice: string][] = [
  [
    /^40[13]\b|api[ _-]?key|authenti|unauthori[sz]ed|令牌|密钥/i,
    'API Key 没有通过：到服务的网站重新复制一次，再看看“类型”选的是不是那一家。',
  ],
  [/^402\b|balance|credit|quota|余额|欠费|额度/i, '账户里可能没有余额了，到服务的网站充值后再试。'],
  [/^(?:429|50\d)\b|overloaded|rate limit/i, '服务那边正忙，或者出了问题：过一会儿再试。'],
  [/model|模型|渠道/i, '这家服务可能没有这个模型：点“获取模型列表”选一个。'],
  [/^404\b/, '服务地址可能不对：多数以 /v1 结尾，和服务的文档对一下。'],
]

/** What to do about an error that a model service has answered with; nothing when that is unclear. */
export const adviceFor = ({ status, code, message }: ModelError): string => {
  if ((!status && !code) || code === 'model_timeout') return ''
  return ADVICE.find(([sign]) => sign.test(`${status} ${code} ${message}`))?.[1] ?? ''
}
