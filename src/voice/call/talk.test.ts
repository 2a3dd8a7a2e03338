/*
 * Plays whole calls on a test phone and checks what the talk shows, stores, speaks, asks of the
 * model and logs. The tests build their apps with `startTalk`, line up, hold back or refuse the
 * model's answers, and move the phone's clock by hand, so waits of a minute cost no real time. A
 * large table first crosses the states of a call with the events that can befall it; the tests
 * after it follow single stories. What a step should find depends on the order before it: an
 * answer has to be queued or held before the words that ask for it.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { startTalk, type TalkingApp, type TalkOptions } from '#dev/phone/apps/test-talk'
import { MINOR_RULE } from '#src/relations/minors/minor-rules'

/**
 * Collects what goes to `console.info` and `console.warn`, so that the test of a whole call can
 * search it for spoken words.
 */
let printed: unknown[]
beforeEach(() => {
  printed = []
  for (const level of ['info', 'warn'] as const)
    vi.spyOn(console, level).mockImplementation((...all) => printed.push(all))
})
afterEach(() => vi.restoreAllMocks())

/**
 * Three sentences, spoken one after another, so a test can step in while the first or second is
 * heard and the rest is still to come.
 */
const LONG = { text: '今天的风很大。记得多穿一件。晚上早点回来。' }
const REFUSED = { error: { status: 401, message: 'no key' } }
/**
 * 'off' means that even the end screen is gone; a call that has just ended still reads 'ended' for
 * 1800 ms.
 */
const stateOf = ({ talk }: TalkingApp) => talk.state.activeCall?.state ?? 'off'
const speaking = ({ until, voice }: TalkingApp) => until('speech', voice.speaking)

/** A minute passes in which the user talks into the phone. */
const expectSilence = async (app: TalkingApp) => {
  // Lets what is already on its way settle before the counts are taken.
  await app.phone.advance(100)
  // Counts the starts of speech and of recognition instead of looking at the state at the end, so
  // a microphone that opens and closes again within the minute is noticed too.
  const used = () => app.phone.native.calls.filter(({ method }) => /^(speak|start.*Recognition)/.test(method)).length
  const before = [used(), app.model.asked.length]
  expect([app.voice.microphone(), app.voice.speaking()]).toEqual(['off', null])
  app.voice.say('还有人在听吗')
  await app.phone.advance(60_000)
  expect([used(), app.model.asked.length]).toEqual(before)
}

