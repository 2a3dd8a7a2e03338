import { expect, test } from 'vitest'
import { startWithTools } from '#dev/phone/apps/test-tools'
import { SETTINGS_STORE_KEY } from '#src/runtime/records/records'

const scored = (score: number, ...reasons: string[]) => ({
  initialized: true,
  score,
  history: reasons.map((reason, at) => ({ id: String(at), score, delta: 5, reason, createdAt: at, source: 'ai' })),
})

const openRoster = async (lin: object = {}) => {
  const profiles = [
    { id: 'lin', character: { name: ' 林 ', avatar: 'lin.jpg', ...lin } },
    { id: 'su', character: { name: '苏' } },
    { id: 'he', character: { name: '何' } },
  ]
  const started = await startWithTools({ stored: { [SETTINGS_STORE_KEY]: { profiles } } })
  const told: unknown[] = []
  started.phone.events.on('morvik-affection-changed', (detail) => told.push(detail))
  return { ...started, told }
}

test('a role changes its mind about the user in steps, and for each reason once', async () => {
  const { rt, use, told } = await openRoster({ aiAffection: scored(50, '……', '他记得我怕黑') })
  const adjust = (delta: number, reason: string, major?: boolean) =>
    use('adjust_user_affection', { delta, reason, major })
  expect([
    (await adjust(3, '带了伞')).score,
    (await adjust(-8, ' 迟到\n了 ')).score,
    (await adjust(25, '求婚了', true)).score,
  ]).toEqual([55, 45, 70])
  expect(told.at(-1)).toEqual({ profileId: 'lin', kind: 'ai', score: 70 })

  const repeated = '这个加分理由最近已经记过；同一件事不能重复加好感度'
  await expect(adjust(5, '他，记得我「怕黑」！')).rejects.toThrow(repeated)
  await expect(adjust(5, '今天他记得我怕黑，很暖')).rejects.toThrow(repeated)
  await expect(adjust(0.3, '一点点', true)).rejects.toThrow('这次调整的幅度算下来是 0，没有产生变化')
  await expect(adjust(0, '没变')).rejects.toThrow('增减分必须是非零整数')
  expect((await adjust(5, '怕黑')).score).toBe(75)
  expect((await adjust(-5, '他记得我怕黑')).score).toBe(70)
  await expect(use('adjust_user_affection', { delta: 5, reason: '好' }, { roleId: 'su' })).rejects.toThrow(
    '你还没有完成第一次自由评分，先等首次评分建立基础分',
  )
  expect(rt.records.settings().character.aiAffection).toEqual(rt.roles.findRole('lin')?.character.aiAffection)
})

test('a role rates another one from the first score on', async () => {
  const { use, told, rt } = await openRoster()
  const rate = (input: object) =>
    use('adjust_character_affection', { characterName: '苏', reason: '她帮了我', ...input })
  await expect(rate({ delta: 5 })).rejects.toThrow('第一次给这个角色评分时必须提供 score')
  expect(await rate({ score: 80 })).toMatchObject({ score: 80, delta: 0, initial: true, characterName: '苏' })
  await expect(rate({ delta: 0 })).rejects.toThrow('delta 不能是 0；没有变化就不需要调用')
  await expect(rate({ score: 80 })).rejects.toThrow('新分数没有变化，不需要记录')
  await expect(rate({})).rejects.toThrow('已有评分时请提供 delta 或新的 score')
  expect(await rate({ delta: -200, reason: '她骗我' })).toMatchObject({ score: -120 })
  expect(told.at(-1)).toEqual({ profileId: 'lin', kind: 'character', targetProfileId: 'su', score: -120 })
  await expect(rate({ characterName: '林' })).rejects.toThrow(
    '没有找到叫「林」的其他角色。现在可以评分的角色有：苏、何。对方改过称呼的话，用 TA 现在的名字重试一次。',
  )
  expect(rt.affection.getAffectionOverview()[0]?.characterAffection).toMatchObject([{ name: '苏', score: -120 }])
})

test('the user rates as they like, and shows it when they agree', async () => {
  const { rt, phone, use } = await openRoster()
  const rate = (score: unknown, reason = '') =>
    phone.finish(rt.affection.setUserAffection({ profileId: 'lin', score, reason }))
  await rate('', '')
  expect(rt.roles.requireRole('lin').character.userAffection.history).toEqual([])
  await rate('abc', '还是老样子')
  for (let score = 0; score < 120; score += 1) await rate(score % 2 ? 130 : 12.6)
  const { history, score } = await rate(88, '做了早饭')
  expect([history.length, history[0]?.reason, score]).toEqual([120, '', 88])

  expect(await use('view_user_affection')).toMatchObject({
    score: 88,
    recentHistory: { length: 12, 0: { delta: -12 } },
  })
  expect((await use('view_user_affection', { scope: 'all' })).ratings).toMatchObject([
    { characterName: '林', recentHistory: { length: 5 } },
    { score: 50, recentHistory: [], note: expect.stringContaining('还没有打过分') },
    { characterName: '何' },
  ])
  expect(phone.dialogTexts).toEqual([
    '「林」申请查看：\n你对「林」的好感度与最近记录\n\n允许这一次查看吗？',
    '「林」申请查看：\n你对全部角色的好感度与最近记录\n\n允许这一次查看吗？',
  ])
  phone.answers.confirm = () => false
  await expect(use('view_user_affection', { scope: 'character', characterName: '苏' })).rejects.toThrow(
    '用户拒绝了本次查看申请',
  )
})

test('a role may ignore another one, and remembers that it does', async () => {
  const { rt, phone, use } = await openRoster({ blockedIds: ['gone'] })
  await use('block_character', { characterName: '苏' })
  expect(await use('block_character', { characterName: '苏' })).toMatchObject({ characterName: '苏', blocked: true })
  expect(rt.affection.getBlockedCharacters('lin')).toEqual([
    { id: 'gone', name: '（角色已删除）', avatar: '', deleted: true },
    { id: 'su', name: '苏', avatar: '', deleted: false },
  ])
  await use('unblock_character', { characterName: '苏' })
  expect(rt.memories.linesOf('lin').map(({ content }) => content)).toEqual([
    '我拉黑了「苏」，不想再理TA了。',
    '我拉黑了「苏」，不想再理TA了。',
    '我解除了对「苏」的拉黑。',
  ])
  await phone.finish(rt.roles.deleteProfile('he'))
  await expect(use('block_character', { characterName: '何' })).rejects.toThrow('名册里没找到「何」')
})
