import { expect } from 'vitest'
import { startModelService } from '#dev/services/model/service'
import { journey } from '../journey'
import { endPage } from '../steps'

/** 800 by 600, red outside of the middle square. */
const PICTURE =
  '<svg xmlns="http://www.w3.org/2000/svg" width="800" height="600"><path fill="red" d="M0 0h800v600H0z"/><path fill="blue" d="M100 0h600v600H100z"/></svg>'

journey('a newcomer makes a role and connects its model', 'android', async ({ context, start }) => {
  await context.grantPermissions(['clipboard-read', 'clipboard-write'])
  const service = await startModelService()
  const page = await start()
  await page.evaluate(() => localStorage.removeItem('vemo_onboarding_seen'))
  await page.reload()
  await page.getByText('开始创造').click()
  const form = page.getByRole('dialog', { name: '角色与模型' })
  await form.getByRole('button', { name: '取消' }).click()
  await page.getByText('开始第一段对话').click()
  await page.getByPlaceholder('说点什么').fill('你好')
  await page.getByRole('button', { name: '发送' }).click()
  await page.locator('#missing-reply').getByText('连接模型').click()

  await page.setInputFiles('#cfg-avatar-input', {
    name: 'face.svg',
    mimeType: 'image/svg+xml',
    buffer: Buffer.from(PICTURE),
  })
  await form.getByText('头像已准备好').waitFor()
  await form.getByLabel('TA 的名字').fill('沈砚')
  // Phones paste after a tap, and after a long press, which is none.
  await page.evaluate(() => navigator.clipboard.writeText('修旧书的人，话不多。'))
  await form.getByLabel('人设与相处方式').focus()
  await page.keyboard.press('Control+V')

  await form.getByLabel('类型').selectOption('其他（OpenAI 兼容接口）')
  await form.getByLabel('API Key').fill('sk-1')
  await form.getByLabel('Base URL').tap()
  await page.keyboard.insertText(service.baseUrl.replace('/v1', ''))
  await form.getByText('测试连接').click()
  await form.getByText('服务地址可能不对').waitFor()
  await form.getByLabel('Base URL').fill(`${service.baseUrl}/chat/completions`)
  await form.getByText('正在单独编辑「这个未命名角色」').waitFor()
  // The list does not depend on a model name typed while it is on its way.
  await page.evaluate(() => {
    document.getElementById('cfg-fetch-models')!.click()
    document.querySelector<HTMLInputElement>('#cfg-model')!.value = 'prac'
  })
  await form.getByLabel('模型列表').selectOption('practice')
  await form.getByText('测试连接').click()
  await form.getByText('✓ 连接成功').waitFor()
  await service.close()

  await form.getByText('保存当前角色').dblclick()
  await form.waitFor({ state: 'hidden' })
  await page.locator('#missing-reply-text').getByText('TA 还没有回复', { exact: true }).waitFor()
  expect(await page.title()).toBe('沈砚 · vemo')
  const saved = await page.evaluate(async () => {
    const { character, provider, onboardingSeen } = window.MorvikAgent.getSettings()
    const image = new Image()
    image.src = character.avatar
    await image.decode()
    const canvas = document.createElement('canvas')
    const context = canvas.getContext('2d')!
    context.drawImage(image, 0, 0)
    const [red = 0, , blue = 0] = context.getImageData(2, 2, 1, 1).data
    return {
      persona: character.prompt,
      provider,
      onboardingSeen,
      size: [image.width, image.height],
      blueCorner: blue > 200 && red < 50,
    }
  })
  expect(saved).toMatchObject({
    persona: '修旧书的人，话不多。',
    provider: { type: 'openai-compatible', baseUrl: service.baseUrl, apiKey: 'sk-1', model: 'practice' },
    onboardingSeen: true,
    size: [512, 512],
    blueCorner: true,
  })
})

