const CLAIM = new RegExp(
  [
    '已经?(?:保存|存下|发送|发到|改好|改掉|记下|记录|设置|设定|锁定|解锁|删除|上传|传到|完成)',
    '存好了|发出去了|发好了|改好了|记下来了|设置好了|锁好了|删好了|传好了|做到了',
    '(?:帮你|给|替你)(?:保存|存好|发送|发出|改好|记下|设置|删除|上传|完成)了',
  ].join('|'),
)
/** Everyday words too: 发了好久的呆, 存了点钱. */
const SHORT_CLAIM = /改了|存了|发了/
/** A clause that says nothing else. Only after an order is it about something that a tool does. */
const BARE_CLAIM = /^(?:改了|存了|发了)[呀哦喔啦哈]?[^\p{L}\p{N}]*$/u
const FOR_THE_USER = /[帮给替为]你/
const WHAT_TOOLS_HANDLE =
  /消息|短信|语音|朋友圈|动态|评论|备忘|提醒|闹钟|日程|日历|纪念日|笔记|日记|便签|记忆|照片|图片|表情|文件|转账|红包|备注|昵称|称呼|签名|余额|头像|壁纸|背景|主题|设置/
/** 帮我发条朋友圈, 你把签名改一下, 闹钟改成七点; not: 公司发红包了, 你发的照片, 你改签名都不说 */
const ORDER =
  /^(?!.*(?:了(?!吧)|不(?![能可])|[改换发写存][的得]))(?:[你那就快再去请]|现在|麻烦|能不能|可不可以|可以|能)*(?:[帮替]我|给我[发转写]|[把将]|[改换发写存]|[^我他她]{0,8}(?:[改换]一下|改[成到]))/
/** 把你的签名改成下雨了, 发条朋友圈：放假了. The 了 belongs to what is dictated. */
const DICTATED = /^(?:[那就快请]|[帮替]我)*(?:[把将]你的.{0,8}[改换]成|发.{0,8}[：:]).*[^？]$/
/** 你签名怎么换了: the user has seen it, so it was done. */
const SEEN = /怎么[改换变]/
/** 帮你, 把她, 你的: these are not who does it. */
const NOT_THE_DOER = /[帮给替为把][你他她]|[你他她]的/g
const DONE_BY_OTHERS = /[你他她][^我]*$|[帮给替]我|有人/
const IDIOM = /改了主意|改了口|存了心|存了念想|发了脾气|发了火|发了疯|发了誓|发了.{0,5}呆|发炎|发了一/
const NEGATED =
  /没[有能去敢]?(?:保存|存下|发送|发出|发到|改掉|记下|记录|设置|锁定|删除|上传|完成)|(?:无法|不能|不会)(?:保存|发送|改掉|设置|删除|上传|完成)/
const HYPOTHETICAL =
  /如果|要是|下次|以后|回头|哪天|等[你我他她它]|等有空|等到时候|打算|想要|准备|要不要|好不好|可以吗|行吗|么样|[吗？]$/

/** 改好了，你看看：“…”: the changed text stands in the reply itself, up to its closing quote. 改好了：八点 shows none. */
const SHOWN_TEXT = /改(?:[好掉]了?|了)([\s\S]{0,12}?)[：:“「『"《][\s“「『"《]*[^”」』"》]{5,}/g
/** Where it is about one of these, the claim stays one: 签名改好了：“…” */
const ONLY_TOOLS_CHANGE = /签名|昵称|备注|称呼|闹钟|提醒|日程|日历|纪念日|备忘|便签|记忆|头像|壁纸|背景|改到/

const clausesOf = (text: string): string[] =>
  text
    .replace(/[？?]/g, '？\n')
    .split(/[。！!；;，,\n]/)
    .map((piece) => piece.trim())

const isOrder = (said: string): boolean =>
  clausesOf(said).some((clause) => WHAT_TOOLS_HANDLE.test(clause) && (ORDER.test(clause) || DICTATED.test(clause)))

const shortClaim = (segment: string, said: string, isNewest: boolean): RegExpExecArray | null => {
  const claim = SHORT_CLAIM.exec(segment)
  if (!claim || SEEN.test(said)) return null
  if (DONE_BY_OTHERS.test(segment.slice(0, claim.index).replace(NOT_THE_DOER, ''))) return null
  const isPlain = FOR_THE_USER.test(segment) || WHAT_TOOLS_HANDLE.test(segment)
  return isPlain || (isNewest && BARE_CLAIM.test(segment) && isOrder(said)) ? claim : null
}

/**
 * The first place where the reply says that something was saved, sent, changed and the like. What the user said last
 * is an open order only while it is the newest message: what has followed it may have carried it out.
 */
export const findActionClaim = (
  reply: string,
  said = '',
  isNewest = true,
): { segment: string; claim: string } | null => {
  const claims = ONLY_TOOLS_CHANGE.test(said + reply) ? reply : reply.replace(SHOWN_TEXT, '$1')
  for (const segment of clausesOf(claims)) {
    const claim = CLAIM.exec(segment) ?? shortClaim(segment, said, isNewest)
    if (claim && !IDIOM.test(segment) && !NEGATED.test(segment) && !HYPOTHETICAL.test(segment)) {
      return { segment, claim: claim[0] }
    }
  }
  return null
}

/** What the model reads after such a claim when it has called no tool. */
export const unexecutedClaimNudge =
  '（系统提醒：你上一句说已经做了一件现实里的事，比如保存、发送、修改、设置，可是这一轮你没有调用任何工具，所以什么都没有发生。' +
  '如果你真的想做，现在就调用对应的工具；否则就老实告诉用户这件事还没有做，不要说成已经完成。）'
