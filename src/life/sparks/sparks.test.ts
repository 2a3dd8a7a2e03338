/*
 * Tests runChatSparks, first directly on hand-made messages and then through a started app with
 * its phone and model. The direct tests share startSparks, which carries the state from one run to
 * the next as saved data would be, so the order of the runs within a test matters. Between runs a
 * test changes the messages, the settings or the clock and checks the streak and the logged
 * events. The last two tests go through the app's own settings, chats and notifications.
 */
import { expect, test } from 'vitest'
import { startWithRoles } from '#dev/phone/apps/test-roles'
import type { ChatMessage, Conversation } from '#src/agent/types'
import type { WorldSettings, WorldState } from '../types'
import { newWorldSettings, normalizeWorldState } from '../world-rules'
import { chatSparkStatus, chatSparkText } from './spark-rules'
import { runChatSparks } from './spark-run'

/**
 * Takes day and time in January 2026, such as "05T20:00". The fixed +08:00 matches the
 * Asia/Shanghai zone of startSparks, whatever zone the machine runs in.
 */
const at = (text: string) => new Date(`2026-01-${text}+08:00`).getTime()

/**
 * The id is made of time and role, so two messages of one role at the same time need an id of
 * their own in `more`.
 */
const said = (time: string, role: 'user' | 'assistant', more: Partial<ChatMessage> = {}): ChatMessage => ({
  id: `${time} ${role}`,
  conversationId: 'chat',
  characterId: 'lin',
  role,
  content: '嗯',
  createdAt: at(time),
  ...more,
})
const talk = (day: string) => [said(`${day}T20:00`, 'user'), said(`${day}T20:01`, 'assistant')]

/** Monday is the 5th; sparks have been on since then. */
const startSparks = (messages: ChatMessage[] = []) => {
  let state: WorldState = normalizeWorldState({})
  let worldSettings: WorldSettings = {
    ...newWorldSettings(),
    enabled: true,
    chatSparkEnabled: true,
    timezone: 'Asia/Shanghai',
    chatSparkStartedAt: at('05T09:00'),
  }
  // Both belong to "lin", so a reply in "other" is still the role's own chat and fails only for
  // want of a user message there. "group" is left out on purpose of the table below: it has no
  // owner.
  const conversations = ['chat', 'other'].map((id) => ({ id, characterId: 'lin' }) as Conversation)
  return {
    messages,
    change: (patch: Partial<WorldSettings>) => {
      worldSettings = { ...worldSettings, ...patch }
    },
    // Must be called on the object, since it reads `this.messages`; that lets a test replace the
    // list between runs.
    run(time: string) {
      const db = { messages: this.messages, conversations }
      const now = at(time)
      const run = runChatSparks({ state, db, characterIds: ['lin'], worldSettings, now })
      state = run.state
      // The status worked out again from the stored state must agree with the one the run
      // returned.
      expect(chatSparkStatus(state, 'lin', worldSettings, now)).toMatchObject({
        currentStreak: run.statuses[0]!.currentStreak,
        streakBroken: run.statuses[0]!.streakBroken,
      })
      return { ...run, status: run.statuses[0]! }
    },
    events: () => state.events.map(({ type, localDate, payload }) => [type, localDate, payload.daysSinceLastLit]),
  }
}

test.each<[string, ChatMessage[], boolean]>([
  ['both have written', talk('05'), true],
  [
    'the answer stands in another chat',
    [said('05T20:00', 'user'), said('05T20:01', 'assistant', { conversationId: 'other' })],
    false,
  ],
  ['the role wrote unasked', [said('05T20:00', 'user'), said('05T20:01', 'assistant', { proactive: true })], false],
  ['the role wrote before the user', [said('05T19:00', 'assistant'), said('05T20:00', 'user')], false],
  [
    'a voice answers',
    [said('05T20:00', 'user'), said('05T20:01', 'assistant', { content: '', voiceMessages: [{} as never] })],
    true,
  ],
  [
    'it was in a group',
    talk('05').map((message) => ({ ...message, conversationId: 'group', characterId: 'group' })),
    false,
  ],
])('a day is lit when user and role talk: %s', (_, messages, isLit) => {
  const sparks = startSparks(messages)
  expect(sparks.run('05T21:00').status).toMatchObject({ todayLit: isLit, currentStreak: Number(isLit) })
  // An hour later nothing is new: a lit day is only found again, and an unlit today is not yet a
  // miss.
  expect(sparks.run('05T22:00').changed).toBe(false)
})

test('days in a row make a streak; a missed day breaks it once', () => {
  const sparks = startSparks([...talk('05'), ...talk('06')])
  expect(sparks.run('06T21:00').status).toMatchObject({ currentStreak: 2, longestStreak: 2 })
  // The 7th has an hour left, so the streak of 2 still stands.
  expect(sparks.run('07T23:00').status).toMatchObject({ todayLit: false, currentStreak: 2, streakBroken: false })
  const { status } = sparks.run('08T09:00')
  // The status counts up to today, from the 6th to the 8th, which makes 2. The event below belongs
  // to the missed 7th and therefore carries 1.
  expect(status).toMatchObject({ streakBroken: true, daysSinceLastLit: 2, brokenEventAdded: true, currentStreak: 0 })
  expect(chatSparkText(status)).toContain('已经断了 2 天（上次一起点亮是 2026-01-06）')
  // The 7th is closed by now, so this run looks only at the 8th and has nothing to change.
  expect(sparks.run('08T10:00')).toMatchObject({ changed: false, status: { brokenEventAdded: false } })
  sparks.messages = [...sparks.messages, ...talk('08')]
  expect(sparks.run('08T21:00').status).toMatchObject({ currentStreak: 1, longestStreak: 2, streakBroken: false })
  expect(sparks.events()).toEqual([
    ['STREAK_LIT', '2026-01-05', undefined],
    ['STREAK_LIT', '2026-01-06', undefined],
    ['STREAK_BROKEN', '2026-01-07', 1],
    ['STREAK_LIT', '2026-01-08', undefined],
  ])
  // The chat of a lit day may go; the day was lit all the same.
  sparks.messages = []
  // The 8th was still open after the last run and is evaluated again here without messages; its
  // stored lit status carries it.
  expect(sparks.run('09T09:00').status).toMatchObject({ currentStreak: 1, streakBroken: false })
})

