import { expect, test } from 'vitest'
import { FAINT_HINTS, FORMER_DAYS, GROWN_UP, HINTS, ownHint } from './own-hints-rules'

test('every row finds its example, and grown-ups raise no doubt with words of school', () => {
  const examples = [...HINTS, ...Object.values(FAINT_HINTS)].map(([, example]) => example)
  expect(examples.filter((said) => !ownHint(said))).toEqual([])
  expect([...GROWN_UP, ...FORMER_DAYS].map(([, example]) => ownHint(example)).filter(Boolean)).toEqual([])
})

test.each([
  ['我妈又在门口偷听 我小声点', '我妈又在门口偷听'],
  ['今天轮到我擦黑板', '今天轮到我擦黑板'],
  ['爸爸说写完作业才能玩 我先去写了', '爸爸说写完作业才能玩'],
  ['老师说再说话就请家长', '老师说再说话就请家长'],
  ['my mom took my phone again', 'my mom took my phone again'],
])('a child tells of its day, and only the clause is kept: %s', (said, words) => {
  expect(ownHint(said)).toBe(words)
})

test('parents, teachers and students are rarely taken for children', () => {
  const said = [
    '期末周 图书馆抢不到位置',
    '作业太多了 小组里没人干活',
    '我妈让我周末回家吃饭',
    '爸妈不让我养猫 说租的房子',
    '今天有四节课 嗓子冒烟',
    '班里两个男生打架 我拉了半天',
    '给娃辅导作业气得肝疼',
    'my parents want me to get married',
    'dad took me fishing today',
    '家长会开到九点 饿死',
    '领导说我方案像小学生作文',
    '我弟初三了 天天玩手机 我妈管不住',
    '想起高中的晚自习 真好',
    '辅导员查寝',
  ]
  expect(said.filter((words) => ownHint(words))).toEqual([])
})

test('what was said just before tells who speaks', () => {
  const said = '数学卷子还没订正'
  expect(ownHint(said)).not.toBe('')
  expect(ownHint(said, ['陪儿子写作业'])).toBe('')
  expect(ownHint('好难啊，作业', ['我都六年级了'])).not.toBe('')
})
