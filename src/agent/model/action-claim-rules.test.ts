import { expect, test } from 'vitest'
import { findActionClaim } from './action-claim-rules'

test.each([
  ['已经帮你保存好了', true],
  ['锁好了。', true],
  ['我帮你改了', true],
  ['好，提醒我改了', true],
  ['我刚发了朋友圈', true],
  ['你要的照片我发了', true],
  ['把你的生日存了备忘', true],
  ['如果需要我可以帮你保存', false],
  ['我改了主意', false],
  ['我今天发了好久的呆。', false],
  ['看到你的消息我发了会儿呆', false],
  ['我存了点钱，也改了作息', false],
  ['我看到你发了朋友圈', false],
  ['妈妈给我发了消息', false],
  ['她给你发了消息', false],
])('%s claims a deed: %s', (reply, claims) => {
  expect(findActionClaim(reply) !== null).toBe(claims)
})

test.each([
  ['你把签名改一下', '改了。', true],
  ['那就帮我发条朋友圈吧', '好，发了～', true],
  ['闹钟改成七点', '改了。', true],
  ['晚安', '签名改了。', true],
  ['把你的签名改成下雨了', '改了。', true],
  ['你把签名改成下雨了', '改了呀。', false],
  ['帮我发条朋友圈：终于放假了', '发了。', true],
  ['帮我改一下这条朋友圈', '改了，你看看：“今天的风很温柔。”', false],
  ['帮我改改这封信', '改好了。\n\n王老师：\n作业已经发送给您。', false],
  ['帮我改改文案，再发朋友圈', '改好了：“今天的风很温柔。”发好了。', true],
  ['帮我改改文案', '已经帮你保存好了。改好了：“今天的风很温柔。”', true],
  ['把签名改成晚风', '签名改好了：“晚风吹过旧书店”', true],
  ['换个签名', '改好了，新签名：“今天的风很温柔”', true],
  ['改成七点半吧', '改好了。\n明天见，早点睡。', true],
  ['公司发红包了', '发了多少？', false],
  ['给你妈发消息了吗', '发了。', false],
  ['给你妈发个红包', '发了。', false],
  ['你发的照片我没收到', '发了呀，你再看看。', false],
  ['你改签名都不告诉我', '改了呀。', false],
  ['你签名怎么换了', '签名改了，昨天写的。', false],
  ['发朋友圈呢', '发了？我去看。', false],
])('after "%s", "%s" claims a deed: %s', (said, reply, claims) => {
  expect(findActionClaim(reply, said) !== null).toBe(claims)
})
