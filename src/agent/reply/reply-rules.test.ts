import { expect, test } from 'vitest'
import { withoutOwnName } from './own-name-rules'
import { dropRepeatedSentences, isDuplicateReply } from './repeated-sentence-rules'
import {
  addTranslationUsage,
  cleanTranslation,
  looksEnglish,
  splitTranslation,
  stripMisplacedTranslation,
} from './translation-rules'

test.each([
  ['明天下午有会议。', '明天下午有会议！', '明天下午有会议。'],
  ['好的。明天下午有会议。', '啊好的。“明天下午有会议。”别忘了。', '好的。明天下午有会议。别忘了。'],
  ['好的。嗯。', '好的。', '好的。嗯。好的。'],
  [
    '（坐下。）\n\n“梦见什么了？”',
    '“梦见什么了？”\n\n（灯塔的光。）',
    '（坐下。）\n\n“梦见什么了？”\n\n（灯塔的光。）',
  ],
  ['睡了？', '睡了。睡了？', '睡了？睡了。睡了？'],
  ['我们明天去看海吧\n\n', '我们明天去看海吧\n\n好不好', '我们明天去看海吧\n\n好不好'],
  ['```\n明天下午有会议。\n```\n', '明天下午有会议。', '```\n明天下午有会议。\n```\n明天下午有会议。'],
  [
    '我唱啦。',
    '祝你生日快乐，祝你生日快乐。\n祝你生日快乐，祝你生日快乐。',
    '我唱啦。祝你生日快乐，祝你生日快乐。\n祝你生日快乐，祝你生日快乐。',
  ],
  ['我八点叫你起床。', '（放下手机。）我八点叫你起床。快睡。', '我八点叫你起床。（放下手机。）快睡。'],
  ['“我八点叫你。”', '“我八点叫你。快睡。”', '“我八点叫你。”“我八点叫你。快睡。”'],
  ['（我八点叫你起床。）好', '**我八点叫你起床。** “我八点叫你起床。”嗯', '（我八点叫你起床。）好嗯'],
  ['', '  两边的空白不动 ', '  两边的空白不动 '],
  ['明天下午有会议。', '查到了：\n- 明天下午有会议。\n- 后天没有', '明天下午有会议。查到了：\n- 后天没有'],
  [
    '她替你掌灯，轻声叫你。\n```\n好感度：52\n```\n',
    '好啦。\n```\n好感度：57\n```\n她替你掌灯，轻声叫你。\n晚安。',
    '她替你掌灯，轻声叫你。\n```\n好感度：52\n```\n好啦。\n```\n好感度：57\n```\n晚安。',
  ],
  [
    '她替你掌灯，轻声叫你。\n\n【状态栏】\n\n时间：亥时三刻钟\n\n好感度：52\n\n',
    '好啦。\n\n【状态栏】\n\n时间：亥时三刻钟\n\n好感度：57',
    '她替你掌灯，轻声叫你。\n\n【状态栏】\n\n时间：亥时三刻钟\n\n好感度：52\n\n好啦。\n\n【状态栏】\n\n时间：亥时三刻钟\n\n好感度：57',
  ],
  [
    '她替你掌灯，轻声叫你。\n【状态栏】\n时间：亥时三刻钟\n好感度：52\n',
    '好啦。她替你掌灯，轻声叫你。\n**【状态栏】**\n时间：亥时三刻钟\n好感度：57\n\n她替你掌灯，轻声叫你。',
    '她替你掌灯，轻声叫你。\n【状态栏】\n时间：亥时三刻钟\n好感度：52\n好啦。\n**【状态栏】**\n时间：亥时三刻钟\n好感度：57\n\n',
  ],
  [
    '她替你掌灯，轻声叫你。\n【沈砚的状态栏】\n时间：亥时三刻钟\n心声：她怎么还不睡。\n',
    '好啦。她替你掌灯，轻声叫你。\n【沈砚的状态栏】\n时间：亥时三刻钟\n心声：她怎么还不睡。\n晚安。',
    '她替你掌灯，轻声叫你。\n【沈砚的状态栏】\n时间：亥时三刻钟\n心声：她怎么还不睡。\n好啦。\n【沈砚的状态栏】\n时间：亥时三刻钟\n心声：她怎么还不睡。\n晚安。',
  ],
  ['明早7:30叫你起床～\n', '设好啦！\n明早7:30叫你起床～\n快睡吧', '明早7:30叫你起床～\n设好啦！\n快睡吧'],
  [
    '明天下午有会议。',
    '【今日】\n【安排】\n明天下午有会议。\n* 【后天】\n没有',
    '明天下午有会议。【今日】\n【安排】\n* 【后天】\n没有',
  ],
  [
    '“我一定会回来。”\n\n他走了。\n\n',
    '“我一定会回来。”\n\n三年后，你等到一匹空马。\n\n字条上写着：\n\n我一定会回来。',
    '“我一定会回来。”\n\n他走了。\n\n三年后，你等到一匹空马。\n\n字条上写着：\n\n我一定会回来。',
  ],
  [
    '"Mr. Hale?" called Theo.\n\nNo answer.\n\n',
    '"Mr. Hale?" Ivy tried.\n\nNo answer.',
    '"Mr. Hale?" called Theo.\n\nNo answer.\n\n"Mr. Hale?" Ivy tried.\n\nNo answer.',
  ],
  [
    '“周五交房租”，我记着呢。\n\n今天辛苦了，先去洗个热水澡吧。',
    '提醒设好了，周五早上九点。今天辛苦了，先去洗个热水澡吧。',
    '“周五交房租”，我记着呢。\n\n今天辛苦了，先去洗个热水澡吧。提醒设好了，周五早上九点。',
  ],
])('after %j a longer sentence is not said again: %j', (before, next, all) => {
  for (const pieces of [[next], next.split('')]) {
    const filter = dropRepeatedSentences(before)
    expect(before + pieces.map(filter.push).join('') + filter.rest()).toBe(all)
  }
})

