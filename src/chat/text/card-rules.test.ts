import { expect, test } from 'vitest'
import type { WalletTransfer } from '#src/role-phone/types'
import { transferCardText, voiceItemsOf } from './card-rules'

test.each([
  ['toUser', 'pending', false, { amount: '¥1234.50', foot: '微信转账 · 等待领取或退回', canSettle: true }],
  ['toCharacter', 'pending', true, { amount: '¥1,234.50', note: '转账给 TA', foot: '转账 · 待领取', canSettle: false }],
  ['toCharacter', '', true, { icon: '✓', foot: '转账 · ✓ 已领取', tip: 'TA已领取你的转账' }],
  ['toUser', 'returned', false, { foot: '微信转账 · 已退回', tip: '', canSettle: false }],
])('a transfer %s that is %j (Android: %s)', (direction, status, android, card) => {
  const transfer = { id: 't', amount: 1234.5, direction, status } as WalletTransfer
  expect(transferCardText(transfer, android)).toMatchObject(card)
})

test.each([
  [undefined, '（没能听清）'],
  ['网络不太稳', '（没能听清：网络不太稳）'],
])('a voice note that was not understood says so, and why: %s', (failed, transcript) => {
  const voiceNote = { audioDataUrl: 'data:audio/wav;base64,', duration: 2, tone: '', failed }
  expect(voiceItemsOf({ role: 'user', content: '[语音]', voiceNote })).toMatchObject([{ transcript }])
})
