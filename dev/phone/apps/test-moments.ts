import { COMPANION_ADDRESS, type PracticeCompanionServer } from '#dev/services/companion/server'
import { playServerGroup } from '#dev/services/model/play/people/server-groups'
import { createMomentsMembers } from '#src/social/moments/moments-members'
import { type RolesOptions, startWithRoles } from './test-roles'
import { runOfferedTool } from './test-tools'

/** The app with 林 and 苏, who pass unless told otherwise. It saves at once, so nothing has to move the clock. */
export const startWithMoments = async (options?: RolesOptions) => {
  const app = await startWithRoles(options)
  const { rt, model } = app
  for (const name of ['persistDb', 'persistSettings'] as const) {
    const save = rt.records[name]
    rt.records[name] = async () => void (await Promise.all([save(), rt.records.flush()]))
  }
  const met: string[][] = []
  rt.ratings.queueContactRatings = (roleIds) => void met.push(roleIds)
  model.usual = () => ({ text: 'PASS' })

  return {
    ...app,
    met,
    agent: createMomentsMembers(rt),
    /** The next answers of the models, whoever is asked. */
    willSay: (...texts: string[]) => model.answers.push(...texts.map((text) => ({ text }))),
    /** The ids of the roles that were asked, in order. */
    askedRoles: () => model.asked.map((question) => question.model),
    /** The moment, once the rounds that are queued for it are over. */
    async settled({ id }: { id: string }) {
      await rt.commentRounds.queueMomentReactions(id, { rounds: 0 })
      return rt.moments.requireMoment(id)
    },
    use: (roleId: string, name: string, input: object = {}) =>
      runOfferedTool(rt, name, input, { roleId, conversationId: '' }),
  }
}

/** The same on an Android phone that is logged in under this token. What the roles post passes their check. */
export const startOnServer = async (server: PracticeCompanionServer, token: string, options?: RolesOptions) => {
  const app = await startWithMoments({
    platform: 'android',
    server: server.http,
    settings: { serverPush: { baseUrl: COMPANION_ADDRESS, token } },
    ...options,
  })
  app.model.usual = (question) => ({ text: playServerGroup(question) ?? 'PASS' })
  return { ...app, person: server.social.world.person(server.account(token).id) }
}
