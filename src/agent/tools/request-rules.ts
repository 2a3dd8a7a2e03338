/** To be given something, whatever it is: "给我看看", "再来一张". "我给你按按", told the other way round, offers nothing. */
const REQUEST =
  /(?:^|[\s，,。！!？?~…]|[快再来能请烦以宝呀吧嘛])[给帮让带]我|[给让]我(?:看|听|瞧|读|念|瞅|个|来)|[发来开唱叫喊录整甩换念](?:一?[个张段句声]|一下)|\b(?:me|please)\b/i

/** For a small tool that people ask for in more words than a pattern knows: any request brings it along. */
export const orRequest =
  (words: RegExp) =>
  (wanted: string): boolean =>
    words.test(wanted) || REQUEST.test(wanted)

/** "要不要听歌？", "给你转点钱", "那我就发了"; but "我领工资了" tells what the role has done, and "到家了吗？" only asks. */
const OFFER = /要不|^(?!.*(?:什么|几[点号]|哪|多少|了[吗没])).*[?？]|[给帮替喊叫]你|我.?[就要会]|我(?!.*了)/
const REFUSES = /^(?:不[用要了必]|算了|别了|no\b)/i
/** "好呀，那你不许这么叫别人": what is longer says by itself what it wants. */
const LONGEST_ANSWER = 12
/** Long replies tell a story. */
const MOST_OFFERED = 120

/** "好呀" says nothing by itself: what it takes up is the role's offer, told here as the user would have asked for it. */
export const acceptedOffer = (reply: string, answer: string): string => {
  if (answer.length > LONGEST_ANSWER || REFUSES.test(answer)) return ''
  const sentences = reply.match(/[^。！!?？\n]+[。！!?？\n]*/g) ?? []
  // "我存了个表情包。要不要看？" names the thing first.
  return sentences
    .filter((sentence, at) => OFFER.test(sentence) || OFFER.test(sentences[at + 1] ?? ''))
    .join('')
    .slice(-MOST_OFFERED)
    .replace(/[你我]/g, (one) => (one === '你' ? '我' : '你'))
}
