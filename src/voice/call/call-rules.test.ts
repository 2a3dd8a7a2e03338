import { expect, test } from 'vitest'
import { callClockText, isCallFresh, shortVoiceState, subtitleText } from './call-rules'
import { shouldDropHeard } from './echo-rules'

test.each([
  ['去海边', '周末我们去海边吧。', true, true],
  ['周末我们去海边啊', '周末我们去海边吧。', true, true],
  ['我马上来', 'OK，我马上来。', true, true],
  ['anything at all', 'See you tonight.\n中文：今晚见。', true, true],
  ['今晚见', 'See you tonight.\n中文：今晚见。', true, false],
  ['晚安宝贝呀', '晚安宝贝。', true, true],
  ['晚安宝贝，明天见', '晚安宝贝。', true, false],
  ['好的，拜拜', '好。', true, false],
  ['嗯我今天升职了', '嗯？', true, false],
  ['我想吃火锅', '周末我们去海边吧。', true, false],
  ['等一下', '等一下我就来。', true, false],
  ['No, wait', 'No, wait for me.', true, false],
  ['nothing', 'Nothing at all.', true, true],
  ['嗯', '周末我们去海边吧。', false, true],
  ['嗯', '周末我们去海边吧。', true, false],
])('“%s” heard into “%s” (final: %s) is dropped: %s', (heard, reply, final, dropped) => {
  expect(shouldDropHeard(heard, reply, final)).toBe(dropped)
})

test('a tapped notification rings for a minute', () => {
  const morning = new Date(2026, 2, 3, 7, 30).getTime()
  const none = { ringingSince: 0, scheduledAt: 0, morningCall: { enabled: false } }
  for (const sign of [{ scheduledAt: morning }, { ringingSince: morning }, { morningCall: { enabled: true } }]) {
    expect([59_000, 61_000].map((ms) => isCallFresh(morning + ms, { ...none, ...sign }))).toEqual([true, false])
  }
  expect(isCallFresh(morning - 1000, { ...none, morningCall: { enabled: true } })).toBe(false)
})

test.each([
  ['android', '林在想…', {}, '对方正在说话'],
  ['ios', '正在播放…', {}, '正在回应'],
  ['ios', '听到：播放失败了', {}, '聆听中'],
  ['android', '聆听中…', { microphoneOpen: false }, '正在打开麦克风…'],
  ['web', '接通了，TA 要说话…', { connecting: true }, '连接中'],
  ['android', '朗读失败', { connecting: true }, ''],
  ['ios', '请先保存密钥', { connecting: true }, '请先保存密钥'],
] as const)('on %s the status “%s” is shown short', (platform, status, more, shown) => {
  expect(shortVoiceState(status, { platform, connecting: false, microphoneOpen: true, ...more }).text).toBe(shown)
})

test('clock and subtitles', () => {
  expect([callClockText(3_665_900), subtitleText('一\n二\n\n三\n四\n')]).toEqual(['61:05', '三 四'])
})
