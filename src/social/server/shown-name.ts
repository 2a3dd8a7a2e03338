import { escapeRegExp } from '#src/runtime/basics/text-rules'
import { fillUserName, hasPlaceForUserName, toldUserName } from '#src/runtime/role/user-name-rules'
import type { Runtime } from '#src/runtime/runtime'
import { displayNameOf, readUser } from './reply-rules'

const askShownName = async (rt: Runtime): Promise<string> =>
  displayNameOf(readUser(await rt.socialApi.request('/v1/social/me')))

/** Where a text keeps a place for the user's name, other people read the one they know; what a role calls the user is private. */
export const withShownUserName = async (rt: Runtime, text: string): Promise<string> =>
  hasPlaceForUserName(text) ? fillUserName(text, await askShownName(rt)) : text

/** What texts and roles call every user. */
export const CALLED_BY_ALL = ['用户', '主人']

/** The weather is in many posts: there such a name is the word, unless somebody is with it or speaks. */
const WEATHER = /^(?:阳光|太阳|月亮|星星|彩虹|晚风|微风|小雨|小雪)$/
const AROUND_PERSON =
  /^[和跟与陪给让被叫找带替帮问想爱等抱]|_[说问陪教想今昨哭笑生睡醒吃喝爱喜怕累困饿病加下回]|^[，。！？\s]?_[，！]/

/** The names may be words, too: 一个宝宝 and 宝宝巴士 are not the user. */
const withoutNames = (text: string, names: string[]): string => {
  const anyName = names.map(escapeRegExp).sort((a, b) => b.length - a.length)
  const named = new RegExp(`([一两几][个只场阵轮颗缕片])?(?:${anyName.join('|')})+(巴士|[饼椅霜婆])?`, 'g')
  return text.replace(named, (found, before, after, at: number) => {
    const around = `${text[at - 1] ?? ''}_${text[at + found.length] ?? ''}`
    const isWord = before || after || (WEATHER.test(found) && !AROUND_PERSON.test(around))
    return isWord ? found : 'TA'
  })
}

/**
 * The same for a role's own words, which may name the user as its chats do. Never for an answer: by what is missing in it
 * others would learn the name.
 */
export const withoutPrivateName = async (rt: Runtime, roleId: string, text: string): Promise<string> => {
  const remark = rt.roles.findRole(roleId)?.character.assistantRemark ?? ''
  const names = [remark, rt.records.settings().userProfile.name].map(toldUserName)
  const said = names.filter((name) => name.length > 1 && !CALLED_BY_ALL.includes(name) && text.includes(name))
  if (!said.length) return withShownUserName(rt, text)
  const shown = await askShownName(rt)
  const secret = said.filter((name) => !shown.includes(name))
  return fillUserName(secret.length ? withoutNames(text, secret) : text, shown)
}
