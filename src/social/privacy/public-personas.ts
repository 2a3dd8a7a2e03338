import { HOUR_MS } from '#src/runtime/basics/date-rules'
import { parseJson } from '#src/runtime/basics/loose-json-rules'
import { recordOf, textOf } from '#src/runtime/basics/value-rules'
import { logFailure } from '#src/runtime/log-failure'
import { createQueue } from '#src/runtime/queue'
import { fillRoleName, longestFirst, toldUserName } from '#src/runtime/role/user-name-rules'
import type { Runtime } from '#src/runtime/runtime'
import { djb2Hex } from '../server-groups/memory/scope-rules'
import { buildPersonaQuestion, PUBLIC_PERSONAS_KEY, parseChosenParts } from './persona-reading-rules'
import { filterPublicPersona, partsOfPersona } from './privacy-rules'

/** A model that cannot be reached is left alone for so long; one that answers something else does so again. */
const PAUSE_MS = 600_000
const LONG_PAUSE_MS = 24 * HOUR_MS

/**
 * What other people may learn of a role's persona. People write about themselves there, too, in more ways than any
 * list of words knows, so the role's own model reads each text of it once and says which parts are theirs.
 */
export interface PublicPersonas {
  /**
   * As it was last read, and empty before that, with a place for the user's name, which others know by another. A newer
   * persona is read meanwhile; nobody waits for it.
   */
  textOf(roleId: string): Promise<string>
  /** Until the persona is read as it stands now, or cannot be. Never fails. */
  read(roleId: string): Promise<void>
  forgetRole(roleId: string): Promise<void>
}

export const createPublicPersonas = (rt: Runtime): PublicPersonas => {
  const { preferences, clock } = rt.phone
  const readInTurn = createQueue()
  /** By role and digest: a new text is tried at once. */
  const pausedUntil = new Map<string, number>()

  /** Of all roles. What cannot be read is asked for again. */
  let readings: Promise<Record<string, unknown>> | undefined
  const load = () => {
    readings ??= preferences.get(PUBLIC_PERSONAS_KEY).then(
      (text) => recordOf(parseJson(text ?? '')),
      () => ({}),
    )
    return readings
  }
  const lastReading = async (roleId: string) => recordOf((await load())[roleId])
  const change = async (roleId: string, reading?: { digest: string; text: string }) => {
    readings = load().then(({ [roleId]: _, ...others }) => ({ ...others, ...(reading && { [roleId]: reading }) }))
    await preferences.set(PUBLIC_PERSONAS_KEY, JSON.stringify(await readings))
  }

  const readNow = async (roleId: string) => {
    const role = rt.roles.findRole(roleId)
    if (!role) return
    const { prompt } = role.character
    const digest = djb2Hex(prompt)
    const paused = `${roleId}|${digest}`
    if ((await lastReading(roleId)).digest === digest || clock.now() < (pausedUntil.get(paused) ?? 0)) return
    pausedUntil.set(paused, clock.now() + PAUSE_MS)
    const { parts } = partsOfPersona(prompt)
    const { system, user } = buildPersonaQuestion(parts)
    const ask = () => rt.models.askAsCharacter(role, system, user, `public-persona-${roleId}`)
    const answer = filterPublicPersona(prompt) ? (await ask()).text : '0'
    const ofUser = parseChosenParts(answer, parts)
    if (!ofUser) {
      pausedUntil.set(paused, clock.now() + LONG_PAUSE_MS)
      throw new Error('the answer names no sentences')
    }
    if (!rt.roles.findRole(roleId)) return
    await change(roleId, { digest, text: filterPublicPersona(prompt, ofUser) })
    void rt.sentPersonas.heedRecords()
  }

  const read: PublicPersonas['read'] = (roleId) =>
    readInTurn(roleId, () => logFailure('[public-persona]', () => readNow(roleId)))

  return {
    async textOf(roleId) {
      void read(roleId)
      const text = textOf((await lastReading(roleId)).text)
      const { userProfile, formerUserNames = [] } = rt.records.settings()
      const names = longestFirst([toldUserName(userProfile.name), ...formerUserNames]).filter(
        ({ length }) => length > 1,
      )
      const shown = names.reduce((words, name) => words.replaceAll(name, '{{user}}'), text)
      return fillRoleName(shown, rt.roles.findRole(roleId)?.character.name ?? '')
    },
    read,
    async forgetRole(roleId) {
      if ((await load())[roleId]) await change(roleId)
    },
  }
}
