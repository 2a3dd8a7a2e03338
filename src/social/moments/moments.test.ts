import { describe, expect, it } from 'vitest'
import { startWithMoments } from '#dev/phone/apps/test-moments'
import { eventually } from '#dev/phone/eventually'
import { MINOR_RULE } from '#src/relations/minors/minor-rules'
import { DAY_MS, HOUR_MS } from '#src/runtime/basics/date-rules'

const MUTED = { lin: { momentsMuted: true }, su: { momentsMuted: true } }
const AUDIO = 'data:audio/mp3;base64,AA'

describe('the timeline', () => {
  it('takes words, pictures or a voice', async () => {
    const { agent } = await startWithMoments(MUTED)
    const noAudio = { dataUrl: 'data:image/png;base64,AA', duration: 2, text: '' }
    await expect(agent.postUserMoment('  ', [' '], [], noAudio)).rejects.toThrow('朋友圈内容不能为空')
    const pictures = Array.from({ length: 10 }, (_, at) => `data:${at}`)
    expect(await agent.postUserMoment('', pictures, ['su', '', 'su'])).toMatchObject({
      image: 'data:0',
      images: pictures.slice(0, 9),
      hiddenFromIds: ['su'],
    })
    const spoken = await agent.postUserMoment('', [], [], { dataUrl: AUDIO, duration: 0.4, text: ' 喂 ' })
    expect(spoken.voice).toEqual({ dataUrl: AUDIO, duration: 1, text: '喂' })
    expect((await agent.postUserMoment('字'.repeat(501))).content).toHaveLength(500)
  })

  it('keeps the last hundred posts of the roles, and all in which the user has a part', async () => {
    const { agent, rt } = await startWithMoments(MUTED)
    const own = await agent.postUserMoment('我们的第一张合照', ['data:0'])
    const byRole = (_: unknown, at: number) => ({ ...own, authorId: 'lin', id: `old${at}`, likes: [], comments: [] })
    rt.records.db().moments.push(...Array.from({ length: 103 }, byRole))
    await agent.addMomentComment('old0', '记得那天')
    await agent.toggleMomentLike('old1')
    await agent.postUserMoment('晚安')
    const kept = rt.records.db().moments.map(({ id }) => id)
    expect([kept.length, ...kept.slice(0, 4)]).toEqual([104, own.id, 'old0', 'old1', 'old3'])
  })

  it('likes, unlikes, and leaves the answers to a deleted comment standing', async () => {
    const { agent, phone } = await startWithMoments(MUTED)
    let announced = 0
    phone.events.on('morvik-moments-changed', () => announced++)
    const { id } = await agent.postUserMoment('早')
    expect((await agent.toggleMomentLike(id)).likes).toEqual(['user'])
    expect((await agent.toggleMomentLike(id)).likes).toEqual([])
    const [first] = (await agent.addMomentComment(id, '一')).comments
    await agent.addMomentComment(id, '二', { id: first!.id, name: '小满' })
    const { comments } = await agent.deleteMomentComment(id, first!.id)
    expect(comments.map(({ content, replyToId, replyToName }) => [content, replyToId, replyToName])).toEqual([
      ['二', undefined, undefined],
    ])
    await expect(agent.deleteMomentComment(id, first!.id)).rejects.toThrow('这条评论已经不存在了')
    await expect(agent.addMomentComment(id, ' ')).rejects.toThrow('评论不能为空')
    await agent.deleteMoment(id)
    await expect(agent.toggleMomentLike(id)).rejects.toThrow('这条动态不存在了')
    expect(announced).toBe(7)
  })

  it('takes back what it could not save, so that a second try doubles nothing', async () => {
    const { agent, rt } = await startWithMoments(MUTED)
    const first = await agent.postUserMoment('早')
    const byRole = Array.from({ length: 101 }, (_, at) => ({
      ...first,
      authorId: 'lin',
      id: `old${at}`,
      createdAt: at,
    }))
    rt.records.db().moments.push(...byRole)
    const before = agent.listMoments()
    rt.records.persistDb = () => Promise.reject(new Error('full'))
    await expect(agent.postUserMoment('晚')).rejects.toThrow('full')
    await expect(agent.addMomentComment(first.id, '一')).rejects.toThrow('full')
    expect(agent.listMoments()).toEqual(before)
  })

  it('hears a child tell its age, in a post and in an answer', async () => {
    const [posting, answering] = [await startWithMoments(MUTED), await startWithMoments(MUTED)]
    for (const { model } of [posting, answering]) model.usual = () => ({ text: '1' })
    await posting.agent.postUserMoment('我今年15岁，在读初三')
    const { id } = await answering.rt.moments.postMoment({ authorId: 'lin', text: '早' })
    await answering.rt.moments.addComment(id, { authorId: 'lin', authorName: '林', content: '你多大了？' })
    const [question] = answering.rt.moments.requireMoment(id).comments
    expect(answering.rt.roles.isWithMinor('lin')).toBe(false)
    await answering.agent.addMomentComment(id, '15', { id: question!.id, name: '林' })
    await eventually(() =>
      expect([posting, answering].map(({ rt }) => rt.roles.isWithMinor('lin'))).toEqual([true, true]),
    )
  })

  it('lets no hidden post reach the role: not in its chat, its tools, its ratings or a round', async () => {
    const app = await startWithMoments({ others: { qiu: {} } })
    const { agent, rt, model, use, settled } = app
    model.usual = ({ message }) => ({ text: `说说看${message.length}` })
    await settled(await agent.postUserMoment('人人可见'))
    const ofUser = await agent.postUserMoment('暗号甲', [], ['su'])
    await agent.addMomentComment(ofUser.id, '@苏 暗号乙')
    const { momentId } = await use('lin', 'post_moment', { content: '暗号丙', hideFromNames: [' 苏 ', 'qi'] })
    await settled(ofUser)
    expect((await settled({ id: momentId })).hiddenFromIds).toEqual(['su'])
    rt.roles.patchCharacter('su', { userRemark: '小苏' })
    for (const hideFromNames of ['苏', '["苏"]', '小苏，妈妈']) {
      const posted = await use('lin', 'post_moment', { content: '暗号丁', hideFromNames })
      expect(posted).toMatchObject({ message: expect.stringMatching(/可能会来评论。$/) })
      expect(posted.notHiddenFrom).toEqual(hideFromNames.includes('妈妈') ? ['妈妈'] : undefined)
      const { hiddenFromIds, comments } = await settled({ id: posted.momentId })
      expect([hiddenFromIds, comments.length > 0]).toEqual([['su'], true])
    }
    const forUser = await use('lin', 'post_moment', { content: '只给你看', hideFromNames: ['所有人'] })
    expect((await settled({ id: forUser.momentId })).hiddenFromIds).toEqual(['su', 'qiu'])
    await rt.ratings.forceInitialAffectionRatings('su')

    const seenBy = async (roleId: string) =>
      JSON.stringify([
        model.asked.filter((question) => question.model === roleId),
        rt.prompts.buildChatPrompt(roleId, '2026-03-03', { toolNames: ['read_moments'] }),
        await use(roleId, 'read_moments'),
      ])
    expect(await seenBy('su')).toContain('人人可见')
    expect(await seenBy('su')).not.toContain('暗号')
    expect(await seenBy('qiu')).toMatch(/暗号甲.*暗号丙/)
  })
})

