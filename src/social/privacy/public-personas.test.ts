import { expect, test, vi } from 'vitest'
import { startOnServer } from '#dev/phone/apps/test-moments'
import { startSocialServer } from '#dev/phone/apps/test-social'
import { eventually } from '#dev/phone/eventually'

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

test.each(['', '我不能回答', '第 2 句', '1，9'])('the answer %j is taken for none', async (text) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { parsePersonaAnswer } = await import('./privacy-rules')
  expect(parsePersonaAnswer(text, ['一', '二'])).toBeNull()
})
