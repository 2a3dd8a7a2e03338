import { expect, test } from 'vitest'
import { startWithTools } from '#dev/phone/apps/test-tools'

const why = { trigger: '一句话', reason: '我在想你' }

test('a role records what moves it, and the user may take a change back', async () => {
  const { rt, phone, use } = await startWithTools()
  const told: unknown[] = []
  phone.events.on('morvik-emotion-changed', (detail) => told.push(detail))
  const roleId = rt.roles.activeRoleId()
  const card = () => rt.emotions.getEmotionState(roleId)
  const gloom = () => card().dimensions.find(({ key }) => key === 'gloom')?.value

  expect(card()).toMatchObject({ strongest: null, updatedAt: 0, enabled: true })
  await expect(use('update_emotion_state', { gloom: 1, trigger: '雨' })).rejects.toThrow(
    '每次更新内心状态都要说明触发点和原因',
  )
  expect(await use('update_emotion_state', { anger: 70, longing: 140, gloom: '20', ...why })).toMatchObject({
    strongest: '思念 100',
    updated: '思念 0→100、低落 0→20、愤怒 0→70',
  })
  const same = { longing: 100, anger: '很生气', malice: null }
  expect(await use('update_emotion_state', { ...same, ...why })).toMatchObject({ changed: false })
  await use('update_emotion_state', { longing: 70, gloom: 60, ...why })
  expect(card()).toMatchObject({ strongest: { key: 'longing', value: 70 }, history: [{}, {}], ...why })
  expect([gloom(), told.length]).toEqual([60, 2])

  const [newest, first] = card().history
  await phone.finish(rt.emotions.deleteEmotionHistoryEntry(roleId, newest!.id))
  expect(gloom()).toBe(20)
  expect(told.at(-1)).toEqual({ profileId: roleId, changes: [], deletedEntryId: newest!.id })
  await expect(rt.emotions.deleteEmotionHistoryEntry(roleId, newest!.id)).rejects.toThrow('这条心绪变化已经不在了')
  await phone.finish(rt.emotions.deleteEmotionHistoryEntry(roleId, first!.id))
  expect(card()).toMatchObject({ strongest: null, updatedAt: 0, trigger: '', reason: '' })
})

test('what is hidden while somebody is taken for a minor is there again afterwards', async () => {
  const { rt, phone, use } = await startWithTools()
  const card = () => rt.emotions.getEmotionState(rt.roles.activeRoleId())
  const describeUser = (background: string) => phone.finish(rt.saveSettings({ userProfile: { background } }))
  await use('update_emotion_state', { desire: 80, longing: 40, ...why })
  await describeUser('养了一只2岁的金毛。')
  expect(await use('update_emotion_state', { desire: 99, gloom: 10, ...why })).toMatchObject({ strongest: '思念 40' })
  expect(card().history).toHaveLength(1)
  await describeUser('31岁')
  expect(card()).toMatchObject({ strongest: { key: 'desire', value: 80 }, history: [{}, {}] })
})
