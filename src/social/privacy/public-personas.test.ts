import { expect, test, vi } from 'vitest'
import { startOnServer } from '#dev/phone/apps/test-moments'
import { startSocialServer } from '#dev/phone/apps/test-social'
import { eventually } from '#dev/phone/eventually'
import { createMorvikAgent } from '#src/app/morvik-agent'

test('the server gets what a model has found to be of the role: the name until then, and an edit by itself', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const server = await startSocialServer()
  const { rt, phone, person, model } = await startOnServer(server, 'mine', {
    lin: { prompt: '三十四岁，修旧书。我去年查出了抑郁症。爱喝茶。' },
  })
  const sent = () => person.characters.get('lin')?.persona
  const asked: string[] = []
  const answerWith = (isAboutUser: (sentence: string) => boolean) => {
    model.tellsOfUser = (sentence) => {
      asked.push(sentence)
      return isAboutUser(sentence)
    }
  }
  const write = async (prompt: string) => {
    rt.roles.patchCharacter('lin', { prompt })
    await rt.records.persistSettings()
  }

  answerWith(() => {
    throw new Error('no network')
  })
  await rt.socialApi.syncCharacter('lin')
  await rt.publicPersonas.read('lin')
  expect([sent(), asked.length]).toEqual(['林', 1])

  answerWith((sentence) => sentence.includes('我'))
  await phone.advance(600_000)
  await rt.records.persistSettings()
  await eventually(() => expect(sent()).toBe('三十四岁，修旧书。爱喝茶。'))

  await write('三十四岁，修旧书。我喜欢女生。爱喝酒。')
  await eventually(() => expect(sent()).toBe('三十四岁，修旧书。爱喝酒。'))
  await rt.socialApi.syncCharacter('lin')
  expect(asked).toHaveLength(7)

  answerWith(() => {
    throw new Error('no network')
  })
  await write('三十四岁，修旧书。我欠着表哥三万。')
  await rt.socialApi.syncCharacter('lin')
  expect(sent()).toBe('三十四岁，修旧书。爱喝酒。')
})

test('already the first comment under a post on the server is that of somebody', async () => {
  const { agent, model, settled } = await startOnServer(await startSocialServer(), 'mine', {
    lin: { prompt: '修旧书。' },
    su: { momentsMuted: true },
  })
  await settled(await agent.postUserMoment('早', [], [], null, { visibility: 'friends' }))
  expect(model.asked[0]?.system).toMatch(/^修旧书。\n\n你的名字是「林」/)
})

test('a persona that nobody reads holds up the comments only so long', async () => {
  const { rt, agent, model, phone } = await startOnServer(await startSocialServer(), 'mine')
  rt.publicPersonas.read = () => new Promise(() => {})
  await agent.postUserMoment('早', [], [], null, { visibility: 'friends' })
  await eventually(async () => {
    await phone.advance(90_000)
    expect(model.asked.length).toBeGreaterThan(0)
  })
})

test('a model that does not answer the question is not asked again with every save', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { rt, phone } = await startOnServer(await startSocialServer(), 'mine', { lin: { prompt: '爱喝茶。' } })
  const ask = vi.spyOn(rt.models, 'askAsCharacter').mockResolvedValue({ text: '都只讲角色自己' } as never)
  const timesAskedAfter = async (hours: number) => {
    await phone.advance(hours * 3_600_000)
    await rt.publicPersonas.read('lin')
    return ask.mock.calls.filter(([, , , key]) => key === 'public-persona-lin').length
  }
  expect([await timesAskedAfter(0), await timesAskedAfter(23), await timesAskedAfter(1)]).toEqual([1, 1, 2])
})

test('a deleted role says good-bye to the server that has it, and leaves nothing behind on the phone', async () => {
  const server = await startSocialServer()
  const { rt, phone, person } = await startOnServer(server, 'mine', { lin: { prompt: '爱喝茶。' }, others: { he: {} } })
  await rt.socialApi.syncCharacter('lin')
  await rt.publicPersonas.read('lin')
  const { isRoleOnServer } = createMorvikAgent(rt)
  expect([await isRoleOnServer!('lin'), await isRoleOnServer!('su')]).toEqual([true, false])

  await rt.roles.deleteProfile('su')
  await rt.roles.deleteProfile('lin')
  await eventually(() =>
    expect(person.characters.get('lin')).toMatchObject({ name: '林', persona: 'TA 已经离开，不再说话。' }),
  )
  expect([...person.characters.keys()]).toEqual(['lin'])
  await eventually(async () => expect(await phone.preferences.get('vemo-public-personas')).not.toContain('lin'))
})