// Eight states times seven events give 56 cases, and each case runs on three phones.
describe('after a call the microphone is off', () => {
  /** Each leads into its state, and may answer what lets the model go on. */
  const STATES: Record<string, (app: TalkingApp) => Promise<unknown>> = {
    ringing: async ({ talk }) => talk.showIncomingCall('morning'),
    async 'the opening is written'(app) {
      // The hold has to be in place before the call starts, because the call asks for its opening
      // at once. The returned function lets the model answer later.
      const give = app.holdAnswer()
      app.talk.startCall('outgoing')
      await app.until('the question', () => app.model.asked.length)
      return give
    },
    async 'the opening is spoken'(app) {
      app.model.answers.push(LONG)
      app.talk.startCall('outgoing')
      await speaking(app)
    },
    listening: (app) => app.dial(),
    async 'the user is in mid-sentence'(app) {
      await app.dial()
      app.voice.hear('我有一个秘密')
      await app.phone.settle()
    },
    async 'the answer is written'(app) {
      await app.dial()
      const give = app.holdAnswer()
      await app.say('你在做什么')
      return give
    },
    async 'the answer is spoken'(app) {
      await app.dial()
      app.model.answers.push(LONG)
      await app.say('你在做什么')
      await speaking(app)
    },
    async 'about to listen again'(app) {
      await app.dial()
      await app.say('你在做什么')
      await speaking(app)
      await app.until('the end of the speech', () => !app.voice.speaking())
    },
  }

  /** `ends` the call by itself; `deafens` it without ending it. */
  const EVENTS: Record<string, { act(app: TalkingApp): unknown; ends?: true; deafens?: true }> = {
    'hanging up': { act: ({ talk }) => talk.hangUpCall(), ends: true },
    'switching the role': { act: ({ rt, phone }) => phone.finish(rt.roles.switchProfile('su')), ends: true },
    'deleting the role': { act: ({ rt, phone }) => phone.finish(rt.roles.deleteProfile('lin')), ends: true },
    muting: { act: ({ talk }) => talk.setCallMuted(true), deafens: true },
    'hiding the app': { act: ({ phone }) => phone.hide(), deafens: true },
    'losing the network': {
      // Three things fail together: the model refuses, the phone is offline and the recogniser
      // breaks off. The event is marked neither `ends` nor `deafens`, so the test hangs up itself.
      act({ phone, voice, model }) {
        model.usual = () => REFUSED
        phone.setOnline(false)
        voice.failRecognition()
      },
    },
    'another call': { act: ({ talk }) => talk.showIncomingCall('proactive', 1, 'su') },
  }

  // The two platforms with their usual recogniser, and a streaming one on the default platform.
  const PHONES: TalkOptions[] = [{ platform: 'android' }, { platform: 'ios' }, { source: 'elevenlabs' }]
  const cases = Object.keys(STATES).flatMap((state) => Object.keys(EVENTS).map((event) => ({ state, event })))

  test.each(cases)('$event while $state', async ({ state, event }) => {
    for (const options of PHONES) {
      const app = await startTalk(options)
      const { talk, phone, voice, model } = app
      const { act, ends, deafens } = EVENTS[event]!
      const give = await STATES[state]!(app)
      const call = talk.state.activeCall
      await act(app)
      // The held answer arrives after the event, so a late reply gets its chance to speak or to
      // open the microphone again.
      if (typeof give === 'function') give(event === 'losing the network' ? REFUSED : LONG)
      const asked = model.asked.length

      // A ringing call outlives a switch of the role: it is not active yet, and its caller 'lin'
      // still exists. Deleting 'lin' does end it, because the caller can no longer be found.
      if (!ends || (state === 'ringing' && event === 'switching the role')) {
        if (event === 'another call') expect(talk.state.activeCall).toBe(call)
        // With `deafens` unset the loop does not run at all. Otherwise the microphone is looked at
        // once a second for 15 seconds, while the call itself may still be there.
        for (let second = 0; deafens && second < 15; second++) {
          await phone.advance(1000)
          expect([voice.microphone(), model.asked.length]).toEqual(['off', asked])
        }
        talk.hangUpCall()
      }
      await expectSilence(app)
      // The minute of silence is far longer than the 1800 ms of the end screen, so no call may be
      // left here.
      expect(stateOf(app)).toBe('off')

      // Undoes the lost network and the hidden app, then makes a second call on the same phone.
      // Its log has to hold just its own three lines; a mute or a line left over from the first
      // call would show here.
      model.usual = () => ({ text: '在想你' })
      phone.setOnline(true)
      phone.show()
      await app.dial()
      await app.say('又是我')
      await app.listening()
      expect([stateOf(app), talk.state.lines.map(({ text }) => text)]).toEqual([
        'incall',
        ['在想你', '又是我', '在想你'],
      ])
      talk.hangUpCall()
    }
  })
})

test('the words that the user hears are read before all is said: the phone may end the app in the call', async () => {
  const app = await startTalk()
  app.model.answers.push(LONG)
  app.talk.startCall('outgoing')
  await app.until('the stored words', () => app.page.heard)
  // `isQuiet` is still false, which proves that the full text was stored while the role was
  // speaking.
  expect([await app.storedLines('lin'), app.talk.isQuiet()]).toEqual([['⚡ 电话接通了', LONG.text], false])
})

