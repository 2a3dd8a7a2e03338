import { logFailure } from '#src/runtime/log-failure'
import { createQueue } from '#src/runtime/queue'
import type { Runtime } from '#src/runtime/runtime'
import { djb2Hex } from '../server-groups/memory/scope-rules'
import { type ServerPersona, serverPersonaOf } from './server-character'
import { UNREACHABLE } from './social-wire'

const KEY = 'vemo-adult-personas'

/**
 * The server lets a role speak from the persona it got last, under the name and picture that came with it. One that is
 * not as it should be is sent again: the role has changed since, or it went there before somebody had read it, or whole,
 * or without the rule for minors when the role, or the user, turns out to be one. Nothing here fails.
 */
export interface AdultPersonas {
  /** Around every sending: a request may arrive although its answer does not. */
  noteSending(roleId: string, persona: ServerPersona, send: () => Promise<unknown>): Promise<void>
  /** The server has the role, from an older version of the app or before this phone was restored. */
  noteFound(roleId: string): Promise<void>
  /** The servers that have got the role, also former ones. */
  serversWith(roleId: string): Promise<string[]>
  /** Holds up no save; what fails is tried again after the next one. */
  heedRecords(): Promise<void>
}

/** In place of the persona's digest. Older versions wrote other marks, or none. */
const UNSURE = 'sent'
/** Made at every save: the whole picture would take too long, and two that differ have other lengths or ends. */
const markOf = ({ name, avatar, text, rule }: ServerPersona): string =>
  djb2Hex([name, avatar.length, avatar.slice(-200), text, rule])

export const createAdultPersonas = (rt: Runtime): AdultPersonas => {
  const { preferences } = rt.phone
  const inOrder = createQueue()
  let correcting = false
  let changed = false

  const read = async () =>
    ((await preferences.get(KEY))?.split('\n').filter(Boolean) ?? []).map((line) => {
      const [server = '', roleId = '', mark = ''] = line.split('|')
      return { server, roleId, mark }
    })
  const marksAmong = (all: Awaited<ReturnType<typeof read>>, server: string, roleId: string) =>
    all.flatMap((sent) => (sent.server === server && sent.roleId === roleId ? sent.mark : []))

  const note = (server: string, roleId: string, mark: string) =>
    logFailure('[server-persona]', () =>
      inOrder('', async () => {
        const others = (await read()).filter((sent) => sent.server !== server || sent.roleId !== roleId)
        const lines = [...others, { server, roleId, mark }].map((sent) => `${sent.server}|${sent.roleId}|${sent.mark}`)
        await preferences.set(KEY, lines.join('\n'))
      }),
    )

  const hasAnother = (marks: string[], persona: ServerPersona) => marks.some((mark) => mark !== markOf(persona))

  const correct = async (roleId: string, marks: string[]) => {
    if (!marks.length) return
    await rt.publicPersonas.read(roleId)
    if (!rt.roles.findRole(roleId)) return
    if (hasAnother(marks, await serverPersonaOf(rt, roleId))) await rt.socialApi.syncCharacter(roleId)
  }

  /** What is saved during one look over the roles is heeded by the next. */
  const correctWhileChanged = async () => {
    correcting = true
    while (changed && rt.socialApi.configured()) {
      changed = false
      const noted = await read().catch(() => [])
      let isCutOff = false
      for (const { id } of rt.records.settings().profiles) {
        const marks = marksAmong(noted, rt.socialApi.baseUrl(), id)
        // A role that cannot be sent, say for its picture, holds back no other. Without a connection none can be.
        const sending = correct(id, marks).catch((error) => {
          isCutOff = error.message === UNREACHABLE && !error.status
          throw error
        })
        await logFailure('[server-persona]', () => sending)
        if (isCutOff) break
      }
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
      const marks = marksAmong(await read(), server, roleId)
      if (marks.length && !hasAnother(marks, persona)) return void (await send())
      await note(server, roleId, UNSURE)
      await send()
      await note(server, roleId, markOf(persona))
    },
    async noteFound(roleId) {
      const server = rt.socialApi.baseUrl()
      if (marksAmong(await read(), server, roleId).length) return
      await note(server, roleId, UNSURE)
      await heedRecords()
    },
    serversWith: (roleId) =>
      read().then(
        (noted) => noted.flatMap((sent) => (sent.roleId === roleId ? sent.server : [])),
        () => [],
      ),
  }
}
