/** What is shorter may ask for a thing by its name alone: "语音！" */
const SHORT = 12
const TO_ROLE = /[你您咱]|[帮给替跟陪让带叫喊教找等俾]我|想|能不|可以|不[许准]|一[下声]/
const QUESTION = /[?？吧呗嘛吗哪啥]|什么|怎么|多[少久]|有没有|是不是|(.)不\1/
/** Whoever wants a thing done begins with what is to be done. A colon stands before what is to be kept. */
const ORDER = /[：:]|(?:^|[\s，,。！!])(?:(.)\1|[别快再去把来请帮给开拉发叫转看删进存录先算搜整记写加标]|[a-z]{2})/i
/** An appointment is told, not asked for. */
const PLAN = /[明后]天|下[周个]|(?:周|礼拜|星期)[一二三四五六日天]|[\d一二三四五六七八九十]号/

/** Most people tell of their day. Then what they mention is no business of a tool. */
export const asksForSomething = (text: string): boolean =>
  text.length <= SHORT || [TO_ROLE, QUESTION, ORDER, PLAN].some((signs) => signs.test(text))

/** To be given something, or to have something done, whatever it is. */
const REQUEST =
  /(?:^|[\s，,。！!])[你快先再就去来]*(?:[给帮替让借俾带]我|把|[发来给开进上点打念唱叫喊转录存收拿交换改删搜](?!了|你|玩笑))|帮[忙手]|麻烦|[发来整搞甩丢扔换念读放录]一?[个张点段首句声]|呗|能不能|可不可以|\b(?:me|pls|please)\b/i

/** For a small tool that people ask for in more words than a pattern knows: any request brings it along. */
export const orRequest =
  (words: RegExp) =>
  (said: string): boolean =>
    words.test(said) || REQUEST.test(said)

/** A question, or what the role is about to do; what it has done is no offer. */
const OFFER = /[?？]|(.)不\1|我(?:.?[就要会]|(?!.*了))|[给帮替喊叫]你/
const REFUSES = /^(?:不[用要了必]|算了|别了|no\b)/i
/** An answer that is longer says by itself what it wants. */
const LONGEST_ANSWER = 30
/** Long replies tell a story. */
const MOST_OFFERED = 120

/** "好呀" says nothing by itself: what it takes up is the role's offer, told here as the user would have asked for it. */
export const acceptedOffer = (reply: string, answer: string): string => {
  if (answer.length > LONGEST_ANSWER || REFUSES.test(answer)) return ''
  const sentences = reply.match(/[^。！!?？\n]+[。！!?？\n]*/g) ?? []
  return sentences
    .filter((sentence) => OFFER.test(sentence))
    .join('')
    .slice(-MOST_OFFERED)
    .replace(/[你我]/g, (one) => (one === '你' ? '我' : '你'))
}
