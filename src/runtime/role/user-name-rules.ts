import type { Character, RoleProfile, Settings, UserProfile } from '../types'

const NO_NAME = '你'
const UNNAMED = '用户'

const WORD = '(?:用户名称|用户名字|用户名|user(?:_?name)?)'
const OPEN = '[\\[［【]'
const CLOSE = '[\\]］】]'
const PLACEHOLDER = new RegExp(`^${OPEN}?\\s*${WORD}\\s*${CLOSE}?$`, 'i')
const MARKED_PLACEHOLDER = new RegExp(`${OPEN}\\s*${WORD}\\s*${CLOSE}|\\{\\{\\s*${WORD}\\s*\\}\\}`, 'gi')

/** Personas from elsewhere carry words like "{{userName}}" where a name should stand. */
const isPlaceholderUserName = (name: string): boolean => !name.trim() || PLACEHOLDER.test(name.trim())

/** The name that the user has told; empty for none. A role would take "你" for itself. */
export const toldUserName = (name: string): string =>
  name.trim() === NO_NAME || isPlaceholderUserName(name) ? '' : name.trim()

/** For whoever replaces names: 小满 stands in 林小满, too. */
export const longestFirst = (names: string[]): string[] => [...names].sort((one, other) => other.length - one.length)

export const hasPlaceForUserName = (text: string): boolean => text.search(MARKED_PLACEHOLDER) >= 0

export const fillUserName = (text: string, name: string): string =>
  text.replace(MARKED_PLACEHOLDER, () => name.trim() || NO_NAME)

/** Such personas call the role "{{char}}". */
export const fillRoleName = (text: string, name: string): string =>
  text.replace(/\{\{\s*char\s*\}\}/gi, () => name.trim() || NO_NAME)

/** Who a role is, as a model reads it. */
export const personaOf = ({ name, prompt }: Character, userName: string): string =>
  fillUserName(fillRoleName(prompt, name), userName)

/** What a role calls the user in a prompt. */
export const promptUserName = ({ userName }: Character, { userProfile }: Pick<Settings, 'userProfile'>): string =>
  toldUserName(userName) || toldUserName(userProfile.name) || UNNAMED

/** For a role that speaks to the user. Where no name was told it reads "用户", and would call them that. */
export const addressRule = (userName: string): string =>
  userName === UNNAMED ? '跟你说话的人就是用户。对 TA 说“你”，或者用你们平时的叫法，绝不叫 TA“用户”。' : ''

/** Whom the old names in what a role knows mean; it learns no others. Never for what other people read. */
export const formerNamesText = ({ userProfile, formerUserNames = [] }: Settings, known: string): string => {
  const old = formerUserNames.flatMap((name) => (known.includes(name) ? `「${name}」` : [])).join('、')
  const user = toldUserName(userProfile.name) || '用户'
  return (
    old &&
    `${user}以前叫${old}：人设、记忆和旧记录里叫这个名字的，就是同一个人。旧名字只用来认人，不主动提起；故事里 TA 演的人，照旧用故事里的名字。`
  )
}

export const userDisplayName = ({ userProfile, character }: Settings): string =>
  (userProfile.name || character.userName || NO_NAME).trim() || NO_NAME

/** The user's name as that role knows it. */
export const userNameFor = ({ userProfile, character }: Settings, role: RoleProfile | undefined): string =>
  [userProfile.name, character.userName, role?.character.userName]
    .map((name) => name?.trim() ?? '')
    .find((name) => !isPlaceholderUserName(name)) ?? NO_NAME

/** All that the user has written about himself. Whoever tells, compares or judges it takes it from here. */
export const profileTexts = ({ personality, background }: UserProfile): string[] =>
  [personality, background].filter(Boolean)
