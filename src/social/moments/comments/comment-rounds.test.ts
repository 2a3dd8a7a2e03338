import { describe, expect, it, vi } from 'vitest'
import { startWithMoments } from '#dev/phone/apps/test-moments'
import { eventually } from '#dev/phone/eventually'
import type { SimulatedPhone } from '#dev/phone/simulate-phone'
import { createRolePlay } from '#dev/services/model/play/role-play'
import { createRuntime } from '#src/app/create-runtime'
import { MINOR_RULE } from '#src/relations/minors/minor-rules'
import { DAY_MS } from '#src/runtime/basics/date-rules'
import { CUES } from '../../groups/group-prompt-rules'
import type { Moment } from '../../types'
import { createMomentsMembers } from '../moments-members'
import { isDuplicateComment, namesCalled, readCommentReply } from './comment-rules'

const thread = ({ comments }: Moment) =>
  comments.map(
    ({ authorName, replyToName, content }) => `${authorName}${replyToName ? `>${replyToName}` : ''}:${content}`,
  )

describe('comment rounds', () => {
  it('call the one whose whole name stands there', () => {
    const names = ['苏', '苏苏', '小满', '']
    expect(namesCalled('@苏苏 你又迟到，@ 苏 也是', names)).toEqual(['苏苏', '苏'])
    expect(namesCalled('苏 a@b.c', names)).toEqual([])
  })

  it('take no answers of others from a role', () => {
    const reply = '[赞] 好看\n小满(本人): 谢谢\n苏（回复小满）: 不客气'
    expect(readCommentReply(reply, '苏', ['小满', '苏'])).toEqual({ likes: true, asVoice: false, text: '好看' })
  })

  it('ask nobody who is muted, dormant, too new, hidden from or at odds with the author', async () => {
    const { rt, askedRoles, met } = await startWithMoments({
      lin: { blockedIds: ['blocked'] },
      su: { momentsMuted: true },
      others: {
        dormant: { dormant: true },
        late: { socialHistorySinceAt: Date.UTC(2030) },
        hidden: {},
        blocked: {},
        blocking: { blockedIds: ['lin'] },
        friend: {},
      },
    })
    const { id } = await rt.moments.postMoment({ authorId: 'lin', text: '早', hiddenFromIds: ['hidden'] })
    expect(await rt.commentRounds.queueMomentReactions(id, { limit: 9 })).toEqual({ ok: true, comments: 0 })
    expect([askedRoles(), met]).toEqual([['friend'], [['lin']]])
    expect(await rt.commentRounds.queueMomentReactions('gone')).toEqual({ ok: false })
  })

  it('let the author answer the user first, then those called, then two drawn; each answers once', async () => {
    const { rt, agent, model, askedRoles, settled } = await startWithMoments({ others: { a: {}, b: {}, c: {}, d: {} } })
    model.usual = ({ system, model: id }) => ({ text: system.includes('不要 PASS') ? `我是${id}` : 'PASS' })
    const moment = await rt.moments.postMoment({ authorId: 'lin', text: '早' })
    await agent.addMomentComment(moment.id, '@b @ a 来看')
    expect(thread(await settled(moment))).toEqual([
      '小满:@b @ a 来看',
      '林>小满:我是lin',
      'a>小满:我是a',
      'b>小满:我是b',
    ])
    const drawn = askedRoles().slice(3)
    expect([drawn.length, new Set(drawn).size]).toEqual([4, 2])
    expect(model.asked[1]!.message).toBe(
      '现在是[3月3日 周二 12:00]。\n「林」发了朋友圈：早\n评论区（从上到下）：\n小满(本人): @b @ a 来看\n林（回复小满）: 我是lin\n注意：小满 本人刚刚说了「@b @ a 来看」，优先回应 TA。\n有人刚点名 @ 了你，记得回应。\n轮到你（a）：接一条评论，或输出 PASS。',
    )
  })

  it('ask whom the user calls in a post, and call nobody from whom it is hidden', async () => {
    const { agent, model, askedRoles, settled } = await startWithMoments({ others: { a: {}, b: {}, c: {}, d: {} } })
    await settled(await agent.postUserMoment('@d @ c 周六去不去', [], ['su']))
    expect(askedRoles().slice(0, 2)).toEqual(['c', 'd'])
    expect(model.asked[0]!.system).toContain('可以是 小满 或已经在评论区里的人，不要 @ 别人')
    expect(model.asked[0]!.system).not.toContain('苏')
  })

  it('end when only likes come, at their budget, and at sixty comments', async () => {
    const { rt, agent, model, settled, met } = await startWithMoments({ others: { qiu: {} } })
    model.usual = () => ({ text: '[赞]' })
    const moment = await settled(await agent.postUserMoment('早'))
    expect([[...moment.likes].sort(), moment.comments, model.asked.length]).toEqual([['lin', 'qiu', 'su'], [], 3])
    expect(met[0]).toEqual(expect.arrayContaining(['lin', 'qiu', 'su']))

    model.usual = () => ({ text: `[赞] ${model.asked.length}` })
    expect(await rt.commentRounds.queueMomentReactions(moment.id)).toEqual({ ok: true, comments: 6 })
    expect(moment.likes).toHaveLength(3)
    moment.comments = Array.from({ length: 59 }, () => moment.comments[0]!)
    expect(await rt.commentRounds.queueMomentReactions(moment.id)).toEqual({ ok: true, comments: 60 })
  })

  it('let roles call each other, and tell a role whom it ignores', async () => {
    const { rt, model, willSay, phone, settled } = await startWithMoments({
      others: { qiu: { blockedIds: ['su'] } },
    })
    phone.random = () => 0
    willSay('好看', '@苏 你又来了', '谢谢')
    const moment = await rt.moments.postMoment({ authorId: 'lin', text: '早' })
    await rt.commentRounds.queueMomentReactions(moment.id, { rounds: 1 })
    const { comments } = await settled(moment)
    expect(comments[1]).toMatchObject({ authorId: 'qiu', replyToName: '苏', replyToId: comments[0]!.id })
    expect(model.asked[1]!.system).toContain('评论区里的「苏」你已经拉黑了：TA说的话你完全无视')
  })

  it('ask again without the picture, and go on past a model that hangs', async () => {
    const { agent, rt, model, phone, holdAnswer, willSay, settled } = await startWithMoments()
    const calls = vi.spyOn(rt.models, 'askAsCharacter').mock.calls
    vi.spyOn(console, 'warn').mockImplementation(() => {})
    phone.random = () => 0
    model.answers.push({ error: { status: 401, message: 'no' } })
    holdAnswer()
    willSay('好看')
    const moment = await agent.postUserMoment('', ['data:image/jpeg;base64,AA'])
    await eventually(() => expect(model.asked).toHaveLength(2))
    await phone.advance(90_000)
    expect(thread(await settled(moment))).toEqual(['苏:好看'])
    const ofMoment = calls.filter(([, , , key]) => key === `moment-${moment.id}`)
    const withPicture = ofMoment.slice(0, 3).map(([role, , , , options]) => `${role.id}:${Boolean(options?.image)}`)
    expect(withPicture).toEqual(['lin:true', 'lin:false', 'su:true'])
  })

  it('run one after another, and stop asking when the moment is deleted', async () => {
    const { agent, model, holdAnswer, rt } = await startWithMoments()
    const give = holdAnswer()
    const { id } = await agent.postUserMoment('早')
    await agent.addMomentComment(id, '有人吗')
    await eventually(() => expect(model.asked).toHaveLength(1))
    await agent.deleteMoment(id)
    give({ text: '[赞] 来了' })
    await rt.commentRounds.queueMomentReactions(id)
    expect([model.asked.length, rt.records.db().moments]).toEqual([1, []])
  })

  it('begin once more at the next start when the app ended before any role had answered', async () => {
    const { agent, rt, model, phone, holdAnswer } = await startWithMoments()
    const old = await rt.moments.postMoment({ authorId: 'user', text: '早' })
    old.createdAt -= 3 * DAY_MS
    const ofRole = await rt.moments.postMoment({ authorId: 'lin', text: '起风了' })
    for (let at = 0; at < 2; at += 1) holdAnswer()
    await agent.addMomentComment(ofRole.id, '多穿点')
    const ofUser = await agent.postUserMoment('升职了')
    await eventually(() => expect(model.asked).toHaveLength(2))

    model.usual = () => ({ text: '[赞]' })
    const startAgain = async (next: SimulatedPhone) => {
      const rt = createRuntime(next)
      await next.finish(rt.startUp.ready())
      model.asked.length = 0
      await next.finish(createMomentsMembers(rt).takeUpUnheardMoments())
      for (const { id } of [old, ofRole, ofUser]) {
        await next.finish(rt.commentRounds.queueMomentReactions(id, { rounds: 0 }))
      }
      return [model.asked.length, ...rt.records.db().moments.map(({ likes }) => likes.length)]
    }
    const later = phone.restart()
    expect(await startAgain(later)).toEqual([4, 0, 2, 2])
    expect(await startAgain(later.restart())).toEqual([0, 0, 2, 2])
  })

  it('leave unheard what the user said while a role still thought about the words before', async () => {
    const { agent, rt, model, holdAnswer } = await startWithMoments({ su: { momentsMuted: true } })
    const answer = holdAnswer()
    const { id } = await agent.postUserMoment('升职了')
    await eventually(() => expect(model.asked).toHaveLength(1))
    holdAnswer()
    await agent.addMomentComment(id, '有点怕')
    answer({ text: '[赞]' })
    await eventually(() => expect(model.asked).toHaveLength(2))
    expect(rt.moments.findMoment(id)).toMatchObject({ likes: ['lin'], unheard: true })
  })

  it('give a role one spoken comment, and one more for each of the user; it knows when nobody has answered', async () => {
    const { rt, agent, model, settled } = await startWithMoments({ su: { momentsMuted: true } })
    const create = async () => ({ audioDataUrl: 'data:audio/mp3;base64,AA', duration: 2 })
    rt.controllers.registerVoiceMessageController({ isReady: () => true, create })
    model.usual = () => ({ text: `[语音] ${model.asked.length}` })
    const moment = await settled(await agent.postUserMoment('早'))
    await settled(await agent.addMomentComment(moment.id, '再说一句'))
    expect(moment.comments.map(({ voice }) => voice?.duration ?? 0)).toEqual([2, 0, 0, 0, 2, 0])
    expect(model.asked.map(({ message }) => message.includes(CUES.self))).toEqual([false, true, true, false, true])
  })

  it('come to life with the practice model, and to rest', async () => {
    const { agent, model, settled } = await startWithMoments()
    model.usual = createRolePlay()
    const { id } = await settled(await agent.postMomentAs('su'))
    const { likes, comments } = await settled(await agent.addMomentComment(id, '真好'))
    expect([likes, comments.map(({ authorId }) => authorId)]).toEqual([['lin'], ['lin', 'user', 'su']])
  })

  it('hold everybody to the rule for minors where a minor writes or reads along', async () => {
    const { agent, rt, model, settled, willSay } = await startWithMoments({ su: { prompt: '十五岁的初中生' } })
    const ruled = () => model.asked.splice(0).map(({ model, system }) => `${model}:${system.includes(MINOR_RULE)}`)
    await settled(await agent.postUserMoment('早'))
    expect(ruled().sort()).toEqual(['lin:true', 'su:true'])
    await settled(await agent.postUserMoment('早', [], ['su']))
    expect(ruled()).toEqual(['lin:false'])

    await agent.setMomentsMuted('su', true)
    await rt.commentRounds.queueMomentReactions((await rt.moments.postMoment({ authorId: 'su', text: '放学' })).id)
    willSay('起风了')
    await settled(await agent.postMomentAs('lin'))
    expect(ruled()).toEqual(['lin:true', 'lin:true'])
    const tools = rt.toolList.listLocalTools({ roleId: 'lin', conversationId: '' })
    expect(tools.find(({ name }) => name === 'post_moment')?.description).toContain('还没有成年')
  })
})

