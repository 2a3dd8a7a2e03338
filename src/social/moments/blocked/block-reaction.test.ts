import { expect, it } from 'vitest'
import { startWithMoments } from '#dev/phone/apps/test-moments'
import { eventually } from '#dev/phone/eventually'
import { runBlockReaction } from './block-reaction'
import { chooseBlockActions } from './block-reaction-rules'

const moment = (content: string) => ({ channel: 'moment', content })
const inGroup = (content: string, more: object) => ({ type: '群聊', text: content, ...more })

it.each([
  ['prose', '```json\n别走\n```', true, ['别走']],
  ['prose of a muted role', '别走', false, []],
  ['nothing', '(空回复)', true, []],
  ['silence', 'PASS', true, []],
  ['silence and words', [moment('pass。'), moment('别走')], true, ['别走']],
  ['broken JSON', '{"actions": [', true, []],
  ['seven', [...'1234567'].map(moment), true, [...'123456']],
  [
    'repetitions',
    [{ channel: 'sms', content: '别走' }, moment('别走！'), moment('别 走'), moment('…')],
    true,
    ['别走！'],
  ],
  ['a muted role', { actions: [moment('一'), inGroup('二', { groupId: 'old' })] }, false, ['old 二']],
  ['titles', [inGroup('一', { groupTitle: ' home ' }), inGroup('二', { groupId: '?' })], true, ['old 一', 'new 二']],
])('chooses what to do of %s', (_name, reply, mayPost, chosen) => {
  const groups = [
    { id: 'new', title: '饭搭子' },
    { id: 'old', title: 'Home' },
  ]
  const actions = chooseBlockActions(typeof reply === 'string' ? reply : JSON.stringify(reply), groups, mayPost)
  expect(actions.map((action) => ('groupId' in action ? `${action.groupId} ` : '') + action.content)).toEqual(chosen)
})

it('a blocked role looks for the user in the moments and in a group, once for each block', async () => {
  const { agent, rt, phone, willSay, askedRoles } = await startWithMoments({ others: { qiu: {} } })
  const group = await rt.groupChats.createGroupChat({ memberIds: ['su', 'qiu'] })
  const reactions: unknown[] = []
  phone.events.on('morvik-user-blocked-reaction', (detail) => reactions.push(detail))
  willSay(JSON.stringify({ actions: [moment('别走'), inGroup('帮我劝劝', { groupId: group.id })] }), '活该')

  expect(await agent.setUserBlocked('lin', true)).toEqual({ ok: true, blocked: true, reactionScheduled: true })
  expect((await agent.setUserBlocked('lin', true)).reactionScheduled).toBe(false)
  expect(rt.records.getSettings().character.userBlocked).toBe(true)
  await phone.advance(0)
  const lines = () => rt.groupChats.getGroupMessages(group.id).map(({ content }) => content)
  await eventually(() => expect(lines()).toEqual(['帮我劝劝', '活该']))

  expect(reactions).toMatchObject([
    { profileId: 'lin', actions: [{ channel: 'moment' }, { channel: 'group', groupId: group.id }] },
  ])
  expect(agent.listMoments()).toMatchObject([{ authorId: 'lin', content: '别走', comments: [] }])
  expect(rt.groupChats.findGroupChat(group.id)?.memberIds).toContain('lin')
  expect(askedRoles()[0]).toBe('lin')
  await expect(agent.setUserBlocked('nobody', true)).rejects.toThrow('角色不存在')
})

it('a role reads in its chat that it was blocked, and let out again', async () => {
  const { agent, chat, storedLines } = await startWithMoments()
  await agent.setUserBlocked('lin', true)
  await agent.setUserBlocked('lin', false)
  await chat('lin')
  for (const blocked of [true, true, false]) await agent.setUserBlocked('lin', blocked)
  expect(await storedLines('lin')).toEqual(['在吗', 'PASS', '你拉黑了 TA', '你取消了拉黑'])
})

it.each([
  ['is not blocked any more', { lin: {} }],
  ['is muted, and there is no group', { lin: { userBlocked: true, momentsMuted: true } }],
  ['is dormant on Android', { lin: { userBlocked: true, dormant: true }, platform: 'android' as const }],
])('a role that %s is not asked', async (_name, options) => {
  const { rt, model } = await startWithMoments(options)
  expect([await runBlockReaction(rt, 'lin'), model.asked]).toEqual([{ ok: false, actions: [] }, []])
})
