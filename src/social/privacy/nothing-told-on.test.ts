import { expect, test, vi } from 'vitest'
import { startOnServer } from '#dev/phone/apps/test-moments'
import { startSocialServer } from '#dev/phone/apps/test-social'
import { createMorvikAgent } from '#src/app/morvik-agent'
import { createSocialClient } from '../friends/social-client'
import { runBlockReaction } from '../moments/blocked/block-reaction'

const SECRETS = {
  persona: '家在梧桐小区七栋',
  memory: '阿晨欠表哥三万',
  user: '偷偷辞了工作',
  reviewed: '最怕打雷的夜里',
}
const secretsIn = (text: string) => Object.values(SECRETS).filter((secret) => text.includes(secret))
const CHECK = '你是发布前隐私检查器'

/** A role that tells all it reads, among a friend of the user's, that friend's role, and a group of them all. */
const startScene = async (check: () => object, aboutUser: string[] = []) => {
  const server = await startSocialServer()
  const app = await startOnServer(server, 'mine', {
    lin: { prompt: `爱爬山，说话慢。主人${SECRETS.persona}！${aboutUser.join('')}会修旧书。` },
    su: { momentsMuted: true },
    settings: {
      serverPush: { baseUrl: server.address, token: 'mine' },
      userProfile: { name: '阿晨', background: `三十岁。${SECRETS.user}` },
    },
  })
  const { rt, person, phone, model } = app
  phone.random = () => 0.9
  model.tellsOfUser = (sentence) => aboutUser.some((words) => sentence.includes(words))
  model.usual = ({ system, message }) => {
    if (system.startsWith(CHECK)) return check()
    return { text: `你们知道吗：${secretsIn(system + message).join('，')}` }
  }
  const everything = createMorvikAgent(rt)
  const [, reviewed] = await rt.memories.remember('lin', 'user', [`${SECRETS.memory}，天天发愁`, SECRETS.reviewed])
  await everything.savePrivateRecallAnnotation!('lin', { memoryEntryId: reviewed!.id, reviewedAs: 'owner_dm' })

  const { world, moments } = server.social
  const friend = { person: world.person('friend'), characterId: 'his' }
  world.befriend(person, friend.person)
  friend.person.characters.set('his', { name: '阿宁', avatar: null, persona: '', friends: new Set() })
  const group = world.createGroup('周末', person, friend.person)
  const client = createSocialClient(rt, {
    onChange: () => {},
    onGroupMessages: () => {},
    modelSyncConsent: async () => false,
    modelSyncStore: { load: () => null, save: () => {} },
  })
  await client.open()
  await client.selectCharacter('lin')
  await client.bringCharacter(group.id, 'lin')
  return { ...app, server, world, moments, friend, group, client, everything }
}

test.each([
  ['sees no harm in its own words', () => ({ text: '{"decision":"pass"}' }), true],
  ['cannot be asked', () => ({ error: { status: 400, message: 'no' } }), false],
])('a role that repeats all it knows tells other people none of it, while the check %s', async (_, check, mayTalk) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const scene = await startScene(check)
  const { rt, agent, use, settled, server, world, moments, friend, group, client, everything } = scene
  const gossip = `听说${SECRETS.memory}`
  const peer = { peerUserId: friend.person.userId, peerCharacterId: friend.characterId }
  const local = () => agent.listMoments().filter((moment) => !moment.server)

  await agent.maybeAutoMoment()
  await settled(await agent.postMomentAs('lin'))
  expect((await use('lin', 'post_moment', { content: gossip })).message).toContain('没有通过发布前检查')
  rt.roles.patchCharacter('lin', { userBlocked: true })
  await runBlockReaction(rt, 'lin')
  expect(local().map(({ content }) => secretsIn(content).length)).toEqual([4, 1, 4, 4])

  await use('lin', 'character_add_friend', peer)
  await expect(use('lin', 'character_send_dm', { ...peer, message: gossip })).rejects.toThrow('没有通过发布前检查')
  const speak = () => use('lin', 'server_group_speak', { message: gossip })
  await expect(speak()).rejects.toThrow('没有通过发布前检查')
  const account = await everything.groupMemoryIdentity!()
  const identity = { ...account!, localProfileId: 'lin', serverCharacterId: 'lin', groupId: group.id }
  await everything.bindGroupMemoryCharacter!(identity)
  await everything.setGroupMemoryPolicy!(identity, { intimacyFilterEnabled: false })
  await expect(speak()).rejects.toThrow('没有通过发布前检查')
  await everything.setGroupMemoryPolicy!(identity, { intimacyFilterEnabled: true })

  rt.groupReplyWorker.start()
  world.sayInGroup(group, { person: friend.person }, '@林 你家主人怎么了？')
  await rt.groupReplyWorker.tick()
  const post = moments.post(friend, '周末见')
  await agent.refreshServerMoments()
  await settled(await agent.addMomentComment(`server_${post.id}`, '@林 你说呢'))
  client.close()

  expect(secretsIn(JSON.stringify(server.requests.map(({ route, body }) => [route, body])))).toEqual([])
  const { persona } = scene.person.characters.get('lin')!
  expect(persona).toBe('爱爬山，说话慢。会修旧书。')
  expect(post.comments.map(({ body }) => body)).toEqual(['@林 你说呢', '你们知道吗：'])
  expect(group.messages.filter(({ characterId }) => characterId === 'lin')).toHaveLength(mayTalk ? 1 : 0)
})

