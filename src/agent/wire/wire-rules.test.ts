import { expect, test } from 'vitest'
import { parseModelJson } from '#src/runtime/basics/loose-json-rules'
import { createDsmlFilter, parseDsmlCalls } from './dsml-rules'
import { createStreamedRound, readWholeRound } from './openai-reply-rules'
import { createRepeatGuard } from './repeat-guard-rules'
import { createThinkSplitter, splitThinkTags } from './think-rules'
import { cacheUsage, estimatedUsage, estimateUsageTokens } from './usage-rules'

const deaf = { onText: () => {}, onReasoning: () => {} }

test.each([
  ['<think>a</think>b<think>c', { visible: 'b', reasoning: 'a\nc' }],
  [' 没有 ', { visible: ' 没有 ', reasoning: '' }],
  ['<Thinking>\n想 </THINKING>\n好', { visible: '好', reasoning: '想' }],
  ['先想\n</think>\n好', { visible: '好', reasoning: '先想' }],
  ['<think>想</think>你</think>好', { visible: '你好', reasoning: '想' }],
])('splits %j', (text, split) => {
  expect(splitThinkTags(text)).toEqual(split)
})

test('a streamed think block arrives without breaks, and no character is cut in two', () => {
  const splitter = createThinkSplitter()
  const text = '<thinking>慢慢想一想再说吧好不好</thinking>晚安😀😀😀😀😀😀好梦'
  const pieces = text.split('').map((unit) => splitter.push(unit))
  for (const piece of pieces) expect(piece).not.toMatch(/^[\uDC00-\uDFFF]|[\uD800-\uDBFF]$/)
  const rest = splitter.flush()
  expect(rest.reasoning).toBe('慢慢想一想再说吧好不好')
  expect(pieces.join('') + rest.visible).toBe('晚安😀😀😀😀😀😀好梦')
})

test.each([
  [['好<｜', 'DSML｜invoke name="a">', '尾'], '好', '<｜DSML｜invoke name="a">尾'],
  [['<div>', 'a < b', '<|d', 'ay>'], '<div>a < b<|day>', ''],
  [['1 < '], '1 ', '< '],
  [['</b>好</', '｜DSML｜calls>'], '</b>好', '</｜DSML｜calls>'],
])('holds back markup in %j', (pieces, shown, held) => {
  const filter = createDsmlFilter()
  expect(pieces.map((piece) => filter.push(piece)).join('')).toBe(shown)
  expect(filter.flush()).toBe(held)
})

test('reads tool calls written as markup', () => {
  const text = `我看看。
<｜DSML｜function_calls>
<｜DSML｜invoke name="notes_list"><｜DSML｜parameter name="a" string="true"> 1 </｜DSML｜parameter></｜DSML｜invoke>
<| DSML | invoke name='b'></| DSML | invoke><｜DSML｜invoke>无名</｜DSML｜invoke>
</｜DSML｜function_calls>好`
  expect(parseDsmlCalls(text)).toEqual({
    text: '我看看。\n\n\n\n好',
    calls: [
      { name: 'notes_list', args: { a: '1' } },
      { name: 'b', args: {} },
    ],
    changed: true,
  })
  expect(parseDsmlCalls(' <b> ')).toEqual({ text: ' <b> ', calls: [], changed: false })
})

test('wherever markup is cut off, nothing of it is shown and no half call is made', () => {
  const markup =
    '<｜DSML｜tool_calls><｜DSML｜invoke name="write_phone_diary"><｜DSML｜parameter name="content" string="true">不告诉她</｜DSML｜parameter></｜DSML｜invoke>'
  for (let length = 2; length < markup.length; length++) {
    const cut = markup.slice(0, length)
    expect(parseDsmlCalls(`好呀。${cut}`), cut).toEqual({ text: '好呀。', calls: [], changed: true })
  }
  expect(parseDsmlCalls('<｜DSML｜tool_calls 好呀。').text).toBe('好呀。')
})

