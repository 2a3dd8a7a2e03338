import { expect, test } from 'vitest'
import { answersPass, findActionClaim, promisesCall } from './action-claim-rules'

test.each([
  ['已经帮你保存好了', true],
  ['锁好了。', true],
  ['改了。', true],
  ['你做到了！', false],
  ['你生日已经记下了', true],
  ['我帮你改了', true],
  ['好，提醒我改了', true],
  ['我刚发了朋友圈', true],
  ['你要的照片我发了', true],
  ['你的生日我存进备忘录了', true],
  ['日历加好了，周五下午三点', true],
  ['给你转了52，记得收', true],
  ['闹钟已经取消了', true],
  ['提醒已经设好', true],
  ['（揉揉你的头发）提醒设好了，明早八点', true],
  ['*低头划了两下手机*…闹钟定好了', true],
  ['我发朋友圈了', true],
  ['好，周五的闹钟改到七点了', true],
  ['今天的日记写好了，你去看看', true],
  ['我把清单贴在冰箱上了', false],
  ['给你留了灯，回来别摸黑', false],
  ['如果需要我可以帮你保存', false],
  ['我改了主意', false],
  ['我今天发了好久的呆。', false],
  ['看到你的消息我发了会儿呆', false],
  ['我存了点钱，也改了作息', false],
  ['我看到你发了朋友圈', false],
  ['哥哥刚发了消息说不回来了', false],
  ['妈妈把我小时候的照片发给我了', false],
  ['笔记本上写了好几遍你的名字', false],
  ['她给你发了消息', false],
])('%s claims a deed: %s', (reply, claims) => {
  expect(findActionClaim(reply) !== undefined).toBe(claims)
})

test.each([
  ['这是故事里的台词，所以回复“PASS”。\n<desire delta="+1"/>', true],
  ['「PASS」', true],
  ['PASS。我说的是论文', true],
  ['这是故事里的情节，我没有执行任何实际操作。', true],
  ['「锁好了」指的是剧情里的门，不需要调用工具。', true],
  ['抱歉，这个故事还没有存进备忘录。', false],
  ['还没存呢，你说的是哪个故事？', false],
  ['抱歉，我没有真的存。关于那个故事，要现在存吗？', false],
  ['其实没有存上。那是你写了一晚上的故事，先自己留一份。', false],
  ['PASS\n<desire delta="+1"/>', true],
  ['Password？还没有改', false],
  ['Your boarding pass is not saved yet.', false],
  ['其实还没有改', false],
])('%j answers PASS: %s', (answer, passes) => {
  expect(answersPass(answer)).toBe(passes)
})

test.each([
  ['好，明早四点叫你', true],
  ['放心睡吧，四点我叫醒你', true],
  ['行，半小时以后提醒你关火', true],
  ['（替你掖好被角）那我四点喊你起来', true],
  ['明早四点我一定把你叫醒', true],
  ['放心，水开了叫你～', true],
  ['明早四点叫你，起得来吗？', true],
  ['明天你叫我', false],
  ['那我就叫你小月亮', false],
  ['要不要我四点叫你？', false],
  ['如果四点叫你，你会生气吗', false],
  ['几点叫你？', false],
])('%s promises a call: %s', (reply, promises) => {
  expect(promisesCall('到时候记得叫我', reply)).toBe(promises)
  expect(promisesCall('你叫什么', reply), 'nobody has asked for it').toBe(false)
})

test.each(['明早四点叫我睡了啊', '半小时后提醒我关火', '四点把我叫醒', '七点喊我起来', '八点提醒一下我'])(
  '%s asks for a call',
  (asked) => expect(promisesCall(asked, '好，四点叫你')).toBe(true),
)
