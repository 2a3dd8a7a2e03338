import { logFailure } from '#src/runtime/log-failure'
import { createQueue } from '#src/runtime/queue'
import type { Runtime } from '#src/runtime/runtime'

const KEY = 'vemo-adult-personas'

/**
 * The server lets a role speak from the persona it got last. One that went there without the rule for minors
 * is sent again once the role, or the user, turns out to be one; one that went there whole, with what is private in
 * it, is sent again at once. Nothing here fails.
 */
export interface AdultPersonas {
  /** Before it is sent: a request may arrive although its answer does not. */
  note(roleId: string): Promise<void>
  /** Holds up no save; what fails is tried again after the next one. */
  heedRecords(): Promise<void>
}

export const createAdultPersonas = (rt: Runtime): AdultPersonas => {
  const { preferences } = rt.phone
  const inOrder = createQueue()
  let correcting = false

  /** Older versions sent the whole persona, and noted it thus. */
  const wholeEntryOf = (roleId: string) => `${rt.socialApi.baseUrl()}|${roleId}`
  const entryOf = (roleId: string) => `${wholeEntryOf(roleId)}|filtered`
  const read = async () => (await preferences.get(KEY))?.split('\n').filter(Boolean) ?? []

  const mark = (entry: string, isAdult: boolean) =>
    inOrder('', async () => {
      const before = await read()
      if (before.includes(entry) === isAdult) return
      const after = isAdult ? [...before, entry] : before.filter((other) => other !== entry)
      await preferences.set(KEY, after.join('\n'))
    })

  const correct = async () => {
    const noted = await read()
    for (const { id } of rt.records.settings().profiles) {
      const [entry, wholeEntry] = [entryOf(id), wholeEntryOf(id)]
      const isWhole = noted.includes(wholeEntry)
      if (!rt.roles.findRole(id) || !(isWhole || (noted.includes(entry) && rt.roles.isWithMinor(id)))) continue
      await rt.socialApi.syncCharacter(id)
      await mark(wholeEntry, false)
      if (rt.roles.isWithMinor(id)) await mark(entry, false)
    }
  }

  return {
    note: (roleId) => logFailure('[server-persona]', () => mark(entryOf(roleId), true)),
    async heedRecords() {
      if (correcting || !rt.socialApi.configured()) return
      correcting = true
      void logFailure('[server-persona]', correct).then(() => {
        correcting = false
      })
    },
  }
}
