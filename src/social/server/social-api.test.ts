import { expect, onTestFinished, test, vi } from 'vitest'
import { startSocialPhone, startSocialServer } from '#dev/phone/apps/test-social'
import { startWithTools } from '#dev/phone/apps/test-tools'
import { eventually } from '#dev/phone/eventually'
import { MINOR_RULE } from '#src/relations/minors/minor-rules'
import { SETTINGS_STORE_KEY } from '#src/runtime/records/records'
import { socialPath } from './social-wire'

const start = async (character = {}) => {
  const server = await startSocialServer()
  const phone = await startSocialPhone(server, 'anna', character)
  return { ...phone, server, api: phone.rt.socialApi }
}

test.each([
  ['android', 'http://companion.test', 'token'],
  ['android', 'https://me@companion.test', 'token'],
  ['android', 'https://companion.test?', 'token'],
  ['android', 'https://companion.test/#a', 'token'],
  ['android', 'https://companion.test', ' '],
  ['ios', 'https://companion.test', 'token'],
  ['web', 'https://companion.test', 'token'],
] as const)('nothing is sent on %s to %s with the token "%s"', async (platform, baseUrl, token) => {
  const { rt } = await startWithTools({
    platform,
    stored: { [SETTINGS_STORE_KEY]: { serverPush: { baseUrl, token } } },
  })
  expect(rt.socialApi.configured()).toBe(false)
  await expect(rt.socialApi.me()).rejects.toThrow('请先设置服务地址和用户令牌')
})

test.each([
  [{ how: 'drop the answer' }, '服务器暂未连接，请稍后重试', 'same'],
  [{ how: 'garbage' }, '服务器返回无效结果', 'same'],
  [{ how: 'refuse', status: 429 }, '服务器暂未连接，请稍后重试', 'same'],
  [{ how: 'refuse', status: 503 }, '服务器暂未连接，请稍后重试', 'same'],
  [{ how: 'refuse', status: 422 }, '请检查内容和可见范围', 'new'],
] as const)('a change that failed with %o is tried again and done once', async (fault, message, id) => {
  const { api, server, phone } = await start()
  const ids: string[] = []
  phone.answers.http = (url, init) => {
    ids.push(JSON.parse(String(init?.body)).requestId)
    return server.http(url, init)
  }
  const create = () => api.request('/v1/social/groups', 'POST', { name: '周六' })
  server.fail(fault)
  await expect(create()).rejects.toThrow(message)
  await create()
  expect([ids[0] === ids[1] ? 'same' : 'new', server.social.world.groups.size]).toEqual([id, 1])
  await create()
  expect(server.social.world.groups.size).toBe(2)
})

test('twelve seconds end a request that the phone cannot stop', async () => {
  const { api, phone } = await start()
  phone.answers.http = () => new Promise(() => {})
  const failed = expect(api.request('/v1/social/groups', 'POST', { name: '周六' })).rejects.toThrow('暂未连接')
  await phone.advance(12_000)
  await failed
})

test('the account is forgotten with its token, and an answer for the old one counts for nothing', async () => {
  const { api, server, phone, connect, person } = await start()
  expect(api.scope()).toBe('')
  await api.me()
  expect(api.scope()).toBe(`https://companion.test|${person.userId}`)

  phone.answers.http = async (url, init) => {
    await connect({ token: server.account('ben').token })
    return server.http(url, init)
  }
  await expect(api.request('/v1/social/friends')).rejects.toThrow('账号已切换，请重试')
  phone.answers.http = server.http
  expect((await api.me()).userId).toBe(server.account('ben').id)

  server.fail({ how: 'refuse', status: 401 })
  await expect(api.request('/v1/social/friends')).rejects.toMatchObject({ status: 401 })
  expect(api.scope()).toBe(`https://companion.test|${server.account('ben').id}`)
  await connect({ token: 'anna' })
  expect(api.scope()).toBe('')
})

test.each(['..', '../../me', 'a?b#c'])('the id "%s" leads to no other endpoint', async (id) => {
  const { api } = await start()
  await expect(api.request(socialPath`/v1/social/groups/${id}/friends`)).rejects.toMatchObject({ status: 404 })
})

test('a role goes to the server with a small picture, and a minor with the rule for minors', async () => {
  const avatar = `data:image/png;base64,${'A'.repeat(5000)}`
  const { rt, api, phone, person } = await start({ avatar, prompt: `十五岁的初中生。${'爱'.repeat(9000)}` })
  await expect(api.syncCharacter('r1')).rejects.toThrow('角色头像过大，请重新选择头像')
  await expect(api.syncCharacter('nobody')).rejects.toThrow('未找到本地角色')

  phone.scaleImage = async (_image, { maxSide }) => `data:image/jpeg;base64,${maxSide}`
  await rt.publicPersonas.read('r1')
  await api.syncCharacter('r1')
  const sent = person.characters.get('r1')!
  expect([sent.avatar, sent.persona.length, sent.persona.endsWith(MINOR_RULE)]).toEqual([
    'data:image/jpeg;base64,40',
    8000,
    true,
  ])
})

test('a role of whose persona nothing is public is still somebody on the server', async () => {
  const { api, person } = await start({ name: '沈砚', prompt: '和你住在一起' })
  await api.syncCharacter('r1')
  expect(person.characters.get('r1')!.persona).toBe('沈砚')
})

test('a persona that went there otherwise is sent again without what is private, once', async () => {
  const { rt, phone, server, person } = await start({ prompt: '修旧书。住在梧桐小区。' })
  await phone.preferences.set('vemo-adult-personas', `${server.address}|r1|old\n${server.address}|gone|old`)
  for (let saves = 0; saves < 2; saves++) {
    await rt.sentPersonas.heedRecords()
    await eventually(() => expect(person.characters.get('r1')?.persona).toBe('修旧书。'))
    await eventually(async () => expect(await phone.preferences.get('vemo-adult-personas')).not.toContain('r1|sent'))
  }
  expect(server.requests.map(({ route }) => route)).toEqual(['PUT /v1/characters/r1'])
})

test('a role goes by its new name and picture on the server as soon as it has them', async () => {
  const { rt, phone, api, person } = await start()
  await api.syncCharacter('r1')
  for (const changed of [{ name: '沈老板' }, { avatar: 'data:image/png;base64,AA' }]) {
    rt.roles.patchCharacter('r1', changed)
    await phone.finish(rt.records.persistSettings())
    await eventually(() => expect(person.characters.get('r1')).toMatchObject(changed))
  }
})

test('a persona on the server gets the rule for minors as soon as the user turns out to be one', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  onTestFinished(() => void vi.restoreAllMocks())
  const { rt, phone, api } = await start()
  const ruled: boolean[] = []
  let status = 200
  phone.answers.http = async (_url, init) => {
    ruled.push(JSON.parse(String(init?.body)).persona.includes(MINOR_RULE))
    return Response.json({ ok: true }, { status })
  }
  const describeUser = async (background: string) => {
    await phone.finish(rt.saveSettings({ userProfile: { ...rt.records.settings().userProfile, background } }))
    await phone.advance(1000)
  }
  await api.syncCharacter('r1')
  await describeUser('在上班')
  expect(ruled).toEqual([false])

  status = 503
  await describeUser('我今年15岁')
  status = 200
  await describeUser('我今年15岁，爱画画')
  await describeUser('我今年15岁，爱唱歌')
  expect(ruled).toEqual([false, true, true])
})