test.each(['android', 'ios'] as const)('a whole call on %s, and no word of the user in any log', async (platform) => {
  const app = await startTalk({ platform })
  const { talk, phone, model, page } = app
  talk.showIncomingCall('morning')
  await phone.advance(3000)
  // One ring at once, then one every 1500 ms: at 0, 1500 and 3000 ms. The same count after the
  // call shows that answering stopped the ring timer.
  expect(page.rings).toBe(3)
  model.answers.push({ text: '早。起床了。' }, { text: 'OK，我马上来。' })
  talk.answerCall()
  await speaking(app)
  await phone.settle()
  // While the opening is heard the call is still 'connecting'. Android starts the clock with the
  // first sound, the iPhone when the call enters 'incall'.
  expect([stateOf(app), Boolean(talk.state.activeCall?.answeredAt)]).toEqual(['connecting', platform === 'android'])
  await app.listening()
  await app.say('我的秘密是怕黑')
  await app.listening()
  if (platform === 'android') {
    // Repeats the end of the role's last sentence, as an echo would. The stored lines below show
    // that it did not become a turn.
    app.voice.say('我马上来')
    await phone.advance(600)
  }
  talk.hangUpCall()
  await phone.advance(5000)

  expect(page.rings).toBe(3)
  // Speech is cut at the full stop but not at the comma, while the chat keeps each reply in one
  // piece.
  expect(app.spoken()).toEqual(['早。', '起床了。', 'OK，我马上来。'])
  expect(await app.storedLines('lin')).toEqual([
    '⚡ 早安电话接通了',
    '早。起床了。',
    '我的秘密是怕黑',
    'OK，我马上来。',
  ])
  expect(model.asked[1]?.system).toContain('【实时语音通话】')
  expect(page.shown.at(-1)).toBe(page.conversationId)
  const debugLog = phone.native.calls.filter(({ method }) => method === 'debugLog')
  // The second phrase occurs in the role's reply as well, so the words of either side would be
  // found here.
  expect(JSON.stringify([page.log, printed, debugLog])).not.toMatch(/秘密|马上来/)
})

test('what a role writes for the app is neither read nor heard in a call', async () => {
  const app = await startTalk({ platform: 'ios' })
  await app.dial()
  // Gathers what the screen shows at each look while the answer comes in. Half a tag might be
  // visible for a moment and be gone from the finished line.
  const read = new Set<string>()
  app.model.answers.push({ text: '林：换成海。[[set_bg:G1]]好看吗？[[design_home: 多放些海。]]' })
  await app.say('换个背景')
  await app.until('the answer', () => {
    for (const text of [app.talk.state.lines.at(-1)!.text, app.talk.state.lastReplyTail]) read.add(text)
    return app.talk.isQuiet()
  })
  expect([...read].join()).not.toMatch(/[[\]]/)
  // The leading name is dropped along with the tags. `slice(1)` leaves out the opening.
  expect([app.talk.state.lines.at(-1)?.text, app.spoken().slice(1)]).toEqual([
    '换成海。 好看吗？',
    ['换成海。', '好看吗？'],
  ])
})

test('an unanswered call is missed in silence; a declined one gets a word in the chat', async () => {
  const app = await startTalk()
  app.talk.showIncomingCall('morning')
  await app.phone.advance(45_000)
  expect([app.talk.state.activeCall?.endText, app.model.asked]).toEqual(['未接来电', []])
  app.talk.showIncomingCall('proactive')
  // Longer than the end screen of the missed call before it. Were that timer not cleared when the
  // new call came in, it would wipe the new call from the screen.
  await app.phone.advance(2000)
  expect(stateOf(app)).toBe('incoming')
  app.talk.declineCall()
  await app.phone.advance(5000)
  expect(await app.storedLines('lin')).toEqual(['⚡ 来电被挂断', '在想你'])
})

test('one call does not get in the way of the next', async () => {
  const app = await startTalk()
  const { talk, phone, page } = app
  // This answer is not given at all, so the first call's question is still open while the second
  // call runs.
  app.holdAnswer()
  talk.startCall('outgoing')
  await app.until('the question', () => app.model.asked.length)
  talk.hangUpCall()
  talk.showIncomingCall('morning')
  // A morning call taken outside the app replaces the one that rings, where an outgoing one would
  // be turned away.
  talk.startCall('morning')
  await app.listening()
  expect(await app.storedLines('lin')).toEqual(['⚡ 早安电话接通了', '在想你'])
  talk.showMissedCall('su')
  // Outlasts the 45 seconds of the 'no answer' timer. The one ring dates from before the call was
  // taken, and the missed call of 'su' has to leave the running call alone.
  await phone.advance(50_000)
  expect([stateOf(app), page.rings]).toEqual(['incall', 1])
})