const wakeUp = '<tool_call>\n{"name": "reminder_create", "arguments": {"title": "起床"}}\n</tool_call>'
const weather = wakeUp.replace('reminder_create', 'get_weather')

/** Reads the text as it streams, sign by sign, and whole; answers what was shown, and each call's arguments. */
const readBothWays = (content: string) => {
  const shown: string[] = []
  const show = (piece: string) => shown.push(piece)
  const offered = ['reminder_create', 'get_local_time']
  const round = createStreamedRound(0, { ...deaf, onText: show }, undefined, offered)
  for (const piece of content.split('')) round.take({ choices: [{ delta: { content: piece } }] })
  const whole = readWholeRound({ choices: [{ message: { content } }] }, 0, offered)
  const { text, calls } = round.end()
  expect([shown.join(''), calls]).toEqual([text, whole.calls])
  expect(whole.text.trim()).toBe(text.trim())
  return [text.trim(), ...calls.map((call) => call.function.arguments)]
}

test.each([
  ['one', `好。\n${wakeUp}`, '好。', ['{"title":"起床"}']],
  ['several, the last one left open', `${wakeUp}${wakeUp.slice(0, -12)}`, '', ['{"title":"起床"}', '{"title":"起床"}']],
  ['without arguments', '<tool_call>{"name":"get_local_time"}</tool_call>我看看', '我看看', ['{}']],
  ['what no tool can read', wakeUp.replace('"}}', ''), '', [expect.stringMatching(/^\{"name/)]],
  ['of a tool that is not offered', `比如：\n${weather}\n懂了吗？`, `比如：\n${weather}\n懂了吗？`, []],
  ['in a lesson', `像这样：\n\`\`\`\n${wakeUp}\n\`\`\`\n好记`, `像这样：\n\`\`\`\n${wakeUp}\n\`\`\`\n好记`, []],
  ['the tag alone', '写在 <tool_call> 里，<tool_calls> 是另一个', '写在 <tool_call> 里，<tool_calls> 是另一个', []],
])('calls written as JSON: %s', (_what, content, text, calls) => {
  expect(readBothWays(content)).toEqual([text, ...calls])
})

test('wherever a call written as JSON is cut off, nothing of it is shown, and its tool cannot run', () => {
  for (let length = '<tool_'.length; length < wakeUp.lastIndexOf('}'); length++) {
    const [text, args] = readBothWays(`好。${wakeUp.slice(0, length)}`)
    expect(text).toBe('好。')
    expect(parseModelJson(args ?? ''), args).toBeUndefined()
  }
})

test('streamed tool calls are put together, with all that the service says of them', () => {
  const round = createStreamedRound(0, deaf)
  const take = (...tool_calls: object[]) => round.take({ choices: [{ delta: { tool_calls } }] })
  take(
    { index: 1, id: 'b', function: { name: 'notes_list' } },
    { id: 'a', function: { name: 'memory_', arguments: '' } },
  )
  take({ id: '', extra_content: { signature: 's' }, function: { name: 'save', arguments: '{"a"' } })
  take({ function: { arguments: ':1}' } })
  const type = 'function'
  expect(round.end().message.tool_calls).toEqual([
    { id: 'a', type, function: { name: 'memory_save', arguments: '{"a":1}' }, extra_content: { signature: 's' } },
    { id: 'b', type, function: { name: 'notes_list', arguments: '{}' } },
  ])
})

test('streamed details of thought go back as the blocks that were signed', () => {
  const round = createStreamedRound(0, deaf)
  const thought = { type: 'reasoning.text', index: 0 }
  const sealed = { type: 'reasoning.encrypted', index: 0, data: 'x' }
  const pieces = [
    { ...thought, text: '先', signature: '' },
    { ...thought, text: '查' },
    { ...thought, signature: 's' },
  ]
  for (const piece of [...pieces, sealed, sealed]) round.take({ choices: [{ delta: { reasoning_details: [piece] } }] })
  expect(round.end().message.reasoning_details).toEqual([{ ...thought, text: '先查', signature: 's' }, sealed, sealed])
})

test('thoughts among the parts of a content are no words of the reply', () => {
  const content = [
    { type: 'thinking', thinking: [{ type: 'text', text: '先想想' }] },
    { type: 'text', text: '我在' },
  ]
  const round = createStreamedRound(0, deaf)
  for (const part of content) round.take({ choices: [{ delta: { content: [part] } }] })
  const read = { text: '我在', reasoning: '先想想' }
  expect(round.end()).toMatchObject(read)
  expect(readWholeRound({ choices: [{ message: { content } }] }, 0)).toMatchObject(read)
})

test('markup in a stream never shows, and its calls are found', () => {
  const shown: string[] = []
  const show = (piece: string) => shown.push(piece)
  const round = createStreamedRound(2, { ...deaf, onText: show })
  const text =
    '我记一下。<｜DSML｜tool_calls><｜DSML｜invoke name="memory_save"></｜DSML｜invoke></｜DSML｜tool_calls>好了'
  for (const content of text.split('')) round.take({ choices: [{ delta: { content } }] })
  expect(round.end()).toMatchObject({
    text: '我记一下。好了',
    calls: [{ id: 'dsml_2_0', function: { name: 'memory_save', arguments: '{}' } }],
  })
  expect(shown.join('')).toBe('我记一下。好了')
})

test.each([
  ['你好呀', '你好 呀，今天', '，今天'],
  ['你好', '你好', ''],
  ['你好', '早上好', '早上好'],
  ['我看看你的日程。', '我看到明天有会。', '我看到明天有会。'],
  ['好的，我查一下。稍等', '好的，我查一下。明天有会', '明天有会'],
  ['（点头）好，我记一下。', '（笑着，点头）记好了', '（笑着，点头）记好了'],
  ['（点头）…好，我记一下。', '（点头）…记好了', '记好了'],
  ["I'll save it.", "I've saved it.", "I've saved it."],
  ['8：30开会', '8：45出门', '8：45出门'],
  ['好呀～我记一下。', '好呀～记住啦。', '记住啦。'],
  ['好，8点叫你。稍等', '好，8点叫你。定好了', '定好了'],
  ['嗯嗯😊，我看看', '嗯嗯😊，看到了', '看到了'],
  ['好哒❤️我看看', '好哒❤️看到了', '看到了'],
  ['周一～周五7点叫你。', '周一～周五7点，定好了', '周一～周五7点，定好了'],
  ['等一下～我看看。', '等一下～查到了', '查到了'],
  ['等一下！好～我看看。', '等一下！好～查到了', '查到了'],
  ['早。\n…下雨了', '早。\n…带伞', '\n…带伞'],
  ['8~10点我去', '8~10点记好了', '8~10点记好了'],
  ['', '你好', '你好'],
])('after %j, the round %j shows %j', (shown, round, fresh) => {
  const guard = createRepeatGuard(shown, '林')
  expect(
    round
      .split('')
      .map((piece) => guard.push(piece))
      .join(''),
  ).toBe(fresh)
  expect(createRepeatGuard(shown, '林').push(round)).toBe(fresh)
})

test('counts tokens', () => {
  expect(['', ' ', 'a', '你好吗朋友', 'abcdefgh'].map(estimateUsageTokens)).toEqual([0, 0, 1, 3, 2])
  expect(estimatedUsage([{ content: '你好吗朋友' }, { content: [{ a: 1 }] }, { content: null }], 'a')).toEqual({
    tin: 6,
    tout: 1,
    cacheRead: 0,
    cacheWrite: 0,
    estimated: true,
  })
  expect(cacheUsage({ prompt_tokens_details: { cached_tokens: 'x' }, prompt_cache_hit_tokens: 7 })).toEqual({
    read: 7,
    write: 0,
  })
  expect(cacheUsage({ prompt_cache_miss_tokens: 5, cache_write_tokens: 0 })).toEqual({ read: 0, write: 0 })
})
