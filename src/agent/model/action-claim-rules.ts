const CLAIM = new RegExp(
  [
    '已经?(?:保存|存下|发送|发到|改好|改掉|记下|记录|设置|设定|锁定|解锁|删除|上传|传到|完成)',
    '存好了|发出去了|发好了|改好了|记下来了|设置好了|锁好了|删好了|传好了|做到了',
    // No more of these: stories tell 我把清单贴在冰箱上了, and 清单列好了 goes before the list.
    '(?:日记|手账|清单)[写记贴建加]好[了啦]',
    '(?:帮你|给|替你)(?:保存|存好|发送|发出|改好|记下|设置|删除|上传|完成)了',
  ].join('|'),
)
/** 你真的做到了, but not 你生日已经记下了. */
const DONE_BY_OTHERS = /[你他她]们?(?:真的?|终于|都|也|自己)*(?:把[^我]*)?$/

const DEED = '(?:取消|写好|[设订定建加换改调记贴存删转发挪])'
const THING =
  '(?:消息|短信|语音|朋友圈|动态|评论|备忘录?|提醒|闹钟|日程|日历|纪念日|笔记|便签|记忆|照片|图片|表情|转账|红包|备注|昵称|称呼|签名|头像|壁纸|背景|主题)'
/** 闹钟改到七点了, 刚发了条朋友圈, 报告加进日历了, 给你转了, 改了. Others would stand first: 老师刚发了消息. */
const SHORT_CLAIM = new RegExp(
  `^(?:[好嗯我就都也把刚]|已经?|[帮给替]你)*(?:${[
    `(?:你[的要])?[^你我他她没不]{0,6}${THING}[^他她没不]{0,5}${DEED}(?:.{0,8}[了啦]|好$)`,
    `${DEED}(?:好?了.{0,6}${THING}|.{0,2}${THING}[了啦])`,
    `(?:你的)?[^你他她没不]{0,12}${DEED}[进到在].{0,2}${THING}.{0,2}[了啦]`,
    `[帮给替]你${DEED}.{0,6}[了啦]`,
    '(?:[改存发]|[设定]好|[\\d块钱]*转(?:给?你|过去))[了啦][呀哦喔哈]?$',
  ].join('|')})`,
)
const HYPOTHETICAL =
  /如果|要是|下次|以后|回头|哪天|等[你我他她它]|等有空|等到时候|打算|想要|准备|要不要|好不好|可以吗|行吗|么样|[吗？]$/

/** （点头）提醒设好了 claims as much as 提醒设好了. */
const clausesOf = (text: string): string[] =>
  text
    .replace(/[？?]/g, '？\n')
    .split(/[。！!；;，,…（）()*\n]/)
    .map((piece) => piece.trim())

const claimsAction = (segment: string): boolean => {
  if (HYPOTHETICAL.test(segment)) return false
  const at = segment.search(CLAIM)
  return SHORT_CLAIM.test(segment) || (at >= 0 && !DONE_BY_OTHERS.test(segment.slice(0, at)))
}

/** The first words that may say that something was saved, sent, changed and the like. Only the model knows. */
export const findActionClaim = (reply: string): string | undefined => clausesOf(reply).find(claimsAction)

const ASKS_FOR_CALL = /(?:[叫喊催]|提醒)(?:一?下|醒|着)?我|把我[叫喊弄]/
/** 明早四点叫你, but not 那我就叫你小月亮. */
const PROMISES_CALL = /(?:提醒|[叫喊]醒)你|把你[叫喊弄]|[点时钟刻早晚:：].*[叫喊]你|[叫喊]你(?:起|.?\P{L}*$)/u

/** It promises to wake or remind the user, who has just asked for it. */
export const promisesCall = (asked: string, reply: string): boolean =>
  ASKS_FOR_CALL.test(asked) &&
  clausesOf(reply.replace(/([时钟头])以后/g, '$1后')).some(
    (clause) => PROMISES_CALL.test(clause) && !HYPOTHETICAL.test(clause),
  )

/**
 * What the model reads after such a claim or promise when it has called no tool. Words do not tell 改好了 about a
 * signature from 改好了 about the role's own thesis, so what it has said stands when it answers PASS.
 */
export const unexecutedClaimNudge = (reply: string, hasTools: boolean): string =>
  `（系统提醒：你刚才回答说「${reply.trim()}」。` +
  '这听起来像是刚替用户做了一件事，比如保存、发送、修改、设置，或者答应到时候叫 TA、提醒 TA，' +
  '可是这一轮你没有调用任何工具，到时间你也不会自己想起来。' +
  `如果是用户刚要你做、其实还没有做的事，${hasTools ? '现在就调用对应的工具，或者' : '你现在没有工具可用，请'}老实告诉用户还没有做，不要说成已经完成。` +
  '如果是前面聊天里早就做好的事，不要再做一次；它和你自己生活里的事、故事里的事、用户或别人做的事、你直接写在回复里的文字一样，' +
  '就只回复“PASS”，不要输出别的。）'

/** 这是故事里的情节，我没有执行任何操作。 But 这个故事还没有存 and 还没存，你说的是哪个故事？ are answers. */
const EXPLAINS_STORY = /^(?![\s\S]*还没)[\s\S]*(?:[是指述]|[^关]于)[^，。！？…\n你们]*(?:故事|剧情|情节)/

/**
 * The answer to that is PASS, perhaps with a reason before or after it, or the reason alone, unless a tool has run.
 * "Your pass is not booked yet" is none.
 */
export const answersPass = (answer: string, hasActed = false): boolean =>
  /\bPASS\b/.test(answer) || /^\P{L}*pass\P{L}*$/iu.test(answer) || (!hasActed && EXPLAINS_STORY.test(answer))