describe('a role posts', () => {
  it('when it is asked to, unless it cannot or has nothing to say', async () => {
    const { agent, rt, phone, willSay, model, settled } = await startWithMoments({ su: { dormant: true } })
    model.answers.push({ error: { status: 401, message: 'Invalid API key' } })
    await expect(agent.postMomentAs('lin')).rejects.toThrow('API Key 没有通过')
    await expect(agent.postMomentAs('su')).rejects.toThrow('正在休眠')
    await agent.setMomentsMuted('su', true)
    await expect(agent.postMomentAs('su')).rejects.toThrow('已经退出朋友圈')
    rt.roles.requireRole('su').provider.apiKey = ''
    await expect(agent.postMomentAs('su')).rejects.toThrow('还没配置模型')

    willSay('', '好的，这是一条朋友圈：\n\n起风了 ')
    await expect(agent.postMomentAs()).rejects.toThrow('TA 这次没想好发什么')
    await rt.memories.remember('lin', 'user', ['怕冷'])
    expect(await settled(await agent.postMomentAs('nobody'))).toMatchObject({ authorId: 'lin', content: '起风了' })
    expect(model.asked[2]!.system).toMatch(
      /^我是林本人\n\n你的名字是「林」。\n\n【你的记忆】\n.*\n- 用户写的：怕冷\n（上面有些事只告诉过你.*\n\n/,
    )
    expect(model.asked[2]!.system).not.toContain(MINOR_RULE)

    await phone.advance(DAY_MS)
    await rt.moments.postMoment({ authorId: 'lin', text: '瞒着苏', hiddenFromIds: ['su'] })
    willSay('以下是符合人设的动态内容：\n下雪了')
    expect(await settled(await agent.postMomentAs('lin'))).toMatchObject({ content: '下雪了' })
    const next = model.asked.find(({ message }) => message === '现在是[3月4日 周三 12:00]。现在发一条朋友圈。')
    expect(next?.system).toMatch(/别再说一样的事、一样的话：\n（3月3日 周二）\n- 起风了\n\n/)
  })

  it('and comments no more once it is muted, even in the middle of a thought', async () => {
    const { agent, model, holdAnswer, settled } = await startWithMoments({ su: { momentsMuted: true } })
    const thoughts = [holdAnswer(), holdAnswer()]
    const moment = await agent.postUserMoment('早')
    const posting = agent.postMomentAs('lin')
    await eventually(() => expect(model.asked).toHaveLength(2))
    await agent.setMomentsMuted('lin', true)
    for (const give of thoughts) give({ text: '起风了' })
    await expect(posting).rejects.toThrow('已经退出朋友圈')
    expect((await settled(moment)).comments).toEqual([])
  })

  it.each([
    ['too soon', { hours: 19 }, false, 19],
    ['skipping, to try again in four hours', { hours: 21, random: 0.3 }, false, 16],
    ['when it is due', { hours: 21 }, true, 0],
    ['sooner when set to often', { hours: 7, mode: 'often' }, true, 0],
    ['never when switched off', { hours: 99, mode: 'off' }, false, 99],
    ['not when all are muted', { hours: 99, ...MUTED }, false, 99],
    ['not in the sleep of an Android', { hours: 99, platform: 'android' as const, naps: true }, false, 99],
  ])('by itself: %s', async (_name, scene, posted, hoursAfter) => {
    const { hours, random, mode, naps, ...options } = { random: 0.9, mode: 'daily', naps: false, ...scene }
    const { agent, phone, rt, model } = await startWithMoments({
      ...options,
      settings: { proactive: { momentsMode: mode } },
    })
    phone.random = () => random
    rt.roles.isPossessAsleep = () => naps
    model.usual = ({ message }) => ({ text: message.includes('现在发') ? '起风了' : 'PASS' })
    const now = phone.clock.now()
    await phone.preferences.set('vemo-last-auto-moment', String(now - hours * HOUR_MS))
    // Coming back twice in a moment makes one post.
    const results = await Promise.all([agent.maybeAutoMoment(), agent.maybeAutoMoment()])
    expect(results.map((result) => result.posted)).toEqual([posted, false])
    expect(await phone.preferences.get('vemo-last-auto-moment')).toBe(String(now - hoursAfter * HOUR_MS))
  })

  it('through its tool, with its voice if it has one, and reads what came of it', async () => {
    const { use, rt, agent, settled } = await startWithMoments({ su: { momentsMuted: true } })
    await expect(use('lin', 'read_moments')).rejects.toThrow('not offered')
    await expect(use('su', 'post_moment')).rejects.toThrow('not offered')
    const post = () => use('lin', 'post_moment', { content: '想你', asVoice: true })
    expect((await post()).message).toMatch(/还没配置声音，已按文字发出）$/)
    const create = async () => ({ audioDataUrl: AUDIO, estimatedDuration: 2.6 })
    rt.controllers.registerVoiceMessageController({ isReady: () => true, create: () => Promise.reject(new Error()) })
    expect((await post()).message).toMatch(/（这次没能发成语音，已按文字发出）$/)
    rt.controllers.registerVoiceMessageController({ isReady: () => true, create })
    const { momentId, asVoice } = await post()
    expect([asVoice, (await settled({ id: momentId })).voice?.duration]).toEqual([true, 3])

    await agent.toggleMomentLike(momentId)
    await agent.addMomentComment(momentId, '我也是')
    expect((await use('su', 'read_moments', { limit: 1 })).moments).toMatchObject([
      {
        author: '林',
        isMine: false,
        voiceText: '想你',
        likedByUser: true,
        comments: [{ isUser: true, text: '我也是' }],
      },
    ])
    await rt.moments.postMoment({ authorId: 'gone', text: '再见' })
    expect((await use('su', 'read_moments')).moments[0].author).toBe('离开的角色')
    expect(rt.prompts.buildChatPrompt('su', '2026-03-03', { toolNames: [] })).toContain('- 离开的角色：再见')
    rt.roles.patchCharacter('su', { socialHistorySinceAt: rt.phone.clock.now() + 1 })
    expect(await use('su', 'read_moments')).toEqual({ ok: true, moments: [], message: '朋友圈还是空的' })
  })
})
