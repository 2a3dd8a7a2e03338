import { textOf } from '#src/runtime/basics/value-rules'
import type { RoleProfile, Settings } from '#src/runtime/types'

const nameKey = (name: unknown): string =>
  textOf(name)
    .toLowerCase()
    .replace(/[\s·・、，。,.：:；;！!？?~～\-—_()（）[\]【】「」『』“”‘’"']/g, '')

const overlap = (one: string, other: string): boolean =>
  Boolean(one && other) && (one.includes(other) || other.includes(one))

/** Whether another role is spoken of, if only by its given name or by what the user calls it. */
export const namesAnother = ({ profiles }: Settings, callerId: string, words: string): boolean =>
  profiles
    .filter(({ id }) => id !== callerId)
    .flatMap(({ character }) => [character.name, character.userRemark])
    .map((name) =>
      name
        .trim()
        .toLowerCase()
        .replace(/^[\u4e00-\u9fa5]{1,2}(?=[\u4e00-\u9fa5]{2}$)/, ''),
    )
    .some((name) => name.length > 1 && words.toLowerCase().includes(name))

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
