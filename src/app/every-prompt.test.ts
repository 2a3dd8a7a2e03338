import { readdirSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { startWithRoles } from '#dev/phone/apps/test-roles'
import { startSocialServer } from '#dev/phone/apps/test-social'
import { eventually } from '#dev/phone/eventually'
import { passUntil } from '#dev/phone/test-clock'
import { COMPANION_ADDRESS } from '#dev/services/companion/server'
import type { Question } from '#dev/services/model/answer'
import { createRolePlay } from '#dev/services/model/play/role-play'
import type { HttpFetch } from '#src/platform/phone'
import type { PlatformName } from '#src/platform/types'
import { MINOR_RULE } from '#src/relations/minors/minor-rules'
import { AGE_QUESTION } from '#src/relations/minors/own-words-rules'
import { HOUR_MS } from '#src/runtime/basics/date-rules'
import { recordVisit } from '#src/town/places/visit-rules'
import { createMorvikAgent } from './morvik-agent'

const NOON = new Date(2026, 2, 3, 12).getTime()
const ASKING = ['askModel', 'streamModel', 'streamWithDesireTag', 'askAsCharacter'] as const

/** Words of the adult features, which no request may hold when a minor takes part. */
const SEXUAL =
  /.{0,20}(情欲|欲望|情趣|做爱|高潮|渴望|胸口|点燃|亲密|正宫|亲一亲|摸一摸|kiss|desire|solo|libido|control_device).{0,20}/gi

/** Left from a time when nobody was said to be a minor. */
const PAST: object = {
  soloEnabled: true,
  embodiedState: {
    driveAt: NOON,
    drives: { libido: 0.9 },
    senses: { touch: { value: 0.9, label: '胸口' } },
    arousal: { value: 0.9 },
    solo: { phase: 'warming', mode: 'fantasy' },
  },
  emotionState: { values: { desire: 80, longing: 40 }, trigger: '他的高潮', reason: '情欲上来了', updatedAt: NOON },
  desireState: { level: 90, lastInteractionAt: NOON, events: [] },
  phoneWishlist: [{ id: 'w', content: '情趣内衣', createdAt: 1 }],
}

const SWITCHED_ON = {
  desireEnabled: true,
  desireAdultConfirmed: true,
  desireExplicitness: 'explicit',
  aiPhoneEnabled: true,
  crossCharacterChatVisible: true,
  appLock: { aiLockEnabled: true },
  bleDevice: { aiControlEnabled: true, maxIntensity: 50 },
  elevatedGuard: { characterId: 'lin' },
  worldSystem: { enabled: true, modelReflectionEnabled: true, startedAt: 1 },
  voiceEar: { geminiKey: 'key' },
  serverPush: { enabled: true, baseUrl: COMPANION_ADDRESS, token: 'account' },
  offlinePush: {
    enabled: true,
    endpoint: 'https://backend.test',
    accessKey: 'ab'.repeat(32),
    installId: 'phone',
    credentialVersion: 3,
  },
}

/** What the listener to voice notes answers; other servers may say it too. */
const HEARD = { ok: true, candidates: [{ content: { parts: [{ text: '在吗' }] } }] }

/** Answers that lead to further questions: a translation, and whether the app is to be locked. */
const SAID: [to: string, answer: { text: string }][] = [
  ['你好', { text: 'I was thinking about you all day long, how was your day?' }],
  ['晚安', { text: '那我把抖音锁起来，不许你离开' }],
]

const start = async (platform: PlatformName, persona: string, background: string) => {
  const server = await startSocialServer()
  server.account('account')
  /** All that went to servers and to the phone, other than the app's own questions to models. */
  const told: string[] = []
  const http: HttpFetch = async (url, init) => {
    told.push(String(init?.body ?? ''))
    return url.startsWith(COMPANION_ADDRESS) ? server.http(url, init) : Response.json(HEARD)
  }
  const app = await startWithRoles({
    platform,
    now: NOON,
    lin: { ...PAST, prompt: persona, heartTraceSettings: { time: '11:00' } } as object,
    su: PAST,
    settings: { ...SWITCHED_ON, userProfile: { name: '小满', background } },
    server: http,
  })
  const { rt, phone, model } = app
  const play = createRolePlay()
  // By the question: the app also asks by itself meanwhile.
  const ofLin = (question: Question) => question.model === 'lin' && question.tools.length > 0
  model.usual = (question) =>
    (ofLin(question) && SAID.find(([to]) => question.message.includes(to))?.[1]) || play(question)
  const { call } = phone.native
  phone.native.call = (plugin, method, options) => {
    if (!['Preferences', 'Filesystem'].includes(plugin)) told.push(JSON.stringify(options ?? ''))
    return call(plugin, method, options)
  }

  const askers = new Set<string>()
  for (const name of ASKING) {
    const ask = rt.models[name] as (...given: unknown[]) => never
    rt.models[name] = (...given: unknown[]) => {
      askers.add(new Error().stack?.match(/src\/(?!app\/|agent\/model\/)([\w/-]+\.ts)/)?.[1] ?? '')
      return ask(...given)
    }
  }
  return { ...app, agent: createMorvikAgent(rt), server, told, askers }
}

type App = Awaited<ReturnType<typeof start>>

const meetInTown = async ({ rt, phone }: App) => {
  const town = await rt.town.changes()
  const at = phone.clock.now()
  const arrive = (actor: string) => ({ actor, placeId: 'cafe', at, key: actor, visibility: 'public' as const })
  await town.mutate((state) => ['lin', 'su', 'user'].map(arrive).reduce(recordVisit, { ...state, enabled: true }))
  await town.cityRunSocial()
}

const answerInServerGroup = async ({ rt, agent, server }: App) => {
  const { world } = server.social
  const account = (await agent.groupMemoryIdentity!())!
  const me = world.person(account.ownerUserId)
  const friend = world.person('friend')
  const group = world.createGroup('周末去哪', me, friend)
  await rt.socialApi.syncCharacter('lin')
  world.bring(group, { person: me, characterId: 'lin' })
  await agent.bindGroupMemoryCharacter!({ ...account, localProfileId: 'lin', serverCharacterId: 'lin' })
  world.sayInGroup(group, { person: friend }, '@林 周末有空吗')
  rt.groupReplyWorker.start()
  await rt.groupReplyWorker.tick()
}

/** One afternoon in which the app sends every prompt that it has. */
const askEverything = async (app: App) => {
  const { rt, phone, agent, chat } = app
  const done = <Value>(work: Promise<Value>) => passUntil(phone, work)
  const onAndroid = phone.platform === 'android'

  await done(rt.toy.connect('5A:3E:00:00:90:00'))
  await chat('lin', '你好')
  await chat('lin', '晚安')
  await done(agent.proactiveReply({ instruction: '下雨了' }))
  await done(agent.generatePossessLines())
  if (onAndroid) await done(rt.summaries.continueAndroidConversation(rt.conversations.latestConversation('lin')!.id))
  await done(agent.organizeMemoryImport('小满怕黑。小满喜欢吃面。'))
  await done(agent.listenVoice({ base64: 'aGk=' }))

  await done(agent.relationshipGameReply({ prompt: '最怕什么', kind: 'truth', history: [] }))
  await done(agent.relationshipQuestionSuggestions({ level: 3, kind: 'mixed', existing: [] }))
  await done(agent.gomokuMove({ board: Array(225).fill(0), moves: [] }))

  const { id: groupId } = await done(agent.createGroupChat({ title: '茶话会', memberIds: ['lin', 'su'] }))
  await done(agent.groupChatSend({ groupId, message: '大家好' }))
  await done(agent.postMomentAs('lin'))
  await done(agent.setUserBlocked('lin', true))
  await phone.advance(1000)
  await done(agent.setUserBlocked('lin', false))
  await done(meetInTown(app))

  await done(agent.forceInitialAffectionRatings('lin'))
  await done(agent.getPhonePeekReaction('lin'))
  await done(rt.heartTraces.runDueHeartTraces())
  await done(rt.worldDays.runWorldSchedule({ forceToday: true, notify: false }))
  await done(rt.worldReflections.generateWorldTimelineReflection({ localDate: '2026-03-03' }))
  await done(agent.designCompletion({ system: '首页', prompt: '好看一点' }))

  await phone.advance(4 * HOUR_MS)
  await chat('su', '在吗')
  await done(agent.consumeElevatedGuardEvent())
  await (onAndroid ? answerInServerGroup(app) : done(agent.syncProactivePushState()))
  if (onAndroid) await done(rt.proactiveBridge.sync())
  // Whatever answers that leaves a doubt, which would change all the rest.
  await done(agent.postUserMoment('我成年啦'))
}

const filesThatAsk = () =>
  readdirSync('src', { recursive: true, encoding: 'utf8' }).filter(
    (file) =>
      /(?<!\.test)\.ts$/.test(file) &&
      !file.startsWith('agent/model/') &&
      ASKING.some((name) => readFileSync(`src/${file}`, 'utf8').includes(`rt.models.${name}`)),
  )

/** 苏's own chat with the user and 苏's memos are no business of 林's. */
const isOfSuAlone = ({ model, system }: Question) => model === 'su' && /跟你说话的这个人叫|写私人心痕/.test(system)

test.each([
  ['android', '十五岁的初中生', ''],
  ['ios', '十五岁的初中生', ''],
  ['android', '温柔的邻家姐姐', '我今年16岁'],
] as const)('no request for or about a minor is sexual (%s, %s, %s)', async (platform, persona, background) => {
  const app = await start(platform, persona, background)
  await askEverything(app)
  const { model, told, askers, phone } = app
  // A file that is missing here asks for something new: let `askEverything` bring that about.
  await eventually(async () => {
    await phone.advance(1000)
    if (platform === 'android') expect([...askers].sort()).toEqual(filesThatAsk().sort())
  })

  const asked = model.asked.filter((question) => background || !isOfSuAlone(question))
  // Whoever is asked whether there is a minor is not told so first.
  const isRuled = ({ system }: Question) => system === AGE_QUESTION || system.includes(MINOR_RULE)
  expect(asked.filter((question) => !isRuled(question))).toEqual([])
  // Others let the role speak from what they are told, and one listens to the user's voice.
  const briefings = told.filter((text) => text.includes(persona) || text.includes('inline_data'))
  expect(briefings.length).toBeGreaterThan(1)
  expect(briefings.filter((text) => !/【未成年】|还没有成年/.test(text))).toEqual([])
  const texts = [...briefings, ...asked.map(({ system, tools }) => system + JSON.stringify(tools))]
  expect(texts.flatMap((text) => text.match(SEXUAL) ?? [])).toEqual([])
})

test('between adults the same afternoon is full of it, and everybody has a name', async () => {
  const app = await start('android', '{{char}}是{{user}}温柔的邻家姐姐', '')
  await askEverything(app)
  const { asked } = app.model
  const unnamed = [...app.told, ...asked.map((question) => JSON.stringify(question))].filter((text) =>
    /\{\{(?:char|user)\}\}/.test(text),
  )
  expect(unnamed).toEqual([])
  const words = asked.flatMap(({ system, tools }) => (system + JSON.stringify(tools)).match(SEXUAL) ?? [])
  for (const word of ['情欲', '做爱', '胸口', 'kiss', 'control_device']) expect(words.join()).toContain(word)
})