journey('what was typed for one role never lands in another', 'web', async ({ start }) => {
  const page = await start()
  const names = () => page.evaluate(() => window.MorvikAgent.getProfiles().map(({ character }) => character.name))
  await page.evaluate(async () => {
    await window.MorvikAgent.saveSettings({ character: { name: '沈砚' } })
    document.getElementById('home-agent-config')!.click()
  })
  const form = page.getByRole('dialog', { name: '角色与模型' })
  await form.getByLabel('TA 的名字').fill('沈大夫')
  await page.evaluate(() => window.MorvikAgent.createProfile({ character: { name: '小满' } }))

  await form.getByText('保存当前角色').click()
  await page.getByText('当前角色已经换成「小满」').waitFor()
  await page.getByText('继续编辑').click()
  expect(await names()).toEqual(['沈砚', '小满'])

  await form.getByRole('button', { name: '取消' }).click()
  // The dialog before may still be on its way out.
  await page.getByRole('alertdialog', { name: '不保存就离开？' }).getByText('继续编辑').click()

  await form.getByText('保存当前角色').click()
  await page.getByText('切回并保存').click()
  await expect.poll(names).toEqual(['沈大夫', '小满'])

  // A second role need not look for a key again.
  await page.evaluate(async () => {
    await window.MorvikAgent.saveSettings({ provider: { apiKey: 'sk-1', model: 'practice' } })
    await window.MorvikAgent.createProfile()
    document.getElementById('home-agent-config')!.click()
  })
  const borrow = form.getByText('沿用「沈大夫」的模型服务')
  const key = form.getByLabel('API Key')
  await borrow.click()
  expect(await key.inputValue()).toBe('sk-1')
  await form.getByLabel('模型名称').fill('own-model')
  await form.getByText('保存当前角色').click()
  await form.waitFor({ state: 'hidden' })

  // Nor when the first one's key has been renewed. The pasted one takes the place of the old.
  const open = (name: string) =>
    page.evaluate(async (called) => {
      const role = window.MorvikAgent.getProfiles().find(({ character }) => character.name === called)!
      await window.MorvikAgent.switchProfile(role.id)
      document.getElementById('home-agent-config')!.click()
    }, name)
  await open('沈大夫')
  expect(await borrow.isVisible()).toBe(false)
  await key.tap()
  await page.keyboard.insertText('sk-2')
  await form.getByText('保存当前角色').click()
  await form.waitFor({ state: 'hidden' })
  await open('')
  await borrow.click()
  expect(await key.inputValue()).toBe('sk-2')
  expect(await form.getByLabel('模型名称').inputValue()).toBe('own-model')
  await form.getByText('保存当前角色').click()
  await form.waitFor({ state: 'hidden' })

  // Nor when a service that it got later refuses.
  await page.evaluate(async () => {
    const provider = { type: 'openai-compatible', baseUrl: 'https://refusing.example/v1', apiKey: 'sk-3' }
    await window.MorvikAgent.saveSettings({ provider })
  })
  await open('')
  await borrow.click()
  expect(await key.inputValue()).toBe('sk-2')
})

journey('a persona outlives its page, and no key lies open for it', 'ios', async ({ start }) => {
  const open = async () => {
    const page = await start()
    await page.evaluate(() => document.getElementById('home-agent-config')!.click())
    return { page, form: page.getByRole('dialog', { name: '角色与模型' }) }
  }
  const before = await start()
  await before.evaluate(() => {
    const provider = { type: 'openai-compatible', baseUrl: 'https://ai.example/v1', apiKey: 'sk-old', model: 'm' }
    return window.MorvikAgent.saveSettings({ provider })
  })
  await before.close()
  const first = await open()
  await first.form.getByLabel('人设与相处方式').fill('修旧书的人，话不多。')
  await first.form.getByLabel('类型').selectOption('DeepSeek')
  await first.form.getByLabel('API Key').fill('sk-secret')
  expect(await first.page.evaluate(() => JSON.stringify(localStorage))).not.toContain('sk-secret')
  await endPage(first.page)

  const { page, form } = await open()
  await page.getByText('上次没保存的内容还在').waitFor()
  expect(await form.getByLabel('人设与相处方式').inputValue()).toBe('修旧书的人，话不多。')
  expect(await form.getByLabel('模型名称').inputValue()).toContain('deepseek')
  // The key of one service is not for another.
  expect(await form.getByLabel('API Key').inputValue()).toBe('')

  const stored = () => page.evaluate(() => ({ ...localStorage }))
  const typed = await stored()
  await form.getByLabel('人设与相处方式').fill('修旧书的人，话不多，记得住细节。')
  await form.getByText('保存当前角色').click()
  await page.getByRole('alertdialog', { name: '换了服务，还没有填它的 Key。' }).getByText('确定').click()
  await form.waitFor({ state: 'hidden' })
  expect(JSON.stringify(await stored())).not.toContain('修旧书的人')
  // The app ends before the phone has written that down: what it still has is older than what was saved.
  await page.evaluate((texts) => Object.assign(localStorage, texts), typed)
  await endPage(page)
  const last = await open()
  expect(await last.form.getByLabel('人设与相处方式').inputValue()).toBe('修旧书的人，话不多，记得住细节。')
  expect(JSON.stringify(await last.page.evaluate(() => ({ ...localStorage })))).not.toContain('修旧书的人')
})

