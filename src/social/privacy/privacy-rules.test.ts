import { expect, test } from 'vitest'
import { djb2Hex } from '../server-groups/memory/scope-rules'
import { classifyPrivacyRisk, filterPublicPersona, selectPrivateRecalls } from './privacy-rules'

test.each([
  ['我住 · 在海边', 'high'],
  ['打13812345678', 'high'],
  ['写给 lin@example.com', 'high'],
  ['单号12812345678', 'low'],
  ['宝贝', 'medium'],
  ['枕头促销', 'low'],
])('%s is of %s risk', (text, risk) => {
  expect(classifyPrivacyRisk(text).risk).toBe(risk)
})

test.each([
  ['爱猫。她说：「工作室在城南！」晚睡', '爱猫。晚睡'],
  ['性格：温柔\n住址：梧桐小区\n\n爱好：猫', '性格：温柔\n爱好：猫'],
  ['25岁，话少，和我住在一起，会做饭，爱猫，晚睡', '25岁，爱猫，晚睡'],
  ['Likes tea. Write to lin@example.com today. Sleeps late.', 'Likes tea. Sleeps late.'],
])('of the persona %j others learn %j', (persona, text) => {
  expect(filterPublicPersona(persona)).toBe(text)
})

test.each([
  ['爱喝乌龙', undefined, undefined],
  ['爱喝乌龙', { contentDigest: djb2Hex('爱喝乌龙') }, '爱喝乌龙'],
  ['爱喝乌龙', { contentDigest: djb2Hex('爱喝红茶') }, undefined],
  ['爱喝乌龙', { manuallyNeverShare: true }, undefined],
  ['爱喝乌龙', { reviewedAs: 'never_share' as const }, undefined],
  ['爱喝乌龙', { sourceKind: 'legacy_unknown' }, undefined],
  ['叫我宝贝', {}, undefined],
  ['叫我宝贝', { publicSafeProjection: '我们很熟' }, '我们很熟'],
  ['在吃药', { publicSafeProjection: '还好' }, undefined],
])('the line %s, reviewed as %j, is recalled as %s', (content, review, text) => {
  const annotations = review ? [{ memoryEntryId: 'a', ...review }] : []
  expect(selectPrivateRecalls([{ id: 'a', content }], annotations)[0]?.text).toBe(text)
})