test('an opening that has begun is stored, though the call is over', async () => {
  const app = await startTalk()
  app.model.answers.push(LONG)
  app.talk.startCall('outgoing')
  await speaking(app)
  expect(app.talk.state.voiceBusy).toBe(true)
  app.talk.hangUpCall()
  await app.phone.advance(5000)
  expect(await app.storedLines('lin')).toEqual(['⚡ 电话接通了', LONG.text])
})

test.each(['android', 'ios'] as const)(
  'the chat shows what has come of the last answer after a hang-up (%s)',
  async (platform) => {
    const app = await startTalk({ platform })
    await app.dial()
    const give = app.holdAnswer()
    await app.say('拜拜')
    await app.phone.advance(1000)
    app.talk.hangUpCall()
    expect(app.talk.state.turnsUnderWay).toBe(1)
    // Counted after the hang-up, which shows the conversation itself, so the difference of 1 below
    // belongs to the late answer.
    const shown = app.page.shown.length
    give({ text: '早点睡' })
    await app.phone.advance(5000)
    expect([app.page.shown.length - shown, app.talk.state.turnsUnderWay]).toEqual([1, 0])
  },
)

test('an opening that fails ends the call; one without words is not spoken', async () => {
  const app = await startTalk()
  app.model.usual = () => REFUSED
  app.talk.startCall('outgoing')
  await app.until('the end', () => stateOf(app) === 'ended')
  expect([app.talk.state.activeCall?.endText, await app.storedLines('lin')]).toEqual(['连接失败', []])
  await expectSilence(app)

  // An answer without text is no failure: the call connects, nothing is spoken, and the log holds
  // the user's words alone.
  app.model.usual = () => ({})
  await app.dial()
  await app.say('喂')
  await app.listening()
  expect([app.spoken(), app.talk.state.lines]).toEqual([[], [{ kind: 'me', text: '喂' }]])
})

test('a turn that fails says why, and the call goes on; so it does after a mute and a look elsewhere', async () => {
  const app = await startTalk()
  await app.dial()
  app.model.usual = () => REFUSED
  await app.say('喂')
  await app.until('the error', () => app.talk.state.status === '出错了，再试一次')
  expect(app.talk.state.lines.at(-1)?.text).toMatch(/^⚠ /)
  await app.listening()
  app.talk.setCallMuted(true)
  app.phone.hide()
  // Unmuting while the app is hidden must not open the microphone; that waits until the app is
  // shown again.
  app.talk.setCallMuted(false)
  await expectSilence(app)
  app.phone.show()
  await app.listening()
})

test.each(['android', 'ios'] as const)('a role that cannot be heard on %s is no riddle', async (platform) => {
  const app = await startTalk({ platform })
  app.phone.native.answer('VemoVoice', 'speak', () => Promise.reject(new Error('没有可用的语音引擎')))
  await app.dial()
  await app.say('喂')
  await app.listening()
  // One toast for the opening and one for the reply. The call reaches listening both times
  // although nothing could be spoken.
  expect(app.page.toasts).toEqual(['没有可用的语音引擎', '没有可用的语音引擎'])
})

test.each(['android', 'ios'] as const)('a refused microphone gets a sentence on %s', async (platform) => {
  const app = await startTalk({ platform })
  app.phone.native.answer('VemoVoice', 'startRecognition', () => Promise.reject(new Error('没有麦克风权限')))
  app.talk.startCall('outgoing')
  await app.until('the refusal', () => app.talk.state.status.includes('权限'))
  // For two seconds the reason has to stay readable; no later status may cover it.
  for (let step = 0; step < 20; step++) {
    await app.phone.advance(100)
    expect(app.talk.voiceState().text).toContain('没有麦克风权限')
  }
})

