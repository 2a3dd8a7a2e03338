import { expect, test } from 'vitest'
import { startOnServer } from '#dev/phone/apps/test-moments'
import { startSocialServer } from '#dev/phone/apps/test-social'

test('where a persona keeps a place for the user, a role reads their name and other people the shown one', async () => {
  const server = await startSocialServer()
  const { rt, agent, model, person, settled, use } = await startOnServer(server, 'mine', {
    lin: { prompt: '你深爱{{user}}，天天给小满煮面。' },
    su: { momentsMuted: true },
    settings: { serverPush: { baseUrl: server.address, token: 'mine' } },
  })
  person.displayName = '海边的人'
  model.usual = ({ system }) => ({
    text: system.startsWith('你是发布前隐私检查器') ? '{"decision":"pass"}' : '想{{user}}了',
  })

  const own = await agent.postUserMoment('早')
  expect(new Set((await settled(own)).comments.map(({ content }) => content))).toEqual(new Set(['想小满了']))
  expect(model.asked.find(({ system }) => system.includes('深爱'))?.system).toContain('你深爱小满，')

  await use('lin', 'post_moment', { content: '{{user}}今天也很好看' })
  expect(person.characters.get('lin')!.persona).toBe('你深爱海边的人，天天给海边的人煮面。')
  await use('lin', 'post_moment', { content: '小满，早点睡' })
  expect(JSON.stringify(server.requests)).not.toMatch(/\{\{|小满/)
  expect(rt.moments.shownMoments().some(({ content }) => content === 'TA，早点睡')).toBe(true)
  expect(rt.moments.shownMoments().some(({ content }) => content === '海边的人今天也很好看')).toBe(true)
})

test('what the user was called before is as private, also where it holds the name of today', async () => {
  const server = await startSocialServer()
  const { rt, person, use } = await startOnServer(server, 'mine', {
    lin: { prompt: '你天天给鹿小满煮面。' },
    su: { momentsMuted: true },
    settings: { serverPush: { baseUrl: server.address, token: 'mine' } },
  })
  person.displayName = '海边的人'
  for (const name of ['鹿小满', '小满']) await rt.saveSettings({ userProfile: { name } as never })
  await use('lin', 'post_moment', { content: '鹿小满，早点睡' })
  expect(person.characters.get('lin')!.persona).toBe('你天天给海边的人煮面。')
  expect(rt.moments.shownMoments().map(({ content }) => content)).toEqual(['TA，早点睡'])
})
