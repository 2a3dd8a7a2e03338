import { expect, test } from 'vitest'
import { startWithRoles } from '#dev/phone/apps/test-roles'

test('a role that speaks outside a chat knows itself, the user, and its newest memories', async () => {
  const { rt, phone } = await startWithRoles({
    lin: { prompt: '我是{{user}}的林', assistantRemark: '小祖宗', userRemark: '木头' },
  })
  const facts = Array.from({ length: 31 }, (_, at) => `第${at}件事`)
  await phone.finish(rt.memories.remember('lin', 'import', facts))
  expect(rt.lifePersona(rt.roles.requireRole('lin'))).toBe(
    [
      '我是小满的林',
      '你的名字是「林」。',
      '你私下给「小满」起的称呼/备注：「小祖宗」。',
      '「小满」给你起的称呼/备注是「木头」。',
      ['【你的固定记忆】', ...facts.slice(1).map((fact) => `- ${fact}`)].join('\n'),
    ].join('\n\n'),
  )
  expect(rt.lifePersona(rt.roles.requireRole('su'))).toBe('我是苏本人\n\n你的名字是「苏」。')
})