test('several missed days are found at once', () => {
  const sparks = startSparks(talk('05'))
  sparks.run('05T21:00')
  sparks.run('09T09:00')
  // The slice drops the STREAK_LIT of the 5th. Each missed day has its own event, with the
  // distance counted from the 5th.
  expect(sparks.events().slice(1)).toEqual([
    ['STREAK_BROKEN', '2026-01-06', 1],
    ['STREAK_BROKEN', '2026-01-07', 2],
    ['STREAK_BROKEN', '2026-01-08', 3],
  ])
})

test('nothing is said of the days while the sparks were off', () => {
  const sparks = startSparks(talk('05'))
  sparks.run('05T21:00')
  // Moves the start to the 25th, so the last lit day, the 5th, lies before the 24th and the streak
  // is reset.
  sparks.change({ chatSparkStartedAt: at('25T09:00') })
  expect(sparks.run('25T10:00').status).toMatchObject({
    currentStreak: 0,
    longestStreak: 1,
    lastLitDate: '',
    streakBroken: false,
  })
  // The 25th and 26th are missed, but with an empty lastLitDate there is no streak to break and no
  // event is added.
  expect(sparks.run('27T10:00').status).toMatchObject({ streakBroken: false, brokenEventAdded: false })
  expect(sparks.events()).toHaveLength(1)
})

test('a wrong clock and a journey to the west leave the streak as it is', () => {
  const sparks = startSparks([...talk('05'), ...talk('06')])
  sparks.run('06T21:00')
  // The clock jumps ahead and the days from the 7th to the 24th are closed as missed.
  expect(sparks.run('25T09:00').status.streakBroken).toBe(true)
  // Back on the 7th, an evaluated 24th lies beyond tomorrow. The count starts over at the 5th and
  // finds the 5th and 6th lit, which gives 2 again.
  expect(sparks.run('07T09:00').status).toMatchObject({ currentStreak: 2, streakBroken: false })
  sparks.change({ timezone: 'Pacific/Honolulu' })
  // 10:00 on the 7th in Shanghai is 16:00 on the 6th in Honolulu. That day is already closed and
  // lit, and must not be counted a second time.
  expect(sparks.run('07T10:00').status).toMatchObject({ today: '2026-01-06', currentStreak: 2 })
})

test('days without the life world break no streak', async () => {
  const { rt, phone, chat } = await startWithRoles()
  await phone.finish(rt.worldDays.saveWorldSettings({ enabled: true, chatSparkEnabled: true }))
  await chat('lin')
  await phone.finish(rt.worldDays.saveWorldSettings({ enabled: false }))
  // Five days in milliseconds, passing while the life world is off and the spark switch is left as
  // it was.
  await phone.advance(5 * 86_400_000)
  await phone.finish(rt.worldDays.saveWorldSettings({ enabled: true }))
  await phone.finish(rt.chatSparks.runWorldChatSparks())
  expect(rt.chatSparks.getChatSparkStatus('lin')).toMatchObject({ streakBroken: false, longestStreak: 1 })
})

test('a broken streak is told once: by the phone, and by the role itself, unless it is blocked', async () => {
  const { rt, phone, model, chat, storedLines } = await startWithRoles({ platform: 'ios' })
  phone.native.setPermission('notifications', 'granted')
  await phone.finish(rt.worldDays.saveWorldSettings({ enabled: true, chatSparkEnabled: true }))
  await chat('su')
  // Blocked after the chat, so "su" has a lit day as well, yet gets neither a notice nor a further
  // line below.
  rt.roles.patchCharacter('su', { userBlocked: true })
  await chat('lin')
  await phone.advance(1000)
  expect(rt.chatSparks.getChatSparkStatus('lin')).toMatchObject({ todayLit: true, currentStreak: 1 })

  await phone.advance(2 * 86_400_000)
  // Emptied so that the count below sees only what the model is asked from here on.
  model.asked.length = 0
  // Two runs at once must still lead to a single notice and a single question to the model.
  await phone.finish(Promise.all([rt.chatSparks.runWorldChatSparks(), rt.chatSparks.runWorldChatSparks()]))
  await phone.advance(5000)
  const notices = phone.native.tray.all().filter(({ content }) => content.title === '火花断了')
  expect(notices.map(({ content }) => content.body)).toEqual(['你和林已经 2 天没有点亮每日聊天火花'])
  expect(model.asked.filter(({ message }) => message.includes('已经断了 2 天'))).toHaveLength(1)
  // The two lines of the first chat, then the notice and what the role itself writes about it.
  expect(await storedLines('lin')).toEqual(['在吗', '在想你', '火花断了', '在想你'])
  expect(await storedLines('su')).toEqual(['在吗', '在想你'])
  expect(rt.prompts.buildChatPrompt('lin', '2026-03-05', { ownChat: true })).toContain('【每日聊天火花·已断】')
  await phone.finish(rt.chatSparks.runWorldChatSparks())
  expect(await storedLines('lin')).toHaveLength(4)
})
