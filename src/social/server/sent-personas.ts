import { logFailure } from '#src/runtime/log-failure'
import { createQueue } from '#src/runtime/queue'
import type { Runtime } from '#src/runtime/runtime'
import { djb2Hex } from '../server-groups/memory/scope-rules'
import { type ServerPersona, serverPersonaOf } from './server-character'

/** Older than what it holds today. */
const KEY = 'vemo-adult-personas'

/**
 * The server lets a role speak from the persona it got last, under the name and picture that came with it. One that is
 * not as it should be is sent again: the role has changed since, or it went there before somebody had read it, or whole,
 * or without the rule for minors when the role, or the user, turns out to be one. Nothing here fails.
 */
export interface SentPersonas {
  /** Around every sending: a request may arrive although its answer does not. */
  noteSending(roleId: string, persona: ServerPersona, send: () => Promise<unknown>): Promise<void>
  /** The server has the role, from an older version of the app or before this phone was restored. */
  noteFound(roleId: string): Promise<void>
  /** The servers that have got the role, also former ones. */
  serversWith(roleId: string): Promise<string[]>
  /** Holds up no save; what fails is tried again after the next one. */
  heedRecords(): Promise<void>
}

/** In place of the persona's digest. */
const UNSURE = 'sent'
/** Made at every save: the whole picture would take too long, and two that differ have other lengths or ends. */
const markOf = ({ name, avatar, text, rule }: ServerPersona): string =>
  djb2Hex([name, avatar.length, avatar.slice(-200), text, rule])

export const createSentPersonas = (rt: Runtime): SentPersonas => {
  const { preferences } = rt.phone
  const inOrder = createQueue()
  let correcting = false
  let changed = false

  const read = async () =>
    ((await preferences.get(KEY))?.split('\n').filter(Boolean) ?? []).map((line) => {
      const [server = '', roleId = '', mark = ''] = line.split('|')
      return { server, roleId, mark }
    })
  const markHere = async (roleId: string) =>
    (await read()).find((sent) => sent.server === rt.socialApi.baseUrl() && sent.roleId === roleId)?.mark

  const note = (server: string, roleId: string, mark: string) =>
    logFailure('[server-persona]', () =>
      inOrder('', async () => {
        const others = (await read()).filter((sent) => sent.server !== server || sent.roleId !== roleId)
        const lines = [...others, { server, roleId, mark }].map((sent) => `${sent.server}|${sent.roleId}|${sent.mark}`)
        await preferences.set(KEY, lines.join('\n'))
      }),
    )

  const correct = async (roleId: string) => {
    const mark = await markHere(roleId)
    if (mark === undefined) return
    await rt.publicPersonas.read(roleId)
    if (!rt.roles.findRole(roleId)) return
    if (mark !== markOf(await serverPersonaOf(rt, roleId))) await rt.socialApi.syncCharacter(roleId)
  }

  /** What is saved during one look over the roles is heeded by the next. */
  const correctWhileChanged = async () => {
    correcting = true
    while (changed && rt.socialApi.configured()) {
      changed = false
      // A role that cannot be sent, say for its picture, holds back no other.
      for (const { id } of rt.records.settings().profiles) await logFailure('[server-persona]', () => correct(id))
    }
    correcting = false
  }

  const heedRecords = async () => {
    changed = true
    if (!correcting) void correctWhileChanged()
  }

  return {
    heedRecords,
    async noteSending(roleId, persona, send) {
      const server = rt.socialApi.baseUrl()
      const mark = markOf(persona)
      if ((await markHere(roleId)) === mark) return void (await send())
      await note(server, roleId, UNSURE)
      await send()
      await note(server, roleId, mark)
    },
    async noteFound(roleId) {
      if ((await markHere(roleId)) !== undefined) return
      await note(rt.socialApi.baseUrl(), roleId, UNSURE)
      await heedRecords()
    },
    serversWith: (roleId) =>
      read().then(
        (noted) => noted.flatMap((sent) => (sent.roleId === roleId ? sent.server : [])),
        () => [],
      ),
  }
}