test('after an error of Android’s recogniser the call goes on with the button, turn after turn', async () => {
  const app = await startTalk()
  const { talk, phone, voice } = app
  await app.dial()
  // Four seconds in steps of 100 ms, with a recogniser that hears nothing at the start of each
  // second. The button must not flicker in the gaps between two rounds of listening.
  for (let tenth = 0; tenth < 40; tenth++) {
    if (tenth % 10 === 0) voice.sayNothing()
    await phone.advance(100)
    expect(talk.offersHold()).toBe(false)
  }
  voice.failRecognition('识别服务忙')
  await phone.advance(2000)
  expect(talk.state.status).toBe('识别服务忙；自动识别已暂停，可按住说话重试')
  for (const text of ['第一句', '第二句']) {
    talk.holdToTalkStart()
    await phone.settle()
    voice.say(text)
    expect([talk.offersHold(), talk.isRecording()]).toEqual([true, true])
    talk.holdToTalkEnd()
    await app.until('the answer', () => talk.state.status === '按住圆钮继续说话')
    // The microphone stays off after each turn, so hands-free listening does not come back by
    // itself after the error.
    expect([app.model.asked.at(-1)?.message, voice.microphone()]).toEqual([text, 'off'])
  }
})

test('a stream hears through the role’s voice: the echo is dropped, a stop word interrupts', async () => {
  const app = await startTalk({ source: 'elevenlabs' })
  const { talk, phone, voice, model } = app
  await app.dial()
  model.answers.push({ text: '等天晴了我们去海边。然后去看日落。' }, { text: '好。' })
  await app.say('周末做什么')
  await speaking(app)
  // These words are part of the sentence being spoken, so they count as echo: the questions stay
  // at two, the opening and the user's own.
  voice.say('我们去海边')
  await phone.advance(50)
  expect([model.asked.length, voice.speaking()?.text]).toEqual([2, '等天晴了我们去海边。'])
  await app.say('等一下')
  // The second sentence of the interrupted answer is missing from what was spoken.
  await app.listening()
  expect(app.spoken().slice(1)).toEqual(['等天晴了我们去海边。', '好。'])

  voice.failRecognition('额度用完了')
  await phone.advance(500)
  // The reason is put in the log, and listening goes on with the phone's own recogniser.
  expect([voice.microphone(), talk.state.lines.at(-1)?.text]).toEqual(['recognition', '⚠ 额度用完了'])
})

test('a role that was interrupted knows what has been heard, once', async () => {
  const app = await startTalk()
  // Reads from the latest system prompt the sentence at which the role was stopped, or undefined
  // if the prompt says nothing of it.
  const told = () => /说到「(.*?)」时停下/.exec(app.model.asked.at(-1)!.system)?.[1]
  await app.dial()
  app.model.answers.push(LONG)
  await app.say('讲个故事')
  await app.until('the second sentence', () => app.voice.speaking()?.text === '记得多穿一件。')
  expect(told()).toBeUndefined()
  app.talk.holdToTalkStart()
  await app.listening()
  // The turn that carries the note fails, so the note has to be sent again with the next one. Once
  // a turn has been answered it is gone.
  app.model.answers.push(REFUSED)
  await app.say('等等水开了 好了你接着讲')
  expect(told()).toBe('记得多穿一件。')
  await app.listening()
  await app.say('接着讲')
  expect(told(), 'the last time nothing was answered').toBe('记得多穿一件。')
  await app.listening()
  await app.say('嗯')
  expect(told()).toBeUndefined()

  await speaking(app)
  // Switching cuts the role off in the middle of its speech. What was heard of 'lin' must not turn
  // up in the prompt of 'su'.
  await app.phone.finish(app.rt.roles.switchProfile('su'))
  await app.phone.finish(app.talk.sendTyped('喂')!)
  expect([app.model.asked.at(-1)!.model, told()]).toEqual(['su', undefined])
})

test('a stream that breaks off does not cut the role short; half a sentence goes with the microphone', async () => {
  const app = await startTalk({ source: 'elevenlabs' })
  const { talk, phone, voice, model } = app
  await app.dial()
  model.answers.push(LONG)
  await app.say('你在做什么')
  // By now the whole answer has been written and just the speaking is left, so the broken stream
  // must not cost any of the three sentences.
  await app.until('the whole answer', () => talk.state.status === '正在播放…')
  voice.failRecognition()
  await app.listening()
  expect([app.spoken().slice(1).join(''), voice.microphone()]).toEqual([LONG.text, 'recognition'])

  voice.hear('其实我')
  await phone.settle()
  expect(talk.state.heard).toBe('其实我')
  talk.setCallMuted(true)
  expect(talk.state.heard).toBe('')
})

