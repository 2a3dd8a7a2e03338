/*
 * Runs the social routes over HTTP against a freshly started server, with the scene set directly
 * in its world. The first test walks through requests that must be refused, by outsiders, by the
 * wrong owner or with bad input. The second follows one reply task through claim, expiry, a second
 * claim and completion, moving the world's clock instead of waiting.
 */
import { expect, test } from 'vitest'
import { startSocialServer } from '#dev/phone/apps/test-social'

/** Anna and her role share a group with Ben; Eve is nobody's friend. */
const start = async () => {
  const server = await startSocialServer()
  const { world } = server.social
  const personOf = (token: string) => world.person(server.account(token).id)
  const [anna, ben] = [personOf('anna'), personOf('ben')]
  personOf('eve')
  anna.characters.set('r1', { name: '沈砚', avatar: null, persona: '', friends: new Set() })
  const group = world.createGroup('周六', anna, ben)
  world.bring(group, { person: anna, characterId: 'r1' })
  // Must come after the character is seated: naming it is what creates the mention task that TASK
  // stands for below.
  world.sayInGroup(group, { person: ben }, '@沈砚 在吗')

  const names = { GROUP: group.id, ANNA: anna.userId, TASK: server.social.tasks[0]!.id }
  // Fills the placeholders in the route and adds a new requestId. The row's body is spread after
  // it, so a row with requestId undefined drops the field from the JSON and tests its absence.
  const call = async (token: string, route: string, body = {}) => {
    const [method, path] = route.replace(/GROUP|ANNA|TASK/, (name) => names[name as 'TASK']).split(' ')
    const response = await server.http(`${server.address}/v1/social/${path}`, {
      method,
      headers: { authorization: `Bearer ${token}` },
      body: method === 'GET' ? undefined : JSON.stringify({ requestId: crypto.randomUUID(), ...body }),
    })
    return { status: response.status, ...((await response.json()) as { tasks?: object[]; leaseToken?: string }) }
  }
  return { world, group, call }
}

test.each([
  ['eve', 'GET groups/GROUP/messages', {}, 403],
  ['eve', 'POST groups/GROUP/messages', { body: '喂' }, 403],
  ['eve', 'POST dm/ANNA', { body: '喂' }, 403],
  ['ben', 'POST groups/GROUP/messages', { body: '喂', characterId: 'r1' }, 403],
  ['ben', 'POST reply-tasks/TASK/claim', { deviceId: 'r1', ttlSec: 300 }, 404],
  ['anna', 'POST reply-tasks/TASK/complete', { leaseToken: 'guessed', body: '在' }, 409],
  ['anna', 'POST groups', { name: '周日', requestId: undefined }, 422],
  ['anna', 'GET groups/GROUP/messages?before=3&since=1', {}, 422],
])('%s may not %s with %o', async (token, route, body, status) => {
  // Every row starts its own server, so no row depends on what another has changed.
  expect((await (await start()).call(token, route, body)).status).toBe(status)
})

test('a task is leased to one phone at a time, and offered again when the lease has run out', async () => {
  const { world, group, call } = await start()
  const claim = () => call('anna', 'POST reply-tasks/TASK/claim', { deviceId: 'r1', ttlSec: 300 })
  const complete = ({ leaseToken }: { leaseToken?: string }) =>
    call('anna', 'POST reply-tasks/TASK/complete', { leaseToken, body: '在。', policyRevision: 7 })
  const first = await claim()
  // While the lease runs, a second claim is refused and the task is missing from the list.
  expect([(await claim()).status, (await call('anna', 'GET reply-tasks')).tasks]).toEqual([409, []])

  // One second past the 300 second lease, yet well inside the 15 minutes for which a task is
  // offered.
  world.now = () => Date.now() + 301_000
  expect((await call('anna', 'GET reply-tasks')).tasks).toMatchObject([{ triggerKind: 'mention', triggerSeq: '1' }])
  const second = await claim()
  // The calls run in order: the first token was replaced by the second claim, the second token
  // works, and repeating it meets a finished task.
  const statuses = [await complete(first), await complete(second), await complete(second)].map(({ status }) => status)
  // Two messages, Ben's question and a single answer, show that the refused attempts said nothing.
  expect([statuses, group.messages.length]).toEqual([[409, 200, 409], 2])
})