it.each([
  ['[林(*]： 【赞】[VOICE] 好', { likes: true, asVoice: true, text: '好' }],
  ['[赞] 林(*：好', { likes: true, asVoice: false, text: '好' }],
  ['👍🏻', { likes: true, asVoice: false, text: '' }],
  ['[like] pass！', { likes: true, asVoice: false, text: '' }],
  ['(空回复)', { likes: false, asVoice: false, text: '' }],
  ['“花我都包好了”[赞]', { likes: true, asVoice: false, text: '花我都包好了' }],
  ['必须给你点个[赞]', { likes: false, asVoice: false, text: '必须给你点个[赞]' }],
  ['[赞] 恭喜。\n\nPASS', { likes: true, asVoice: false, text: '' }],
  ['PASS 不了一点', { likes: false, asVoice: false, text: 'PASS 不了一点' }],
])('reads the reply %s', (reply, read) => expect(readCommentReply(reply, '林(*')).toEqual(read))

it.each([
  ['好看！', '好 看。', true],
  ['好看', '好看呀', false],
  ['a-b', 'ab', false],
  ['……', '！', false],
  ['今天的晚霞真的特别好看啊', '我说今天的晚霞真的特别好看啊，你快出门去看一眼', true],
  ['今天的晚霞真的好看', '我说今天的晚霞真的好看，你快出门去看一眼', false],
  ['今天的晚霞真的特别好看啊', '今天的晚霞真的特别好看呀', true],
])('after %s, takes %s for a repetition: %s', (earlier, text, repeated) => {
  const moment = { comments: [{ authorId: 'lin', content: earlier }] } as Moment
  expect([isDuplicateComment(moment, 'lin', text), isDuplicateComment(moment, 'su', text)]).toEqual([repeated, false])
})