test('a stream that opens after the hang-up is closed again', async () => {
  const app = await startTalk({ source: 'elevenlabs' })
  let giveToken: ((answer: object) => void) | undefined
  // Keeps the request for the token open, so that the hang-up falls between asking for it and
  // getting it.
  app.phone.native.answer('VemoVoice', 'createElevenLabsAsrToken', () => new Promise((give) => (giveToken = give)))
  app.talk.startCall('outgoing')
  await app.until('the token', () => giveToken)
  app.talk.hangUpCall()
  giveToken?.({ token: 'late' })
  await expectSilence(app)
})

test('a page that is left takes the microphone with it', async () => {
  const app = await startTalk({ platform: 'ios' })
  await app.dial()
  await app.until('the page gone', app.phone.leave)
  await expectSilence(app)
})

test('a game takes the user’s words and gives the role its own; typing pauses the microphone', async () => {
  const app = await startTalk({ platform: 'ios' })
  const { talk, phone, voice, model, page } = app
  await app.dial()
  const putSpeech = vi.fn()
  page.game = { talkEnded() {}, acceptsSpeech: () => true, putSpeech }
  voice.say('我最怕打雷')
  await phone.advance(4000)
  // The words went to the game as final, and the single question to the model is the opening.
  expect([putSpeech.mock.lastCall, model.asked.length]).toEqual([['我最怕打雷', true], 1])

  await talk.sayAside(() => '我怕你不理我。', { speaking: '说', failed: '没说成' })
  // `sayAside` answers before its words have been said, so the speech has to be waited for
  // separately.
  await speaking(app)
  expect(voice.microphone()).toBe('off')
  await app.listening()

  // This game has no `acceptsSpeech`, so what the user says or types is a turn of the talk again,
  // and `activity` tells the role how the game stands.
  page.game = { talkEnded() {}, activity: () => ({ type: 'gomoku', moveCount: 3, turn: 'user', result: '' }) }
  talk.setTypingPaused(true)
  const sent = talk.sendTyped('该我了')
  // A second typed message is turned away with null while the first one waits for its answer.
  expect(talk.sendTyped('还有一句')).toBeNull()
  await phone.finish(sent!)
  await phone.advance(5000)
  expect(model.asked[1]?.system).toContain('已经下了 3 手')
  // The answer is complete, but the typing pause still holds, so the microphone must stay off
  // until it is lifted.
  await expectSilence(app)
  talk.setTypingPaused(false)
  await app.listening()
})

test('the active role speaks for another caller, but never for one that is a minor', async () => {
  const app = await startTalk({ others: { kid: { prompt: '我是一个12岁的小学生' } } })
  // The order matters: the call of 'kid' makes that role the active one, and it stays so. The call
  // of 'su' therefore comes first, while 'lin' is active.
  for (const caller of ['su', 'kid']) {
    app.talk.showIncomingCall('morning', 1, caller)
    app.talk.answerCall()
    await app.listening()
    await app.say('喂')
    await app.listening()
    app.talk.hangUpCall()
  }
  const asked = app.model.asked.map(({ model, system }) => [model, system.includes(MINOR_RULE)])
  // Two questions for each call, the opening and one turn. 'su' is shown but 'lin' speaks; 'kid'
  // speaks for itself, with the rule in both prompts.
  expect(asked).toEqual([
    ['lin', false],
    ['lin', false],
    ['kid', true],
    ['kid', true],
  ])
})

test('a call stops the toy', async () => {
  const { rt, talk } = await startTalk()
  // The spy can be set after the talk has been created, because `beginCall` looks up `rt.toy.stop`
  // when a call begins.
  const stop = vi.spyOn(rt.toy, 'stop')
  talk.showIncomingCall('morning')
  expect(stop).toHaveBeenCalledOnce()
})