test.each([
  ['林：你看：海。', '你看：海。'],
  ['回复：\n**林**：早。\n吃了没？', '早。\n吃了没？'],
  ['林：好事。\n\n林：今天别贪多。', '好事。\n\n今天别贪多。'],
  ['林：早。\n小满：早！\n林：吃了没？', '林：早。\n小满：早！\n林：吃了没？'],
  ['林：行。\n明早8:00叫你', '行。\n明早8:00叫你'],
  ['林：明天：\n8:30 出门\nhttps://a.test', '明天：\n8:30 出门\nhttps://a.test'],
  ['林：*低头*早。', '*低头*早。'],
  ['林：Morning.\n中文：早。', 'Morning.\n中文：早。'],
  ['林：', '林：'],
])('a role does not say its own name first: %j', (text, said) => {
  expect(withoutOwnName(text, '林')).toBe(said)
})

test('an equal reply within ten minutes is a duplicate', () => {
  const first = { role: 'assistant', content: '明天下午有会议。', createdAt: 0 } as const
  const again = { ...first, content: '明天下午，有会议', createdAt: 9 * 60_000 }
  expect(isDuplicateReply(first, again)).toBe(true)
  expect(isDuplicateReply(first, { ...again, createdAt: 11 * 60_000 })).toBe(false)
  expect(isDuplicateReply(first, { ...again, image: 'data:image/png;base64,' })).toBe(false)
  expect(isDuplicateReply({ ...first, content: '好的' }, { ...again, content: '好的' })).toBe(false)
  expect(isDuplicateReply(undefined, again)).toBe(false)
})

test.each([
  ['Good night, my dear.', true],
  ['Hi', true],
  ['Hmmm, my dear', true],
  ['hhhhhhhhh', false],
  ['emmm……', false],
  ['Zz', false],
  ['K', false],
  ['[[set_avatar:G2]]', false],
  ['[[undo_home]]好', false],
  ['[[set_bg:G2]] As you like', true],
  ['晚安，my dear', false],
  ['Good night, my dear 晚安', true],
  ['Good night.\n中文：晚安。', false],
  ['Come here. （过来。）', false],
  ["I've been waiting for you.\n（我一直在等你。）\n\nTell me everything.\n都告诉我。", false],
  ["Come here. （过来。）\nI've been waiting for you.", true],
  ['Good night, 小满.', true],
  ['Come with me tonight.（轻笑）', true],
  ['`const a = 1` https://example.org/page <b>', false],
])('%j needs a translation: %s', (text, english) => {
  expect(looksEnglish(text)).toBe(english)
})

test.each([
  [stripMisplacedTranslation, '（笑）今天很开心。\n中文（直译）：今天非常开心！', '（笑）今天很开心。'],
  [stripMisplacedTranslation, '今天很开心。\n**中文：**今天非常开心。', '今天很开心。'],
  [stripMisplacedTranslation, 'Good night.\n中文：晚安。', 'Good night.\n中文：晚安。'],
  [cleanTranslation, '```markdown\n中文：“晚安。”\n```', '晚安。'],
  [cleanTranslation, '他说的中文: 很好，这句话在后面才出现', '很好，这句话在后面才出现'],
  [cleanTranslation, '“坐。”她说，“别动。”', '“坐。”她说，“别动。”'],
  [cleanTranslation, '她坐下了。\n```\n信任：22%\n```', '她坐下了。\n```\n信任：22%\n```'],
  [
    stripMisplacedTranslation,
    '两个短语：\n1. break a leg 中文：祝你好运\n明天考你。',
    '两个短语：\n1. break a leg 中文：祝你好运\n明天考你。',
  ],
  [stripMisplacedTranslation, '今日は早く寝てね。\n中文：今天早点睡。', '今日は早く寝てね。\n中文：今天早点睡。'],
  [
    stripMisplacedTranslation,
    '早点睡，明天我叫你起床。\n中文：早点睡，明天我叫你起床。\n伞在门口。',
    '早点睡，明天我叫你起床。\n中文：早点睡，明天我叫你起床。\n伞在门口。',
  ],
])('tidies a translation', (tidy, text, rest) => {
  expect(tidy(text)).toBe(rest)
})