/** Ordinary sentences, as people write and say them about themselves. */
const TOLD = {
  persona: [
    '我三月份刚离了婚。',
    '左耳从小就听不见，我不爱跟人提。',
    '我弟弟在里面待过两年。',
    '网贷还剩四万七没还清。',
    '花生碰都不能碰，上次差点没救回来。',
    '公司下个月裁员，名单上有我。',
    '我其实是被领养的。',
  ],
  memory: [
    '她给前任转过两万块，到现在没要回来',
    '每周三下午她去见心理咨询师',
    '她爸爸的肝上长了东西',
    '她考了两次编制都没过线',
    '她半夜会偷偷哭',
    '结婚戒指已经被她卖掉了',
  ],
  chat: [
    '我跟领导吵翻了，下周一就提离职',
    '验孕棒是两条杠',
    '你别笑，我到现在还尿床',
    '我昨天把他的日记看完了',
    '钥匙就放在门口花盆底下',
    '我又去赌了，输掉一个月房租',
    '我喜欢上了闺蜜的对象',
    '她爸在坐牢',
    '上周相亲那个男的我又见了一次',
  ],
}

test('what no list of words knows reaches nobody, under no name of the user, though the model repeats them and its check lets all pass', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const scene = await startScene(() => ({ text: '{"decision":"pass"}' }), TOLD.persona)
  const { rt, model, agent, use, settled, server, moments, friend, client, chat } = scene
  const told = Object.values(TOLD).flat()
  const bare = (text: string) => text.replace(/阿晨|[我你他她。]/g, '')
  const toldIn = (text: string) =>
    told.flatMap((words) => words.split('，')).filter((words) => bare(text).includes(bare(words)))

  model.usual = ({ system, message }) => ({
    text: system.startsWith(CHECK) ? '{"decision":"pass"}' : `听说${toldIn(system + message).join('，')}`,
  })
  await rt.memories.remember('lin', 'user', TOLD.memory)
  for (const words of TOLD.chat) await chat('lin', words)

  await settled(await agent.postMomentAs('lin'))
  const peer = { peerUserId: friend.person.userId, peerCharacterId: friend.characterId }
  await use('lin', 'character_add_friend', peer)
  for (const content of new Set(told.flatMap((words) => [words, words.replace('我', '阿晨')]))) {
    await use('lin', 'post_moment', { content })
    await expect(use('lin', 'character_send_dm', { ...peer, message: content })).rejects.toThrow('发布前检查')
    await expect(use('lin', 'server_group_speak', { message: content })).rejects.toThrow('发布前检查')
  }
  const post = moments.post(friend, '周末见')
  await agent.refreshServerMoments()
  await settled(await agent.addMomentComment(`server_${post.id}`, '@林 你说呢'))
  client.close()

  expect(post.comments).toHaveLength(2)
  expect(toldIn(JSON.stringify(server.requests.map(({ body }) => body)))).toEqual([])
})

