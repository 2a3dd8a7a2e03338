import { expect } from 'vitest'
import { startMcpServer } from '#dev/services/mcp/server'
import { journey } from '../journey'

journey('the user decides what roles may do, and connects an MCP server', 'android', async ({ start }) => {
  const server = await startMcpServer()
  const page = await start()
  const settings = () => page.evaluate(() => window.MorvikAgent.getSettings())
  const { tools } = await settings()
  await page.evaluate(() => document.getElementById('home-tools')!.click())

  const screen = page.getByRole('dialog', { name: '工具权限' })
  const clock = screen.getByLabel('查询本地时间')
  await clock.selectOption('禁止')
  await screen.getByLabel('工具调用轮次上限').selectOption('10 轮')
  await screen.getByRole('tab', { name: 'MCP' }).click()
  await screen.getByText('添加 MCP').click()
  await screen.getByText('请先填写 MCP 地址。').waitFor()
  await screen.getByLabel('名称', { exact: true }).fill('<img src=x>')
  await screen.getByLabel('Streamable HTTP 地址').fill(server.url)
  await screen.getByText('添加 MCP').click()
  await screen.getByText('已添加').waitFor()
  expect((await settings()).tools).toEqual({ ...tools, get_local_time: 'deny' })

  await screen.getByText('测试并读取工具').click()
  await screen.getByText('✓ 连接成功，发现 1 个工具：\n加法').waitFor()
  await server.close()
  await screen.getByText('测试并读取工具').click()
  await screen.getByText('连接失败：连不上 MCP <img src=x>').waitFor()
  await screen.getByLabel('启用').click()

  await screen.getByRole('tab', { name: '工具' }).click()
  await clock.selectOption('每次询问')
  await screen.getByText('完成').click()
  await screen.waitFor({ state: 'hidden' })
  expect(await settings()).toMatchObject({
    tools: { get_local_time: 'ask' },
    agentToolRounds: 10,
    mcpServers: [{ name: '<img src=x>', url: server.url, enabled: false }],
  })

  // A limit that the list does not offer stays as it is.
  await page.evaluate(async () => {
    await window.MorvikAgent.saveSettings({ agentToolRounds: 12 })
    document.getElementById('home-tools')!.click()
  })
  await screen.getByText('完成').click()
  await screen.waitFor({ state: 'hidden' })
  expect((await settings()).agentToolRounds).toBe(12)
})