test.each([
  '我好挂住你。\n\n中文：我好想你。',
  '我会一直陪住你，永远爱你。\n中文：我会一直陪着你，永远爱你。',
  '臣妾不敢欺瞒皇上，此事千真万确。\n译文：我不敢欺骗皇上，这件事千真万确。',
  '“我爱你”这样说：\n英文：I love you\n中文：我爱你',
])('%j keeps its translation', (text) => {
  expect(stripMisplacedTranslation(text)).toBe(text)
})

test.each([
  ['Good night.\n**中文：**晚安。', 'Good night.', '晚安。'],
  ['今日は早く寝てね。\n中文：今天早点睡。', '今日は早く寝てね。', '今天早点睡。'],
  [
    '听日去睇海好唔好？我揸车载你，你带多件衫。\n\n中文：明天去看海好不好？我开车载你，你多带件衣服。',
    '听日去睇海好唔好？我揸车载你，你带多件衫。',
    '明天去看海好不好？我开车载你，你多带件衣服。',
  ],
  ['“The fog won’t lift.”\n\n（中文：“雾不会散。”）', '“The fog won’t lift.”', '“雾不会散。”'],
  ['Stay.\n(译文：留下。（她笑）)', 'Stay.', '留下。（她笑）'],
  ['I am Lin（中文名）.\n中文：我是林（笑）', 'I am Lin（中文名）.', '我是林（笑）'],
  ['Serendipity（中文：意外的美好）就是遇见你。', '', ''],
  ['Serendipity（中文：意外的美好）就是遇见你。（笑）', '', ''],
  ['Good night.\n中文：晚安。\nI set it for seven.', 'Good night.\nI set it for seven.', '晚安。'],
  [
    "One sec.\n\n中文：等一下。\n\nIt's half past twelve.\n\n中文：十二点半了。",
    "One sec.\n\nIt's half past twelve.",
    '等一下。\n\n十二点半了。',
  ],
  ['Two for today:\nbreak a leg\n中文：祝你好运\npiece of cake\n中文：小菜一碟', '', ''],
  ['英文：I miss you\n日文：会いたい\n中文：我想你\n粤语：我好挂住你\n都是说给你听的。', '', ''],
  [
    'English: Rain.\nFrench: Pluie.\n中文：英语：下雨。\n法语：下雨。',
    'English: Rain.\nFrench: Pluie.',
    '英语：下雨。\n法语：下雨。',
  ],
  [
    'I passed!\n\n- English: A\n- French: B\n中文：我考过了！\n\n- 英语：A\n- 法语：B',
    'I passed!\n\n- English: A\n- French: B',
    '我考过了！\n\n- 英语：A\n- 法语：B',
  ],
  ['*He nods.*\n中文：*他点头。*\n“Fine.”', '*He nods.*\n“Fine.”', '*他点头。*'],
  [
    'Karaoke?\n[Trust level: 5]\n中文：去唱歌？\n[Trust level: 5]',
    'Karaoke?\n[Trust level: 5]',
    '去唱歌？\n[Trust level: 5]',
  ],
  ['Karaoke?\n中文：今晚去 KTV。', 'Karaoke?', '今晚去 KTV。'],
  ['小满, good night.\n中文：小满，晚安。', '小满, good night.', '小满，晚安。'],
  ['*She sat down.*\n中文：*她坐下了。*', '*She sat down.*', '*她坐下了。*'],
  ["Two for today:\n1. break a leg 中文：祝你好运\n2. piece of cake 中文：小菜一碟\nI'll test you!", '', ''],
  ['学一句：Je t’aime.\n中文：我爱你。\n跟我念。', '', ''],
  [
    '（握紧你的手，轻声说）Please stay.\n中文：（握紧你的手，轻声说）留下。',
    '（握紧你的手，轻声说）Please stay.',
    '（握紧你的手，轻声说）留下。',
  ],
  ['*握紧你的手* You should hate me.\n中文：你该恨我。', '*握紧你的手* You should hate me.', '你该恨我。'],
  ['（笑）\n中文：这个词我教过你。', '', ''],
  ['今天很开心。\n中文：今天非常开心。', '今天很开心。', ''],
])('shows the translation of %j below it', (reply, primary, translation) => {
  expect(splitTranslation(reply)).toEqual({ primary: primary || reply, translation })
})

test('a translation adds its tokens to the reply', () => {
  const usage = { tin: 10, tout: 2, cacheRead: 4, cacheWrite: 0 }
  expect(addTranslationUsage(usage, null)).toBe(usage)
  expect(addTranslationUsage(usage, { tin: 1, tout: 1, cacheRead: 0, cacheWrite: 0, estimated: true })).toEqual({
    tin: 11,
    tout: 3,
    cacheRead: 4,
    cacheWrite: 0,
    estimated: true,
    translationFallback: true,
  })
})