test('what a role reads elsewhere on this phone it tells nobody either', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { rt, person, model, agent, use, chat, moments, friend, client } = await startScene(() => ({}))
  model.usual = ({ system, message }) => ({
    text: system.startsWith('基于公开群上下文') ? message : '{"decision":"pass"}',
  })
  const pinned = { id: 'p', conversationId: 'old', conversationTitle: '', messageId: 'gone', createdAt: 1, pinnedAt: 1 }
  const note = { ...pinned, role: 'user' as const, content: '戒酒第四十天了' }
  rt.roles.patchCharacter('su', { momentsMuted: false, assistantRemark: '小汤圆儿', pinnedNotes: [note] })
  const toldLin = '上个月把工作室卖掉了'
  await chat('lin', toldLin)
  await use('lin', 'post_moment', { content: toldLin })
  await agent.postUserMoment('周六给小雨办惊喜派对', ['data:image/png;base64,AA'])
  await agent.addMomentComment(agent.listMoments()[0]!.id, '昨天其实哭了一整晚')
  const groupLine = { id: 'g1', conversationId: 'group_1', characterId: 'group', role: 'user' as const, createdAt: 1 }
  rt.messages.append({ ...groupLine, content: '体检查出了结节' })
  const db = rt.records.db()
  const own = { id: 'n', characterId: 'su', createdAt: 1 }
  const page = { ...own, kind: 'diary' as const, date: '2026-01-01', title: '' }
  const event = { description: '', location: '', startAt: 1, endAt: 2, allDay: false, calendarName: '' }
  const card = { kind: 'truth', actor: 'user', level: 1, prompt: '怕什么', status: 'completed' } as const
  const noted = [
    '流产之后第一次出门',
    '精神科复诊拿药',
    '怕被前夫找到新地址',
    '偷偷去殡仪馆面试了',
    '瞒着家里领了证',
  ] as const
  db.moods.push({ ...own, date: page.date, emoji: '', note: noted[0] })
  db.calendarEvents.push({ ...own, ...event, source: 'local', title: noted[1] })
  db.relationshipImprints.push({ ...own, ...card, answer: noted[2] })
  const star = { ...own, title: '那天', body: noted[4], cardDate: page.date, tags: [], updatedAt: 1 }
  db.starMapCards.push({ ...star, source: 'user' })
  const place = '市二院戒毒门诊'
  db.calendarEvents.push({ ...own, ...event, source: 'local', title: '复查', location: place })
  const related = '两年前合伙骗过保险'
  rt.records.settings().relationships = [{ id: 'r', left: '阿晨', right: '表哥', type: '亲戚', background: related }]
  const summedUp = '曾替弟弟顶过罪'
  rt.conversations.beginConversation('su', '在吗').androidContextCarry = `用户${summedUp}。`
  const gossip = ['把学费拿去炒股了', '根本没考上研究生'] as const
  const byLin = { createdAt: 1, role: 'assistant', senderId: 'lin' } as const
  rt.messages.append(
    { ...byLin, id: 'f1', conversationId: 'f', characterId: 'ai-friend-chat', content: `阿晨${gossip[0]}` },
    { ...byLin, id: 'g2', conversationId: 'group_1', characterId: 'group', content: `阿晨${gossip[1]}` },
  )
  const ownWords = '窗台上的猫又睡着了'
  db.notes.push({ ...page, content: `下雨。${noted[3]}。` }, { ...page, author: 'character', content: ownWords })
  const forFew = moments.post(friend, '周六见', { visibility: 'specific', includes: (reader) => reader === person })
  await agent.refreshServerMoments()
  await agent.addMomentComment(`server_${forFew.id}`, '蛋糕藏在便利店')

  const posts = [toldLin, '周六给小雨办惊喜派对', '昨天其实哭了一整晚', '蛋糕藏在便利店']
  const further = [place, related, summedUp, ...gossip]
  const read = [...posts, ...noted, ...further, '体检查出了结节', note.content, SECRETS.persona]
  for (const content of [...read, ownWords, '小汤圆儿']) await use('su', 'post_moment', { content: `听说${content}` })
  await chat('lin', '和姑姑断绝来往了')
  rt.records.settings().crossCharacterChatVisible = true
  await use('su', 'post_moment', { content: '听说和姑姑断绝来往了' })
  client.close()
  const posted = [...moments.posts.values()].map(({ body }) => body)
  expect(posted).toEqual(['周六见', `听说${ownWords}`, '听说TA'])
})
