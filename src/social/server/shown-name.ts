import { fillUserName, hasPlaceForUserName, longestFirst, toldUserName } from '#src/runtime/role/user-name-rules'
import type { Runtime } from '#src/runtime/runtime'
import { displayNameOf, readUser } from './reply-rules'

const askShownName = async (rt: Runtime): Promise<string> =>
  displayNameOf(readUser(await rt.socialApi.request('/v1/social/me')))

/** Where a text keeps a place for the user's name, other people read the one they know; what a role calls the user is private. */
export const withShownUserName = async (rt: Runtime, text: string): Promise<string> =>
  hasPlaceForUserName(text) ? fillUserName(text, await askShownName(rt)) : text

/**
 * What a role calls the user among other people: by the nickname that they know, since its own name for the user is
 * private. Whoever has chosen none has a number there, and nobody is called by that.
 */
export const shownUserName = (rt: Runtime): Promise<string> =>
  rt.socialApi.request('/v1/social/me').then(
    (me) => displayNameOf({ displayName: readUser(me).displayName }),
    () => '用户',
  )

/** What texts and roles call every user. */
export const CALLED_BY_ALL = ['用户', '主人']

/**
 * The same for a role's own words, which may name the user as its chats do. That name may be a word like 宝宝, which TA
 * can stand for in any sense. Never for an answer: by what is missing in it others would learn the name.
 */
export const withoutPrivateName = async (rt: Runtime, roleId: string, text: string): Promise<string> => {
  const remark = rt.roles.findRole(roleId)?.character.assistantRemark ?? ''
  const { userProfile, formerUserNames = [] } = rt.records.settings()
  const names = longestFirst([remark, userProfile.name, ...formerUserNames].map(toldUserName))
  const said = names.filter((name) => name.length > 1 && !CALLED_BY_ALL.includes(name) && text.includes(name))
  if (!said.length) return withShownUserName(rt, text)
  const shown = await askShownName(rt)
  const secret = said.filter((name) => !shown.includes(name))
  return fillUserName(
    secret.reduce((words, name) => words.replaceAll(name, 'TA'), text),
    shown,
  )
}