journey('a stored key goes to no other service', 'web', async ({ start }) => {
  const page = await start()
  const relay = { type: 'openai-compatible', baseUrl: 'https://relay.example/v1', apiKey: 'sk-relay', model: 'm' }
  await page.evaluate(async (provider) => {
    await window.MorvikAgent.saveSettings({ provider })
    document.getElementById('home-agent-config')!.click()
  }, relay)
  const form = page.getByRole('dialog', { name: '角色与模型' })
  const [type, address, key] = ['类型', 'Base URL', 'API Key'].map((label) => form.getByLabel(label))
  await type!.selectOption('智谱（GLM）')
  expect(await key!.inputValue()).toBe('')
  await form.getByText('获取模型列表').click()
  await form.getByText('先填 API Key').waitFor()
  await type!.selectOption('其他（OpenAI 兼容接口）')
  await form.getByText('保存当前角色').click()
  await page.getByText('换了服务，还没有填它的 Key。原来的地址和 Key 会被换掉，继续吗？').waitFor()
  await page.getByRole('button', { name: '取消' }).last().click()

  await address!.fill('relay.example/v1')
  await form.getByLabel('模型名称').fill('m')
  expect(await key!.inputValue()).toBe('sk-relay')
  await address!.fill('https://relay-2.example/v1')
  await key!.focus()
  expect(await key!.inputValue(), 'the user mends the address by hand').toBe('sk-relay')
  await key!.fill('sk-new')
  await type!.selectOption('Gemini')
  expect(await key!.inputValue()).toBe('sk-new')
  await form.getByText('保存当前角色').click()
  await form.waitFor({ state: 'hidden' })
  expect(await page.evaluate(() => window.MorvikAgent.getSettings().provider)).toMatchObject({
    type: 'gemini',
    apiKey: 'sk-new',
  })
})

journey('a failed save keeps what was typed, and offers the way home', 'android', async ({ start }) => {
  const page = await start()
  await page.evaluate(() => {
    window.MorvikAgent.saveSettings = () => Promise.reject(new TypeError('disk full'))
    document.getElementById('home-new-chat')!.click()
  })
  await page.locator('#empty').getByText('连接模型').click()
  const form = page.getByRole('dialog', { name: '角色与模型' })
  await form.getByLabel('TA 的名字').fill('沈砚')
  await form.getByText('保存当前角色').click()
  await page.getByRole('alert').getByText('诊断：角色页面 / TypeError / Chrome').waitFor()
  await page.getByText('返回编辑').click()
  expect(await form.getByLabel('TA 的名字').inputValue()).toBe('沈砚')
  await form.getByText('保存当前角色').click()
  await page.getByText('返回首页').click()
  await form.waitFor({ state: 'hidden' })
  await page.getByText('还没有对话').waitFor()
})

journey('a server gets no token over an open line', 'web', async ({ start }) => {
  const page = await start()
  await page.evaluate(() => document.getElementById('home-agent-config')!.click())
  const form = page.getByRole('dialog', { name: '角色与模型' })
  const save = () => form.getByText('保存当前角色').click()
  const settings = () => page.evaluate(() => window.MorvikAgent.getSettings())
  await form.getByLabel('TA 的名字').fill('沈砚')
  for (const section of await form.locator('summary').all()) await section.click()
  for (const label of ['启用连续主体运行', '启用服务端推送']) await form.getByLabel(label).check()
  await form.getByLabel('运行时地址').fill('https://runtime.example/')
  await form.getByLabel('服务地址', { exact: true }).fill('http://server.example')
  await form.getByLabel('用户令牌').fill(' user ')
  await save()
  await form.getByText('启用前请填写 HTTPS 运行时地址和设备令牌。').waitFor()
  await form.getByLabel('设备令牌').fill('device')
  await save()
  await form.getByText('启用前请填写 HTTPS 服务地址和用户令牌。').waitFor()
  expect((await settings()).character.name).toBe('')

  await form.getByLabel('服务地址', { exact: true }).fill('https://server.example')
  await save()
  await form.waitFor({ state: 'hidden' })
  expect(await settings()).toMatchObject({
    continuousRuntime: { enabled: true, url: 'https://runtime.example', runtimeId: 'default', token: 'device' },
    serverPush: { enabled: true, baseUrl: 'https://server.example', token: 'user' },
  })
})
