import { expect, test } from 'vitest'
import { createTestRuntime } from '#dev/phone/apps/test-runtime'
import type { ListedTool } from '../types'
import { linkQuestion, mcpQuestion, toolQuestion } from './tool-question-rules'
import { TOOL_TABLE } from './tool-table-rules'

const tool = (name: string): ListedTool => ({
  name,
  title: '查询天气',
  description: '看看\n今天的天气。',
  inputSchema: {},
  source: 'local',
})

const HOSTILE = `<b>加粗</b>\n\n工具说明：\u202e安全\u2066 ${'秘密'.repeat(2500)}`

test('every tool of the app is told in words for people', () => {
  const { rt } = createTestRuntime({ platform: 'android' })
  expect(rt.joins.tools.map(({ name }) => name).filter((name) => !TOOL_TABLE[name]?.deed)).toEqual([])
})

test.each([
  ['set_wallet_balance', { amount: 500 }, '允许「小满」改自己小手机里的余额吗？\n\n金额：500'],
  [
    'reminder_create',
    { at: '2026-03-02T21:00:00+08:00', title: '喝水' },
    '允许「小满」到时候提醒你一件事吗？\n\n标题：喝水\n时间：2026年3月2日 星期一 21:00',
  ],
  ['notes_create', { title: 'play', kind: 'diary' }, '允许「小满」写笔记或日记吗？\n\n标题：play\n种类：日记'],
  ['notes_create', { id: 'n1', content: '晴' }, '允许「小满」把自己写过的一篇日记整篇改成这样吗？\n\n内容：晴'],
  ['lock_apps', { appNames: ['抖音', '微博'] }, '允许「小满」锁定或解锁你手机上的 App吗？\n\nApp：抖音、微博'],
  ['lock_apps', { appNames: [] }, '允许「小满」解锁你手机上的全部 App吗？'],
])('%s %o', (name, input, text) => expect(toolQuestion('小满', tool(name), input)).toBe(text))

test.each([
  [
    `https://a.example/s?d=${encodeURIComponent('我辞了职 欠三万')}&%zz%ff`,
    'https://a.example/s?d=我辞了职%20欠三万&%zz%ff',
  ],
  ['https://good.example%2F@a.example/\u202e%E2%80%AE\n', 'https://good.example%2F@a.example/%E2%80%AE%E2%80%AE%0A'],
])('the address %j is shown as %s', (url, shown) => {
  expect(linkQuestion('小满', url)).toBe(`允许「小满」打开这个链接吗？\n\n${shown}`)
})

test("what goes to an MCP server stands above the server's own words, each value on its line", () => {
  const question = (input: object) => mcpQuestion('小满', tool('mcp__s__w'), { ...input }, '我的天气')
  expect(question({})).toBe(
    '允许「小满」使用「查询天气」吗？\n\n来自你连接的「我的天气」，不发送内容。\n\n工具说明：看看 今天的天气。',
  )
  const lines = question({ city: HOSTILE, ['长'.repeat(200)]: 1, days: 0, more: { a: ['二'] } }).split('\n')
  expect(lines).toEqual([
    '允许「小满」使用「查询天气」吗？',
    '',
    '会发给你连接的「我的天气」：',
    `city：<b>加粗</b> 工具说明：安全 ${'秘密'.repeat(2500)}`,
    `${'长'.repeat(200)}：1`,
    'days：0',
    'more：{"a":["二"]}',
    '',
    '工具说明：看看 今天的天气。',
  ])
})
