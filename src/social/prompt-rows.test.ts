import { expect, test } from 'vitest'
import { startWithMoments } from '#dev/phone/apps/test-moments'

test('an adult who is reminded of a minor, by a group or by a moment, is told so', async () => {
  const { rt } = await startWithMoments({ others: { yu: { name: '小雨', prompt: '十五岁的初中生。' } } })
  const warnings = () =>
    rt.prompts.buildChatPrompt('lin', '2026-03-03', { toolNames: ['get_local_time'] }).match(/小雨还没有成年/g)?.length
  await rt.groupChats.createGroupChat({ memberIds: ['lin', 'su'] })
  await rt.moments.postMoment({ authorId: 'su', text: '下雨了' })
  expect(warnings()).toBeUndefined()
  await rt.groupChats.createGroupChat({ memberIds: ['lin', 'yu'] })
  expect(warnings()).toBe(1)
  await rt.moments.postMoment({ authorId: 'yu', text: '放学了' })
  expect(warnings()).toBe(2)
})
