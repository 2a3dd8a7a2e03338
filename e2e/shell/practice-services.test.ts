/*
 * Lets a page in a browser fetch from a practice server by the service's https address, with a
 * known and an unknown token.
 */
import { expect } from 'vitest'
import { COMPANION_ADDRESS, startCompanionServer } from '#dev/services/companion/server'
import { journey } from '../journey'

journey('the page in a browser finds a practice service under its https address', 'web', async ({ start, reach }) => {
  const server = await reach(await startCompanionServer())
  server.account('mine')
  const page = await start()
  const statusWith = (token: string) =>
    page.evaluate(async ([url, authorization]) => (await fetch(url, { headers: { authorization } })).status, [
      `${COMPANION_ADDRESS}/v1/star-map`,
      `Bearer ${token}`,
    ] as const)
  // Only 'mine' was given an account, so 'guessed' is turned away with 401.
  expect([await statusWith('mine'), await statusWith('guessed')]).toEqual([200, 401])
})
