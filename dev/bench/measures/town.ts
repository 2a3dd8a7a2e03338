/*
 * Builds a town with 5,000 visits and finds what it costs at the start of a chat turn, from
 * choosing the tools to the finished prompt. livedIn makes the state, and startOfTurn puts it into
 * the records of a newly created app before its 20 timed turns. The same run without a town is the
 * baseline that is subtracted.
 */
import { normalizeCityState } from '../../../src/town/state-rules'
import type { CityState, CityVisit } from '../../../src/town/types'
import { createWithRoles } from '../../phone/apps/test-roles'
import type { Measure } from '../measure'

const VISITS = 5000
const PLACES = ['cafe', 'park', 'beach', 'books', 'tea', 'cinema', 'office', 'market', 'gym', 'wheel']
const OTHERS = ['a', 'b', 'c', 'd', 'e', 'f', 'g', 'h']
const HOUR = 3_600_000

/** A town that has been lived in for years: everybody is somewhere, and remembers a lot. */
const livedIn = (now: number): CityState => {
  const people = ['user', 'lin', 'su', ...OTHERS]
  const visits = Array.from({ length: VISITS }, (_, at): CityVisit => {
    const key = `visit_${at}`
    // Eleven people and ten places have no common factor, so everybody gets to every place: visit
    // 0 takes the user to the cafe, visit 11 to the park.
    const [actor, placeId] = [people[at % people.length]!, PLACES[at % PLACES.length]!]
    const visibility = at % 3 ? 'public' : 'private'
    return { id: key, key, actor, placeId, at: now - (VISITS - at) * HOUR, source: 'checkin', visibility, note: '' }
  })
  // Visits run from oldest to newest, 5,000 hours ago to one hour ago, so these are the 500
  // oldest.
  const memories = visits.slice(0, 500).map(({ id, actor, placeId, at }) => {
    const words = { title: '那天', content: '一起吹了很久的风' }
    return { id, actor, placeId, ...words, participants: ['user', actor], status: 'saved', createdAt: at }
  })
  const positions = Object.fromEntries(
    people.map((person, at) => [
      person,
      { placeId: PLACES[at % PLACES.length], at: now, until: now + HOUR, source: 'conversation', visibility: 'public' },
    ]),
  )
  return normalizeCityState({ version: 1, enabled: true, visits, memories, positions })
}

/** From the first question after the tools to the finished prompt, with a town that is due for a refresh. */
const startOfTurn = async (hasTown: boolean): Promise<number> => {
  const { rt, phone } = createWithRoles({
    platform: 'android',
    settings: { worldSystem: { enabled: true, timezone: 'Asia/Shanghai' } },
    others: Object.fromEntries(OTHERS.map((id) => [id, {}])),
  })
  await phone.finish(rt.startUp.ready())
  const roleId = rt.roles.activeRoleId()
  const context = { roleId, conversationId: '', ownChat: true }
  // Set after the start-up has finished and before the first turn; undefined leaves the records
  // without a town.
  rt.records.db().iosCity = hasTown ? livedIn(phone.clock.now()) : undefined
  const times: number[] = []
  for (let turn = 0; turn < 20; turn += 1) {
    await phone.advance(3 * 60_000)
    const before = performance.now()
    const toolNames = await rt.toolList.toolNamesForTurn([{ role: 'user', content: '在吗' }], context)
    rt.prompts.buildChatPrompt(roleId, '2026-03-03', { toolNames, ownChat: true })
    times.push(performance.now() - before)
    await phone.advance(3 * 60_000)
  }
  return times.sort((a, b) => a - b)[10]!
}

export const townInChatTurn: Measure = {
  what: 'what the town adds to the start of a chat turn, with ten roles and 5,000 visits',
  unit: 'ms',
  async run() {
    const without = await startOfTurn(false)
    // The baseline has already run. Should the town cost next to nothing, noise can make the
    // difference slightly negative.
    return { value: (await startOfTurn(true)) - without, limit: 5 }
  },
}
