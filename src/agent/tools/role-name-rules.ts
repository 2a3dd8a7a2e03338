import { textOf } from '#src/runtime/basics/value-rules'
import type { RoleProfile, Settings } from '#src/runtime/types'

const nameKey = (name: unknown): string =>
  textOf(name)
    .toLowerCase()
    .replace(/[\s·・、，。,.：:；;！!？?~～\-—_()（）[\]【】「」『』“”‘’"']/g, '')

const overlap = (one: string, other: string): boolean =>
  Boolean(one && other) && (one.includes(other) || other.includes(one))

/** What a role is called: by its name, if only the given one, or as the user calls it. */
const callNames = ({ character: { name, userRemark } }: RoleProfile): string[] =>
  [name.trim().replace(/^[\u4e00-\u9fa5]{1,2}(?=[\u4e00-\u9fa5]{2}$)/, ''), userRemark.trim()].map((one) =>
    one.toLowerCase(),
  )

/** Whether another role is spoken of. What the user calls the calling one, too, means that one: "老公". */
export const namesAnother = ({ profiles }: Settings, callerId: string, words: string): boolean => {
  const own = profiles.filter(({ id }) => id === callerId).flatMap(callNames)
  return profiles
    .flatMap(callNames)
    .some((name) => name.length > 1 && !own.includes(name) && words.toLowerCase().includes(name))
}

/** Another role than the calling one, by a name as loose as models give it: "哥哥" when a relationship says who that is. */
export const findCharacterByName = (
  { profiles, relationships }: Settings,
  callerId: string,
  name: string,
): RoleProfile | undefined => {
  const query = name.trim().toLowerCase()
  if (!query) return undefined
  const others = profiles
    .filter(({ id }) => id !== callerId)
    .map((role) => ({ role, name: role.character.name.trim().toLowerCase(), key: nameKey(role.character.name) }))
  const byKey = (key: string) => others.find((other) => overlap(other.key, key))
  const sides = relationships.flatMap(({ left, right }) => [nameKey(left), nameKey(right)])
  const found =
    others.find((other) => other.name === query) ??
    others.find((other) => overlap(other.name, query)) ??
    byKey(nameKey(query)) ??
    sides
      .filter((side) => overlap(side, nameKey(query)))
      .map(byKey)
      .find(Boolean)
  return found?.role
}
